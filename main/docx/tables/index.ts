import type { DocxReadContext } from "../context.ts";
import type { BlockContent, DocxTable } from "../model/index.ts";
import { childrenNamed, firstChild, parseXml, type XmlElement } from "../xml/nodes.ts";
import { elementBlock, elementsIn, innerXml, tagsOf } from "../xml/raw.ts";
import { readableTextOf } from "../xml/raw-text.ts";
import { defined } from "../xml/values.ts";
import { readTable } from "./table.ts";

/** Tables may lie in each other far more deeply than anything else does. */
const deepestTableXml = 100_000;

const previewLength = 120;

/** The block of a `w:tbl`. One that cannot be read keeps its label, and has no `table`. */
export function buildTableBlock(xml: string, context: DocxReadContext): BlockContent {
  const firstRow = xml.slice(0, xml.indexOf("</w:tr>") + 1);
  return defined<BlockContent>({
    type: "table",
    label: `Table ${tagsOf(xml, "w:tr").length}×${tagsOf(firstRow, "w:tc").length}`,
    previewText: readableTextOf(xml, previewLength),
    table: parseTableXml(xml, context),
  });
}

function parseTableXml(xml: string, context: DocxReadContext): DocxTable | undefined {
  try {
    const element = parseXml(xml, deepestTableXml);
    const table = readTable(element, context);
    if (table) captureRawRowProps(xml, element, table);
    return table;
  } catch {
    // Not well-formed, or so deep that the stack ran out.
    return undefined;
  }
}

/** Keeps the exact text of the properties of rows and cells, where those of the file and the model are the same. */
function captureRawRowProps(xml: string, element: XmlElement, table: DocxTable): void {
  const rows = childrenWithText(element, xml, "w:tr");
  if (rows.length !== table.rows.length) return;
  const rawTrPrs = rows.map(([row, rowXml], i) => {
    const cells = childrenWithText(row, rowXml, "w:tc");
    const modelled = table.rows[i]?.filter(({ gridGap }) => !gridGap) ?? [];
    for (const [k, [cell, cellXml]] of cells.length === modelled.length ? cells.entries() : []) {
      const [rawTcPr, target] = [propertiesOf(cell, cellXml, "w:tcPr"), modelled[k]];
      if (rawTcPr && target) target.rawTcPr = rawTcPr;
    }
    return propertiesOf(row, rowXml, "w:trPr");
  });
  if (rawTrPrs.some(Boolean)) table.rawTrPrs = rawTrPrs;
}

/** The children of that name, each with its text; none when some lie inside content controls. */
function childrenWithText(parent: XmlElement, xml: string, name: string): [XmlElement, string][] {
  const children = childrenNamed(parent, name);
  const texts = elementsIn(innerXml(xml), name);
  return children.length === texts.length
    ? children.map((child, i) => [child, texts[i] as string])
    : [];
}

function propertiesOf(element: XmlElement, xml: string, name: string): string | null {
  return firstChild(element, name) ? elementBlock(xml, name) : null;
}
