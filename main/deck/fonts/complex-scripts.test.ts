/*
 * Checks which font measures a complex script, and how a page's widths take over from shaped ones.
 * With the shaper replaced, shaped widths follow from text length alone. Learnt widths and waiting
 * texts stay in the instance, so each test loads its own.
 */
import { expect, test, vi } from "vitest";
import { ComplexScripts } from "./complex-scripts.ts";

// No font with these scripts is sure to be on a computer: here a letter is half an em in any file but two.
vi.mock("./shaper.ts", () => ({
  async loadShaper(file: string) {
    if (file === "missing") throw new Error("no such file");
    return { shape: (text: string) => ({ ems: text.length / 2, complete: file !== "latin" }) };
  },
}));

const style = { fontFamily: "Any", fontSizePx: 15, bold: false, italic: false };

async function loaded(): Promise<ComplexScripts> {
  const scripts = new ComplexScripts([
    ["thai", "missing", "T"],
    ["devanagari", "latin", "D"],
    ["arabic", "fit", "A"],
    ["hebrew", "fit", "H"],
  ]);
  await scripts.load();
  return scripts;
}

test("a text takes the font of its first script, where that font is there and fit", async () => {
  const scripts = await loaded();
  // The last text starts with a Hebrew letter, yet Arabic stands first in the list of scripts,
  // whatever the order of the files.
  expect(["abc", "ก", "क", "א", "אا"].map(text => scripts.familyOf(text))).toEqual([
    undefined,
    undefined,
    undefined,
    "H",
    "A",
  ]);
});

test("a page's widths replace the shaped ones, each for its own style; a failed page is asked again", async () => {
  const scripts = await loaded();
  const widths = () => [false, true].map(bold => scripts.measure("א|ב", { ...style, bold }));
  expect(widths()).toEqual([22.5, 22.5]);
  expect(await scripts.measurePending(() => Promise.reject(new Error("gone")))).toBe(false);
  const learnt = await scripts.measurePending(async items =>
    Object.fromEntries(
      items.map(({ key, text, bold }) => [key, bold || text !== "א|ב" ? "wide" : 250]),
    ),
  );
  // Three characters shape to 1.5 ems, 22.5 pixels at 15. The page's 250 at 100 pixels makes 2.5 *
  // 15 = 37.5; "wide" is no finite number, so bold stays shaped.
  expect([learnt, widths()]).toEqual([true, [37.5, 22.5]]);
});
