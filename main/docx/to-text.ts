import type { ArchiveEntry, OpenArchive } from "../common/archive/archive.ts";
import { withWrittenEquations } from "../common/equations/written.ts";
import { raisedText } from "../common/told/raised.ts";
import { blocksIn } from "./body/content-controls.ts";
import { linesOfBoxes } from "./body/paragraph-source.ts";
import type { DocxBlock, DocxRun, DocxTable, DocxTableCell } from "./model/index.ts";
import { readDocx } from "./read.ts";
import { currentText, joinRunTexts } from "./text/merge-runs.ts";
import { elementsIn, withoutElements, withoutFallbacks } from "./xml/raw.ts";
import { readableTextOf } from "./xml/raw-text.ts";

/**
 * The body of a DOCX as it reads now, in a light Markdown: headings, list dashes, rows of cells, and LaTeX for equations.
 * Fails like `readDocx`.
 */
export async function docxToText(bytes: Uint8Array, openArchive: OpenArchive): Promise<string> {
  const { blocks } = await readDocx(bytes, {
    openArchive: async file => (await openArchive(file)).map(withWrittenParts),
    emptyPictures: true,
  });
  return blocks.flatMap(linesOfBlock).join("\n");
}

function withWrittenParts(entry: ArchiveEntry): ArchiveEntry {
  const { name, size } = entry;
  if (!/^word\/[^/]+\.xml$/.test(name)) return entry;
  return {
    name,
    size,
    async read() {
      const part = await entry.read();
      const xml = new TextDecoder().decode(part);
      return xml.includes("<m:oMath") ? new TextEncoder().encode(withWrittenEquations(xml)) : part;
    },
  };
}

/** The words of some runs as they read now, raised and lowered ones as such. */
function readText(runs: readonly DocxRun[] = []): string {
  return runs
    .map(run =>
      currentText([
        { ...run, text: raisedText(run.text, run.noteRef ? undefined : run.vertAlign) },
      ]),
    )
    .join("");
}

function linesOfBlock(block: DocxBlock): string[] {
  const { type, label, level = 1, previewText, blockRevision, originalXml } = block;
  if (block.hidden || blockRevision?.kind === "del") return [];
  const preview = previewText ? [previewText] : [];
  if (blockRevision && blocksIn(originalXml).length > 1) return preview;
  if (type === "table")
    return block.table ? linesOfTable(block.table) : [readableTextOf(originalXml)];
  if (label === "Text box" && block.textboxes) return preview;
  if (block.textboxes) return [...preview, ...linesOfBoxes(block.textboxes)];
  if (!block.runs)
    return previewHasBoxes(block) ? preview : [...preview, ...linesOfUnreadBoxes(originalXml)];
  const text = readText(block.runs);
  // A paragraph that was deleted whole leaves no empty heading or dash behind.
  if (!text && joinRunTexts(block)) return [];
  const mark =
    type === "heading" ? `${"#".repeat(Math.min(level, 6))} ` : type === "listItem" ? "- " : "";
  return [mark + text, ...linesOfUnreadBoxes(originalXml)];
}

/** The preview of a block that is passed through has all its words, unless it describes a picture, chart or diagram. */
function previewHasBoxes({
  type,
  label,
  brokenImage,
  diagramDisplay,
  previewText,
}: DocxBlock): boolean {
  const describes =
    type === "image" || brokenImage || diagramDisplay || label === "Chart" || label === "SmartArt";
  return !describes && previewText !== undefined;
}

/** The text boxes of a block whose model has no place for them. */
function linesOfUnreadBoxes(xml: string): string[] {
  if (!xml.includes("<w:txbxContent")) return [];
  const current = withoutElements(withoutFallbacks(xml), "w:del|w:moveFrom");
  return elementsIn(current, "w:txbxContent")
    .map(content => readableTextOf(content))
    .filter(Boolean);
}

/** One line for each row; the rows of the tables in its cells follow it. */
function linesOfTable({ rows, rowRevisions }: DocxTable): string[] {
  return rows.flatMap((cells, i) =>
    rowRevisions?.[i]?.kind === "del"
      ? []
      : [
          cells.map(textOfCell).join(" | "),
          ...cells.flatMap(({ nestedTables = [] }) => nestedTables.flatMap(linesOfTable)),
        ],
  );
}

function textOfCell({ richParas = [], anchoredBoxes }: DocxTableCell): string {
  const texts = [...richParas.map(({ runs }) => readText(runs)), ...linesOfBoxes(anchoredBoxes)];
  return texts.join(" ").replace(/[\n\v\f]/g, " ");
}
