/*
 * Cuts the notes out of the raw XML text and gives each as plain text and, where some run is
 * formatted, also as runs by paragraph. Both forms are made from the same paragraphs but trim the
 * blank after the note's number separately, so a change to one needs the same change in the other.
 * Runs are read by tag matching, without a parsed tree.
 */
import type { DocxNote, DocxNoteRun } from "../model/index.ts";
import {
  attributeIn,
  elementBlock,
  elementsIn,
  firstTag,
  hasTag,
  rawAttribute,
  rawIntAttribute,
} from "../xml/raw.ts";
import { plainTextOfXml } from "../xml/raw-text.ts";
import { defined, flag, isHexColor, notNegative } from "../xml/values.ts";

/** The notes of a footnotes or endnotes part, without the separators that it also holds. */
export function readDocxNotes(xml: string, kind: "footnote" | "endnote"): DocxNote[] {
  return elementsIn(xml, `w:${kind}`).flatMap(note => {
    const tag = firstTag(note, `w:${kind}`);
    const id = rawAttribute(tag, "w:id");
    // A note without a type counts as normal; one with any other type is dropped, as is one
    // without an id.
    if (!id || (rawAttribute(tag, "w:type") ?? "normal") !== "normal") return [];
    const paragraphs = elementsIn(note, "w:p");
    // The blank that follows the note's own number is no part of its text.
    const texts = paragraphs
      .map(plainTextOfXml)
      .map((text, i) => (i === 0 ? text.trimStart() : text));
    return defined({ id, text: texts.join("\n"), richParas: readNoteRichParas(paragraphs) });
  });
}

function readNoteRichParas(paragraphs: readonly string[]): DocxNoteRun[][] | undefined {
  const paras = paragraphs.map(paragraph =>
    elementsIn(paragraph, "w:r")
      .filter(run => !hasTag(run, "w:footnoteRef|w:endnoteRef"))
      .map(readNoteRun)
      .filter(({ text }) => text),
  );
  const first = paras[0]?.[0];
  if (first) first.text = first.text.trimStart();
  // A first run that held nothing but the blank is now empty and goes: " " followed by an italic
  // "a" leaves the "a" alone. An empty paragraph keeps its empty list, so the lists still match
  // the paragraphs.
  if (first?.text === "") paras[0]?.shift();
  // A plain run has the key text alone, so a second key means formatting. This counts on absent
  // values having left no key behind.
  return paras.flat().some(run => Object.keys(run).length > 1) ? paras : undefined;
}

function readNoteRun(run: string): DocxNoteRun {
  const properties = elementBlock(run, "w:rPr");
  const value = (name: string) => attributeIn(properties, name, "w:val");
  // An element without w:val is on, so presence is tested first and the value can merely switch it
  // off. Underline below differs: without a value it counts as none.
  const isOn = (name: string) =>
    flag(hasTag(properties, name) && !["0", "false", "none"].includes(value(name) ?? ""));
  const color = value("w:color");
  return defined<DocxNoteRun>({
    text: plainTextOfXml(run),
    bold: isOn("w:b"),
    italic: isOn("w:i"),
    underline: flag((value("w:u") || "none") !== "none"),
    strike: isOn("w:strike"),
    color: isHexColor(color) ? color.toUpperCase() : undefined,
    sizeHalfPoints: notNegative(rawIntAttribute(firstTag(properties, "w:sz"), "w:val")),
    caps: isOn("w:caps") ? "all" : isOn("w:smallCaps") && "small",
  });
}
