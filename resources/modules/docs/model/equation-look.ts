/** An equation stands in no run of the text: its own runs say how large it is, and in which colour. */
import {
  appendContent,
  childXml,
  childXmls,
  editElements,
  putChild,
  removeChildren,
} from "../../../../main/common/xml/patch.ts";
import { elementsIn } from "../../../../main/docx/xml/raw.ts";
import { changed } from "./properties.ts";

const SAID = ["w:color", "w:sz", "w:szCs"];
/** What they say of the signs that they draw themselves, such as a sum's, comes last in each. */
const WITH_SIGNS = ["m:naryPr", "m:radPr", "m:dPr"];
const FONT =
  '<w:rFonts w:ascii="Cambria Math" w:hAnsi="Cambria Math" w:eastAsia="Cambria Math" w:cs="Cambria Math"/>';

const saidIn = (rPr = "") => childXmls(rPr, SAID).join("");

/** The properties with which a run looks like an equation. One sign's own colour is not that of all. */
export function lookOfEquation(xml: string): string {
  const [first, ...others] = elementsIn(xml, "m:r").map(run => childXml(run, "w:rPr") ?? "");
  const isMixed = others.some(rPr => childXml(rPr, "w:color") !== childXml(first, "w:color"));
  const said = saidIn(isMixed ? removeChildren(first ?? "", "w:color") : first);
  return said && `<w:rPr>${said}</w:rPr>`;
}

/** An equation that looks as the properties of a run say. In another size, a sign keeps its own colour. */
export function equationWithLook(xml: string, rPr: string): string {
  const look = lookOfEquation(xml);
  const other = SAID.filter(name => childXml(rPr, name) !== childXml(look, name));
  if (other.length === 0) return xml;
  const changes = Object.fromEntries(other.map(name => [name, childXml(rPr, name) ?? null]));
  const restyled = (element: string) => {
    const old = childXml(element, "w:rPr") ?? "";
    const font = childXml(old, "w:rFonts") ?? FONT;
    return putChild(
      removeChildren(element, "w:rPr"),
      changed("w:rPr", old, { ...changes, "w:rFonts": font }),
      ["m:rPr", "w:rPr", "m:t"],
    );
  };
  const signed = WITH_SIGNS.reduce(
    (text, name) =>
      editElements(text, name, element =>
        childXml(element, "m:ctrlPr") ? element : appendContent(element, "<m:ctrlPr/>"),
      ),
    xml,
  );
  return editElements(editElements(signed, "m:ctrlPr", restyled), "m:r", restyled);
}
