/*
 * Writes five lines into a small DOCX, searches it without regard to case, and compares the places
 * found by the index of their paragraph.
 */
import { expect, test, vi } from "vitest";
import { p, say, smallDocx, val } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "../showing/looks.ts";
import { findRaised } from "./find-raised.ts";

// Vitest runs this before the imports, so modules that read `tavri` while loading find it there.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

const lowered = (text: string) => say(text, val("vertAlign", "subscript"));
const raised = (text: string) => say(text, val("vertAlign", "superscript"));
const lines = [
  say("Axit H") + lowered("2") + say("SO") + lowered("4"),
  say("phòng 102"),
  say("10") + raised("2"),
  say("5 m²"),
  say("5 m") + raised("2"),
];

test.each<[wanted: string, lines: number[]]>([
  ["h₂so₄", [0]],
  ["102", [1, 2]],
  ["10²", [2]],
  ["10₂", []],
  // As it is written in the first of them.
  ["m²", [3]],
])("%s is found in lines %j", async (wanted, found) => {
  const { doc, source } = await readSource(await smallDocx(lines.map(line => p(line)).join("")));
  const ranges = findRaised(doc, wanted, false, new Looks(source));
  expect(ranges.map(({ from }) => doc.resolve(from).index(1))).toEqual(found);
});
