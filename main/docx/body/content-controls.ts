/*
 * Finds the paragraphs and tables within a content control or tracked change, and reads a
 * control's properties and the XML around its content. Spans count from the start of the string
 * passed in, so a caller that works on a larger text must shift them.
 */
import { nextTag, siblingsFrom, type XmlSpan } from "../../common/xml/tags.ts";
import type { SdtShell } from "../model/index.ts";
import { attributeIn, elementBlock, firstTag, hasTag, indexOfTag } from "../xml/raw.ts";

/** The paragraphs and tables in a content control or a tracked change, those of inner controls too. */
export function blocksIn(xml: string): XmlSpan[] {
  const blocks: XmlSpan[] = [];
  // Starts behind the outer element's own tag, or at the end when there is no tag.
  let at = nextTag(xml)?.end ?? xml.length;
  for (let tag = nextTag(xml, at); tag; tag = nextTag(xml, at)) {
    const { kind, name, start } = tag;
    const entered = kind !== "open" || name === "w:sdt" || name === "w:sdtContent";
    // Any other open element is skipped whole, so a paragraph in a table cell is not listed. One
    // without an end reaches to the end of the text.
    at = entered ? tag.end : (siblingsFrom(xml, tag.end).close?.end ?? xml.length);
    if (kind !== "close" && (name === "w:p" || name === "w:tbl"))
      blocks.push({ name, start, end: at });
  }
  return blocks;
}

export function readSdtProperties(xml: string): Pick<SdtShell, "alias" | "tag" | "controlType"> {
  const properties = elementBlock(xml, "w:sdtPr");
  const kinds = [
    ["date", "w:date"],
    ["dropdown", "w:dropDownList|w:comboBox"],
    ["checkbox", "w:checkbox|w14:checkbox"],
  ] as const;
  return {
    alias: attributeIn(properties, "w:alias", "w:val") ?? "",
    tag: attributeIn(properties, "w:tag", "w:val") ?? "",
    controlType: kinds.find(([, name]) => hasTag(properties, name))?.[0] ?? "text",
  };
}

/** The shell of a control with one block: its text before and after its content. */
export function readSdtShell(xml: string): SdtShell {
  // `openXml` includes the start tag of the content. `closeXml` starts at the last end tag, as
  // inner controls have such tags too.
  const contentStart = indexOfTag(xml, "w:sdtContent") + firstTag(xml, "w:sdtContent").length;
  return {
    ...readSdtProperties(xml),
    openXml: xml.slice(0, contentStart),
    closeXml: xml.slice(xml.lastIndexOf("</w:sdtContent>")),
  };
}

export function labelOfControl({ alias, tag }: SdtShell): string {
  return alias || tag || "Content control";
}
