/** Tables that other programs and web pages put on the clipboard. */
import { splitTabbed } from "../../../main/common/delimited.ts";
import { onlyTable } from "./copied/content.ts";
import { wordsCopied } from "./copied/read.ts";
import { readWords } from "./copied/read-html.ts";
import { linesOf as linesRead } from "./copied/words.ts";

/** Row by row, with nothing where a merged cell reaches. */
export type CopiedTable = (HTMLTableCellElement | undefined)[][];

const WIDEST_SPAN = 100;

/** Nothing when there is other text beside it: mails and web pages stand in tables too. */
export function tableIn(html: string): CopiedTable | undefined {
  if (!html) return undefined;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const style of body.querySelectorAll("style")) style.remove();
  const words = (element: Element) => element.textContent.replace(/\s/g, "");
  const table = body.querySelector("table");
  return table && words(table) === words(body) ? cellsOf(table) : undefined;
}

function cellsOf(table: HTMLTableElement): CopiedTable {
  const rows: CopiedTable = [...table.rows].map(() => []);
  for (const [y, { cells }] of [...table.rows].entries()) {
    let x = 0;
    for (const cell of cells) {
      while (x in (rows[y] ?? [])) x++;
      const width = Math.min(cell.colSpan, WIDEST_SPAN);
      for (const row of rows.slice(y, y + cell.rowSpan))
        for (let right = 0; right < width; right++) row[x + right] = undefined;
      (rows[y] ?? [])[x] = cell;
    }
  }
  return rows;
}

/**
 * The texts of the copied cells. A browser's plain text parts a row wherever a cell has a second line, and leaves out
 * what merged cells cover: then the table beside it knows better. So it does of raised figures and of equations.
 */
export function rowsCopied(text: string, table: CopiedTable | undefined, html = ""): string[][] {
  if (!table) return splitTabbed(html ? wordsCopied(html, text) : text);
  const rows = splitTabbed(text);
  const isAlike =
    table.length === rows.length && table.every((row, y) => row.length === rows[y]?.length);
  return table.map((row, y) =>
    Array.from(row, (cell, x) => {
      if (cell && saysMore.test(cell.innerHTML)) return wordsCopied(cell.innerHTML, textOf(cell));
      if (isAlike) return rows[y]?.[x] ?? "";
      // Only the contents know the numbers of a list.
      return cell?.querySelector("li") ? listed(cell) : textOf(cell);
    }),
  );
}

/** The lines of a cell with lists. It is read as one, since only in cells numbers stand without words. */
function listed({ innerHTML }: Element): string {
  const table = onlyTable(readWords(`<table><td>${innerHTML}</table>`).blocks);
  return linesRead(table?.rows[0]?.[0]?.cell.blocks ?? []).join("\n");
}

const saysMore = /<(?:su[bp]|math)\b|vertical-align:\s*su|data-omml|msEquation|mso-list/i;

const textOf = (cell: Element | undefined) =>
  cell
    ? linesOf(cell)
        .trim()
        .replace(/\s*\n\s*/g, "\n")
    : "";

function linesOf(node: Node): string {
  if (node.nodeType === Node.TEXT_NODE) return (node.textContent ?? "").replace(/\s+/g, " ");
  if (node.nodeName === "BR") return "\n";
  const lines = [...node.childNodes].map(linesOf).join("");
  return /^(?:P|DIV|LI)$/.test(node.nodeName) ? `\n${lines}\n` : lines;
}
