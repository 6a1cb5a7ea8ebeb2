import { tryParseXml } from "../xml/nodes.ts";
import { elementsIn } from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";
import { ommlToLatex } from "./latex.ts";

/** The equations in some XML as LaTeX, so that 19/4 does not read as 194; one that has none, as its signs apart. */
export function equationText(xml: string): string {
  return elementsIn(xml, "m:oMath")
    .map(text => {
      const equation = tryParseXml(text);
      return (equation && ommlToLatex(equation)) ?? textsOf(text, "m:t").join(" ");
    })
    .join(" ");
}
