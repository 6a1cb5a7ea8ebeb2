/** What a Word file says outside its text: notes, and the heads and feet of its pages. */
import { mark } from "../../common/told/marks.ts";
import { childXmls, nameOf, ownAttribute } from "../../common/xml/patch.ts";
import type { DocxReadContext } from "../context.ts";
import { relPartPath } from "../package/relationships.ts";
import type { OpenDocx } from "../read.ts";
import { tryParseXml } from "../xml/nodes.ts";
import { hasTag, rawAttribute, rawFlagOn, tagsOf } from "../xml/raw.ts";
import { linesIn, withLabels } from "./lines.ts";
import type { Telling } from "./paragraph.ts";

/** The XML of each note, by "footnote:" or "endnote:" and its id. */
export async function notesOf({
  zip,
  rels,
}: Pick<DocxReadContext, "zip" | "rels">): Promise<Map<string, string>> {
  const notes = new Map<string, string>();
  for (const [id, { type }] of rels) {
    const xml = /\/(?:foot|end)notes$/.test(type) && (await zip.text(relPartPath(rels, id) ?? ""));
    for (const note of xml ? childXmls(xml, ["w:footnote", "w:endnote"]) : [])
      notes.set(`${nameOf(note).slice(2)}:${ownAttribute(note, "w:id")}`, note);
  }
  return notes;
}

/** What stands above and below the text on its pages, each once: "⟦header: Mã đề 101⟧". */
export async function tellPageEdges(
  { context: { zip, rels }, documentXml, settingsXml }: OpenDocx,
  ofText: Omit<Telling, "graphics">,
): Promise<{ headers: string[]; footers: string[] }> {
  // Their relationships are their own.
  const telling = { ...ofText, graphics: new Map() };
  const edges = { headers: new Set<string>(), footers: new Set<string>() };
  const shows: Readonly<Record<string, boolean>> = {
    first: rawFlagOn(documentXml, "w:titlePg"),
    even: rawFlagOn(settingsXml, "w:evenAndOddHeaders"),
  };
  for (const tag of tagsOf(documentXml, "w:headerReference|w:footerReference")) {
    if (!(shows[rawAttribute(tag, "w:type") ?? ""] ?? true)) continue;
    const xml = await zip.text(relPartPath(rels, rawAttribute(tag, "r:id") ?? ""));
    const part = xml && hasTag(xml, "w:p") ? tryParseXml(xml) : undefined;
    const lines = part ? withLabels(linesIn(part, telling), telling) : [];
    const words = lines.filter(line => line.trim()).join(" ¶ ");
    if (!words) continue;
    if (tag.startsWith("<w:header")) edges.headers.add(mark("header", words));
    else edges.footers.add(mark("footer", words));
  }
  return { headers: [...edges.headers], footers: [...edges.footers] };
}
