import type { OpenArchive } from "../common/archive/archive.ts";
import { findBody, scanBody } from "./body/scan.ts";
import { openDocx } from "./read.ts";
import { tellGraphics } from "./told/graphics.ts";
import { type Line, linesOf, withLabels } from "./told/lines.ts";
import { notesOf, tellPageEdges } from "./told/parts.ts";
import { tryParseXml } from "./xml/nodes.ts";
import { readableTextOf } from "./xml/raw-text.ts";

/**
 * What a DOCX shows, in a light Markdown: headings, the labels of lists, rows of cells, and ⟦…⟧ for what is no text.
 * Fails like `readDocx`.
 */
export async function docxToText(bytes: Uint8Array, openArchive: OpenArchive): Promise<string> {
  const opened = await openDocx(bytes, { openArchive });
  const { context, documentXml, comments } = opened;
  const [notes, graphics] = [await notesOf(context), await tellGraphics(context)];
  const telling = { context, comments, notes, graphics };
  const lines: Line[] = [];
  for (const { start, end } of scanBody(documentXml, findBody(documentXml))) {
    const xml = documentXml.slice(start, end);
    const block = tryParseXml(xml);
    // One that is not well-formed still has its words.
    lines.push(...(block ? linesOf(block, telling) : [[readableTextOf(xml)]]));
  }
  const { headers, footers } = await tellPageEdges(opened, telling);
  return [...headers, ...withLabels(lines, telling), ...footers].join("\n");
}
