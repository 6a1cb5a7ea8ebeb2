/*
 * Checks the equation code in both directions: LaTeX goes through `latexToOmml`, the resulting
 * Office Math is parsed, and `ommlToLatex` or `linearEquation` reads it back. The LaTeX expected
 * is the writer's own spelling, so `\widehat` comes back as `\hat`. Equations that cannot come
 * back are compared by their letters alone, and malformed input must throw `LatexError`.
 */
import { expect, test } from "vitest";
import { parseXml, textContent } from "../xml/tree.ts";
import { ommlToLatex } from "./latex.ts";
import { linearEquation } from "./linear.ts";
import { LatexError, latexToOmml } from "./read-latex.ts";

/**
 * `latexToOmml` answers a fragment that may hold several siblings, so the wrapper gives the parser
 * one root.
 */
const equation = (latex: string) => parseXml(`<m:oMath>${latexToOmml(latex)}</m:oMath>`);

// biome-ignore format: a table
test.each([
  ["\\widehat{ABC} = 90^\\circ", "\\hat{ABC}={90}^{\\circ }"],
  ["\\overrightarrow{AB} \\implies \\vec a", "\\vec{AB}\\Rightarrow \\vec{a}"],
  ["x \\in \\mathbb{R} \\setminus \\varnothing", "x\\in \\text{ℝ}∖\\emptyset"],
  ["\\{x \\mid x \\leqslant 2{,}5\\}", "\\{ x∣x⩽2,5\\}"],
  ["\\displaystyle\\lim\\limits_{x \\to 0} \\dfrac12", "\\lim_{x\\to 0}\u2061 \\frac{1}{2}"],
  ["a \\not\\parallel b, \\big(n! \\! \\big)", "a∦b,(n!)"],
  ["\\left\\{\\begin{array}{l} 2x+y=5 \\\\[2pt] x=1 \\\\ \\end{array}\\right.", "\\begin{cases} 2x+y=5 \\\\ x=1 \\end{cases}"],
  ["\\begin{align*} a &= b \\end{align*}", "\\begin{matrix} a & =b \\end{matrix}"],
  ["\\mathrm{H_2O}\\uparrow \\text{ bay lên}", "{\\text{H}}_{\\text{2}}\\text{O}↑\\text{ bay lên}"],
])("%s", (written, read) => {
  expect(ommlToLatex(equation(written))).toBe(read);
});

test.each([
  ["\\overset{+3}{Fe}", "Fe+3"],
  ["A \\xrightarrow[xt]{t^o} B", "A⟶toxtB"],
  ["x = 1 \\\\ y = 2", "x=1y=2"],
  ["\\overparen{AB}", "AB"],
])("%s, which has no way back, shows all of its letters", (written, letters) => {
  // Text comes in document order, so `toxt` also fixes the label above the arrow before the one
  // below it.
  expect(textContent(equation(written))).toBe(letters);
});

test.each(["\\unheardof{x}", "\\frac{1}", "{x", "a & b \\right)", ""])("%s is refused", latex => {
  expect(() => latexToOmml(latex)).toThrow(LatexError);
});

// biome-ignore format: a table
test.each([
  ["\\begin{cases} 2x+y=5 \\\\ x-y=1 \\end{cases}", "{2x+y=5; x−y=1"],
  ["\\frac{-b+\\sqrt{\\Delta}}{2a}", "(−b+√Δ)/(2a)"],
  ["\\sqrt[3]{x+1} = x^2 + x_{10}", "³√(x+1)=x²+x₁₀"],
  ["\\hat{BAC} = 60^\\circ, \\vec{AB}", "BÂC=60°,AB\u20d7"],
  ["\\sum_{i=1}^{n} i", "∑ᵢ₌₁ⁿ i"],
  ["2\\frac13 + 1\\frac12", "2 1/3+1 1/2"],
  ["2\\frac13 x", "(2 1/3)x"],
  ["\\frac{2}{(x+1)(x-1)}", "2/((x+1)(x−1))"],
  ["\\frac12 x + x\\frac12", "(1/2)x+x(1/2)"],
  ["\\sqrt2 x + 2\\sqrt[3]{x}", "(√2)x+2(³√x)"],
  ["{\\frac x2}^2 + {\\sqrt x}^2 + {x^2}^3", "(x/2)²+(√x)²+(x²)³"],
  ["\\tan\\frac x2 + \\sin x\\cos 2x", "tan (x/2)+sin x cos 2x"],
  ["3 : \\frac12", "3:(1/2)"],
  ["\\frac1x\\sin x + x\\log_2 8", "(1/x)sin x+x log₂ 8"],
  ["\\operatorname{sin}x\\operatorname{sin}2x", "sin x sin 2x"],
])("%s reads %s on a line of text", (written, read) => {
  // In `2\frac13 x` the x would read into the fraction's denominator, so whole number and fraction
  // share one pair of brackets.
  expect(linearEquation(equation(written))).toBe(read);
});

// biome-ignore format: a table
test.each([
  ["2", " 1/3", ""],
  ["Tính ", "1/3", " (m)"],
  ["", "(1/3)", "x"],
])("a third between ‘%s’ and other text reads ‘%s’", (before, read, after) => {
  // The neighbours decide blanks and brackets but are not part of the answer. The blank in " 1/3"
  // survives because trimming is skipped once a neighbour is given.
  expect(linearEquation(equation("\\frac13"), before, after)).toBe(read);
});

// The second half stands outside the `m:func`. Without its own brackets the line would end in
// `tan(x/2)x/2`.
test("what a function is of ends where it does", () => {
  const name = "<m:fName><m:r><m:t>tan</m:t></m:r></m:fName>";
  const half = latexToOmml("\\frac x2");
  const tangent = `<m:func>${name}<m:e>${half}</m:e></m:func>`;
  expect(linearEquation(parseXml(`<m:oMath>${tangent}${half}</m:oMath>`))).toBe("tan(x/2)(x/2)");
});
