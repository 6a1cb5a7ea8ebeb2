/*
 * Packs a text, edits it and packs it again with the earlier result, then checks data, sum and
 * size against Node's zlib.
 */
import { crc32, inflateRawSync } from "node:zlib";
import { expect, test } from "vitest";
import { packText } from "./packed-text.ts";

/**
 * About 749,000 characters, which at 128 K each make six pieces: all are made anew when both ends
 * change.
 */
const long = Array.from({ length: 40_000 }, (_, i) => `<t>Bài ${i} 🙂</t>`);
/**
 * Equal strings let a piece fit anywhere, so only the bound at the head's end keeps the tail from
 * overlapping it.
 */
const alike = long.map(() => "<t>Bài như nhau</t>");

// biome-ignore format: a table
test.each<[what: string, before: string[], after: string[], madeAnew: number]>([
  ["nothing", [], [], 0],
  ["no change", long, long, 0],
  ["a word more", long, long.toSpliced(20_001, 0, "mới"), 1],
  ["the start gone", long, long.slice(3), 1],
  ["more at the end", long, [...long, "hết"], 1],
  ["both ends changed", long, ["a", ...long, "b"], 6],
  ["less of a text that fits anywhere", alike, alike.slice(5), 1],
])("%s: the pieces unpack to the text", async (_, before, after, madeAnew) => {
  const earlier = await packText(before);
  const { data, crc, size, pieces } = await packText(after, earlier);
  const bytes = inflateRawSync(Buffer.concat(data));
  expect(bytes.equals(Buffer.from(after.join("")))).toBe(true);
  expect([crc, size]).toEqual([crc32(bytes), bytes.length]);
  // Compared by identity: a kept piece is the same object.
  expect(pieces.filter(piece => !earlier.pieces.includes(piece))).toHaveLength(madeAnew);
});
