/*
 * Tests the ways between OMML, MathML and LaTeX. Small helpers write OMML as strings, and display
 * sends them through buildEquationBlock, so most cases check the block that a paragraph really
 * gets. The others call shownEquation directly, or start from MathML or LaTeX and convert back.
 */
import { expect, test } from "vitest";
import { latexToOmml } from "../../common/equations/read-latex.ts";
import { mathmlToOmml } from "../../common/equations/read-mathml.ts";
import { parseXml } from "../xml/nodes.ts";
import { buildEquationBlock } from "./index.ts";
import { shownEquation } from "./mathml.ts";

/**
 * The content is put in as it stands, so special signs have to be written escaped, as the "&lt;"
 * in the first case is.
 */
const m = (name: string, ...content: string[]) => `<m:${name}>${content.join("")}</m:${name}>`;
const set = (name: string, value: string) => `<m:${name} m:val="${value}"/>`;
/**
 * With plain set, the run gets the style "p", and its text becomes a single mi instead of one
 * element for each letter.
 */
const run = (text: string, plain = false) =>
  m("r", plain ? m("rPr", set("sty", "p")) : "", m("t", text));
const part = (name: string, text: string) => m(name, run(text));
/**
 * Builds 1 over 2 with the given m:type: "bar" is the common fraction, "lin" the slanted one, and
 * "noBar" inside brackets reads as a binomial.
 */
const fraction = (type: string) =>
  m("f", m("fPr", set("type", type)), part("num", "1"), part("den", "2"));
/**
 * Each argument becomes an m:oMath of its own, so the number of arguments decides whether LaTeX
 * can be expected.
 */
const display = (...equations: string[]) =>
  buildEquationBlock(equations.map(content => m("oMath", content)).join("")).formulaDisplay;
/**
 * The rows are part of the expected text because the converter wraps each named child of a
 * construct in an mrow.
 */
const [one, two] = ["<mrow><mn>1</mn></mrow>", "<mrow><mn>2</mn></mrow>"];

// biome-ignore format: a table
test.each([
  [run("12.5α&lt;(%"), "12.5\\alpha <(\\%", '<mn>12.5</mn><mi>α</mi><mo>&lt;</mo><mo stretchy="false">(</mo><mo>%</mo>'],
  [run("sin", true) + run("a b", true), "\\sin \\text{a b}", "<mi>sin</mi><mi>a b</mi>"],
  [fraction("bar"), "\\frac{1}{2}", `<mfrac>${one}${two}</mfrac>`],
  [fraction("lin"), undefined, '<mfrac bevelled="true">'],
  [m("rad", m("radPr", "<m:degHide/>"), part("deg", "2"), part("e", "1")), "\\sqrt[2]{1}", `<mroot>${one}${two}</mroot>`],
  [m("nary", m("naryPr", set("chr", "∑")), part("sub", "1"), part("sup", "2"), part("e", "x")), "\\sum_{1}^{2} {x}", `<munderover><mo stretchy="false">∑</mo>${one}${two}</munderover>`],
  [m("nary", m("naryPr", set("subHide", "1")), part("sup", "2")), "\\int^{2} {}", `<msup><mo stretchy="false">∫</mo>${two}</msup>`],
  [m("d", m("e", fraction("noBar"))), "\\binom{1}{2}", 'linethickness="0"'],
  [m("d", part("e", "1"), part("e", "2")), undefined, `${one}<mo>|</mo>${two}`],
  [m("d", m("dPr", set("begChr", ""), set("endChr", "⟩")), part("e", "1")) + run("x"), "\\left. 1 \\right\\rangle x", `<mrow>${one}<mo stretchy="true">⟩</mo>`],
  [m("d", m("dPr", set("begChr", "{"), set("endChr", "")), m("e", m("eqArr", part("e", "1"), part("e", "2")))), "\\begin{cases} 1 \\\\ 2 \\end{cases}", `<mtr><mtd>${two}</mtd></mtr>`],
  [m("limLow", part("e", "lim"), part("lim", "1")), "\\lim_{1}", "<munder>"],
  [m("acc", part("e", "1")), "\\hat{1}", '<mover accent="true">'],
  [m("sPre", part("e", "1")), undefined, `<mmultiscripts>${one}<mprescripts/>`],
])("the equation %s", (content, latex, mathml) => {
  // LaTeX is compared whole, and undefined in the table means that the construct has no LaTeX form
  // here.
  expect(display(content)?.latex).toBe(latex);
  // MathML is only searched for the piece that matters, so a row need not spell out the wrapper
  // around it.
  expect(display(content)?.mathml).toContain(mathml);
});

// biome-ignore format: a table
test.each([
  ["a minus that is written as a hyphen", run("x-1"), "<mo>−</mo>"],
  ["the arrow of a vector", m("acc", m("accPr", set("chr", "\u20D7")), part("e", "AB")), "<mo>→</mo></mover>"],
  ["a line over a number", m("bar", m("barPr", set("pos", "top")), part("e", "abc")), '<mo class="bar">¯</mo></mover>'],
])("%s is shown with a sign that reaches as far as it should", (_, content, mathml) => {
  // The signs are exchanged in shownEquation alone; the MathML of buildEquationBlock keeps those
  // of the file.
  expect(shownEquation(parseXml(m("oMath", content)))).toContain(mathml);
});

// LaTeX is made just for a paragraph with a single m:oMath, whereas tokens and MathML are gathered
// from both.
test("two equations have MathML and no LaTeX", () => {
  const { tokens, mathml, latex } = display(run("1"), run("2")) ?? {};
  expect([tokens, mathml, latex]).toEqual([
    ["1", "2"],
    `<math display="block">${one}</math><math display="block">${two}</math>`,
    undefined,
  ]);
});

// biome-ignore format: a table
test.each([
  ["<mrow><msup><mi>x</mi><mn>2</mn></msup><mo>-</mo><mn>4</mn></mrow>", "{x}^{2}-4"],
  ["<mfrac><mn>19</mn><mn>4</mn></mfrac>", "\\frac{19}{4}"],
  ["<semantics><msqrt><mn>16</mn></msqrt><annotation>no</annotation></semantics>", "\\sqrt{16}"],
  ["<mover><mi>x</mi><mo>^</mo></mover>", "\\hat{x}"],
  ["<mml:mi>sin</mml:mi><mml:mo>&#x2061;</mml:mo><mml:mi>x</mml:mi>", "\\sin x"],
  ["<mo>(</mo><mtable><mtr><mtd><mn>1</mn></mtd><mtd><mn>2</mn></mtd></mtr></mtable><mo>)</mo>", "\\begin{pmatrix} 1 & 2 \\end{pmatrix}"],
])("the web page's equation %s", (mathml, latex) => {
  // The OMML made from the web page's MathML is a string without its m:oMath, which display adds
  // before the LaTeX is read off.
  expect(display(mathmlToOmml(parseXml(`<math>${mathml}</math>`)))?.latex).toBe(latex);
});

// A full round trip: LaTeX to OMML, to the MathML on show, and back to the same OMML string. It
// would fail if an exchanged sign or the invisible sign behind a function name were not read back.
test("what is shown reads as what was written, with the room behind a function", () => {
  const written = latexToOmml("\\sin x+\\log_{2}8");
  const shown = shownEquation(parseXml(m("oMath", written))) ?? "";
  expect(mathmlToOmml(parseXml(shown))).toBe(written);
});
