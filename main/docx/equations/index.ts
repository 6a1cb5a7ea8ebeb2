import { ommlToLatex } from "../../common/equations/latex.ts";
import type { BlockContent } from "../model/index.ts";
import { tryParseXml } from "../xml/nodes.ts";
import { elementsIn } from "../xml/raw.ts";
import { hasText, readableTextOf, textsOf } from "../xml/raw-text.ts";
import { defined, notEmpty } from "../xml/values.ts";
import { ommlToMathml } from "./mathml.ts";

/** The block of a paragraph with equations. It has MathML when it holds nothing else, and LaTeX when there is just one. */
export function buildEquationBlock(xml: string): BlockContent {
  const texts = elementsIn(xml, "m:oMath");
  const equations = texts.flatMap(text => tryParseXml(text) ?? []);
  const [only] = texts.length === 1 ? equations : [];
  return {
    type: "passthrough",
    label: "Equation",
    previewText: readableTextOf(xml),
    formulaDisplay: defined({
      tokens: textsOf(xml, "m:t"),
      mathml: hasText(xml) ? undefined : notEmpty(equations.map(ommlToMathml).join("")),
      omml: notEmpty(texts.join("")),
      latex: notEmpty(only && ommlToLatex(only)),
    }),
  };
}
