/*
 * Checks equation fields by reading each code into OMML and comparing the MathML made from that.
 * The rows cover both list separators, options, escaped signs and codes that must give nothing.
 */
import { expect, test } from "vitest";
import { equationOfField } from "./eq-field.ts";
import { ommlToMathml } from "./mathml.ts";

const shown = (code: string) => {
  const equation = equationOfField(code);
  // The math and mrow wrappers are cut away to keep the expected values short. An undefined
  // equation passes through, which the last two rows rely on.
  return equation && ommlToMathml(equation).replace(/<\/?(?:math|mrow)[^>]*>/g, "");
};
const [one, two] = ["<mn>1</mn>", "<mn>2</mn>"];

// biome-ignore format: a table
test.each([
  ["EQ \\f(1;2)", `<mfrac>${one}${two}</mfrac>`],
  ["EQ \\f(1,5;2)", `<mfrac>${one}<mo>,</mo><mn>5</mn>${two}</mfrac>`],
  ["EQ \\r(1,\\f(1,2))", `<mroot><mfrac>${one}${two}</mfrac>${one}</mroot>`],
  ["EQ \\r(2)", `<msqrt>${two}</msqrt>`],
  ["EQ x\\s\\up8(2)", `<mi>x</mi><msup>${two}</msup>`],
  ["EQ x\\s\\do 4(1)", `<mi>x</mi><msub>${one}</msub>`],
  ["EQ \\b\\lc\\{ (1)", `<mo stretchy="true">{</mo>${one}`],
  ["EQ \\b\\bc\\[(1\\,2)", `<mo stretchy="true">[</mo>${one}<mo>,</mo>${two}<mo stretchy="true">]</mo>`],
  ["EQ \\* jc2 \\o(\\s\\up7(→);A)", "<mover><mi>A</mi><mo>→</mo></mover>"],
  ["EQ \\o(1;2)", `<mpadded width="0">${one}</mpadded>${two}`],
  ["EQ \\x(1)", undefined],
  ["EQ \\f(1;2", undefined],
])("%s", (code, mathml) => {
  expect(shown(code)).toBe(mathml);
});
