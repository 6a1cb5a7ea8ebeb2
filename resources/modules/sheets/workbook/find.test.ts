/*
 * Checks where a search goes from a given cell, how it wraps around, and which texts match. The
 * host object is hoisted, so that it stands before the imported modules run.
 */
import { expect, test, vi } from "vitest";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { findNext } from "./find.ts";
import { hideSheet } from "./sheets.ts";
import { at, openBook } from "./testing.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

const stored = await openBook(host, {
  "6A": { A1: "Lan", B1: 7.5, A2: "Hồng", B2: "lan", A4: "Bình" },
  "6B": { A1: "LAN" },
  "6C": { C3: "Lan Anh" },
});
/**
 * With 6B hidden, its "LAN" must be passed over: the search from 6A!B2 ends in 6C.
 */
const book = hideSheet(stored, stored.sheets[1] ?? never(), true);

function never(): never {
  throw new Error("no such sheet");
}

// "bình" comes back to its own cell last, and "binh" shows that accents count.
test.each([
  ["6A!A1", "lan", "6A!B2"],
  ["6A!B2", "lan", "6C!C3"],
  ["6C!C3", "lan", "6A!A1"],
  ["6A!A1", "7,5", "6A!B1"],
  ["6A!A4", "bình", "6A!A4"],
  ["6A!A1", "binh", undefined],
])("from %s, %s is next in %s", async (from, text, next) => {
  const [name, ref = ""] = from.split("!");
  const home = book.sheets.find(sheet => sheet.name === name) ?? never();
  const found = await findNext(book, home, at(ref), text);
  const { place, sheet } = found ?? {};
  expect(place && `${sheet?.name}!${cellRef(place.row, place.column)}`).toBe(next);
});
