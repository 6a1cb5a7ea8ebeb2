/*
 * Checks which border lines a paragraph ends up with when its style, the style that one is based
 * on and its own properties each have a say. Each case builds a small document, reads it and looks
 * for the border variables in the resulting CSS.
 */
import { expect, test } from "vitest";
import { p, pPr, smallDocx, style, val, w } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { Looks } from "./looks.ts";

const frame = (...sides: string[]) => w("pBdr", "", ...sides, "");
const none = ["top", "left", "bottom", "right"].map(side => val(side, "none"));
/**
 * "bare" builds on "box" and switches off all four sides, so it tests removal between styles.
 */
const styles = w(
  "styles",
  "",
  style("paragraph", "box", pPr(frame(val("top", "single"), val("left", "single")))),
  style("paragraph", "bare", val("basedOn", "box"), pPr(frame(...none))),
);

test.each([
  ["its style's lines", "box", "", ["top", "left"]],
  ["no line where it writes none", "box", frame(...none), []],
  [
    "its own lines beside its style's",
    "box",
    frame(val("top", "nil"), val("right", "single")),
    ["left", "right"],
  ],
  ["no line when its style takes them away", "bare", "", []],
])("a paragraph has %s", async (_, styleId, own, sides) => {
  const { doc, source } = await readSource(
    await smallDocx(p(pPr(val("pStyle", styleId), own)), { "word/styles.xml": styles }),
  );
  // The first child of the document is a section, and the paragraph is the first in that.
  const { css } = new Looks(source).paragraph(doc.firstChild?.firstChild?.attrs.pPr);
  // The filter keeps the order top, left, bottom, right, so expected sides must be listed that
  // way.
  expect(
    ["top", "left", "bottom", "right"].filter(side => css.includes(`--border-${side}:`)),
  ).toEqual(sides);
});
