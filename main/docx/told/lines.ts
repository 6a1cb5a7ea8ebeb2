/** Blocks of a Word file as lines of light Markdown. */
import { type ListItem, makeListLabels } from "../numbering/labels.ts";
import { headingLevelOf, resolveNumPr } from "../text/lists-and-headings.ts";
import {
  elementsOf,
  findThroughContentControls,
  firstChild,
  isOn,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { clamp, integerOf } from "../xml/values.ts";
import { type Telling, tellParagraph } from "./paragraph.ts";

/** A line before the labels of lists are known, which count over a whole text: each stands for its own. */
export type Line = readonly (string | ListItem)[];

/** The lines of a paragraph, a table, or whatever holds some. */
export function linesOf(block: XmlElement, telling: Telling): Line[] {
  switch (block.name) {
    case "w:p":
    case "m:oMathPara":
      return linesOfParagraph(block, telling);
    case "w:tbl":
      return linesOfTable(block, telling);
    case "w:del":
    case "w:moveFrom":
    case "w:sdtPr":
      return [];
    default:
      return linesIn(block, telling);
  }
}

export const linesIn = (parent: XmlElement, telling: Telling): Line[] =>
  elementsOf(parent).flatMap(block => linesOf(block, telling));

export function withLabels(lines: readonly Line[], { context }: Telling): string[] {
  const items = lines.flat().filter(part => typeof part !== "string");
  const labels = makeListLabels(items, context.numbering).values();
  const written = (item: ListItem) => {
    const label = labels.next().value;
    const isBullet =
      context.numbering.get(item.numId ?? "")?.levels.get(item.ilvl)?.numFmt === "bullet";
    return isBullet || label === undefined ? "- " : label && `${label} `;
  };
  return lines.map(line =>
    line.map(part => (typeof part === "string" ? part : written(part))).join(""),
  );
}

function linesOfParagraph(
  paragraph: XmlElement,
  telling: Telling,
  heading = headingOf(paragraph, telling),
): Line[] {
  const pPr = firstChild(paragraph, "w:pPr");
  const { text, boxes, hides } = tellParagraph(paragraph, telling);
  const inBoxes = boxes
    .map(box => linesIn(box, telling))
    .filter(saysSomething)
    .flat();
  // What does not show leaves no empty heading or dash behind.
  if (!text && (hides || inBoxes.length > 0 || isOn(firstChild(pPr, "w:rPr"), "w:vanish")))
    return inBoxes;
  const item = resolveNumPr(telling.context, pPr);
  return [[heading, ...(item ? [item] : []), text], ...inBoxes];
}

const saysSomething = (lines: readonly Line[]) =>
  lines.flat().some(part => typeof part !== "string" || part.trim());

function headingOf(paragraph: XmlElement, { context }: Telling): string {
  const level = headingLevelOf(context, firstChild(paragraph, "w:pPr"));
  return level ? `${"#".repeat(Math.min(level, 6))} ` : "";
}

/** One for each row; the rows of the tables in its cells follow it. */
function linesOfTable(table: XmlElement, telling: Telling): Line[] {
  return findThroughContentControls(table, "w:tr").flatMap(row => {
    const trPr = firstChild(row, "w:trPr");
    if (firstChild(trPr, "w:del") || isOn(trPr, "w:hidden")) return [];
    const cells = findThroughContentControls(row, "w:tc");
    return [
      [
        " | ".repeat(columnsOf(valOf(trPr, "w:gridBefore"), 0)),
        ...cells.flatMap((cell, i) => [i > 0 ? " | " : "", ...toldCell(cell, telling)]),
      ],
      ...cells.flatMap(cell =>
        findThroughContentControls(cell, "w:tbl").flatMap(inner => linesOfTable(inner, telling)),
      ),
    ];
  });
}

/** Its paragraphs in one line. One that is merged over several columns fills the first of them. */
function toldCell(cell: XmlElement, telling: Telling): Line {
  const lines = findThroughContentControls(cell, "w:p", "m:oMathPara").flatMap(paragraph =>
    linesOfParagraph(paragraph, telling, ""),
  );
  const parts = lines.flatMap((line, i) => [i > 0 ? " " : "", ...line]);
  const span = columnsOf(valOf(firstChild(cell, "w:tcPr"), "w:gridSpan"), 1);
  return [
    ...parts.map(part => (typeof part === "string" ? part.replace(/[\n\v\f]/g, " ") : part)),
    " | ".repeat(span - 1),
  ];
}

/** A forged one could ask for more than any table has. */
const columnsOf = (value: string | undefined, least: number) =>
  clamp(integerOf(value) ?? least, least, 63);
