/** Equations in the page, which the browser draws. */
import { nameOf } from "../../../../main/common/xml/patch.ts";
import { equationOfField } from "../../../../main/docx/equations/eq-field.ts";
import { shownEquation } from "../../../../main/docx/equations/mathml.ts";
import { tryParseXml, type XmlElement } from "../../../../main/docx/xml/nodes.ts";
import { elementsIn } from "../../../../main/docx/xml/raw.ts";
import { make } from "./dom.ts";

/** An `m:oMath`, or the `m:oMathPara` of those that stand alone. */
export function equationOf(xml: string): HTMLElement {
  const standsAlone = nameOf(xml) === "m:oMathPara";
  const equations = elementsIn(xml, "m:oMath").flatMap(text => tryParseXml(text) ?? []);
  return drawnEquation(equations, standsAlone);
}

/** An equation that is written as a field: its code, where no equation can be drawn of it. */
export function equationOfCode(code: string): HTMLElement {
  const equation = equationOfField(code);
  return equation ? drawnEquation([equation], false) : make("span", "field-code", "", code.trim());
}

function drawnEquation(equations: readonly XmlElement[], standsAlone: boolean): HTMLElement {
  const holder = make("span", standsAlone ? "equation alone" : "equation");
  // The converter escapes every text of the file.
  holder.innerHTML = equations.map(shownEquation).join("");
  if (!standsAlone) for (const math of holder.children) math.removeAttribute("display");
  return holder;
}
