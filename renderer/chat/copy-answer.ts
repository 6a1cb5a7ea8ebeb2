import type { ChatTable } from "../../bridge/records/index.ts";
import { joinDelimited } from "../../main/common/delimited.ts";
import { htmlOfShown } from "../../resources/modules/common/copied/shown.ts";

/**
 * Puts an answer with its tables on the clipboard: as it is drawn, for documents, and as it was written, with tabs
 * between cells. Tells whether it did.
 */
export function copyAnswer(
  text: string,
  drawn: Element | null,
  tables: readonly ChatTable[],
): boolean {
  let copied = false;
  const fill = (event: ClipboardEvent) => {
    event.preventDefault();
    event.clipboardData?.setData("text/plain", [text, ...tables.map(tabbed)].join("\n\n"));
    const html = [
      drawn ? htmlOfShown(drawn.cloneNode(true) as Element) : "",
      ...tables.map(htmlOf),
    ].join("");
    if (html) event.clipboardData?.setData("text/html", html);
    copied = true;
  };
  // Unlike `navigator.clipboard` this asks for no permission, which a page in a frame may lack.
  document.addEventListener("copy", fill, { once: true });
  document.execCommand("copy");
  document.removeEventListener("copy", fill);
  return copied;
}

function tabbed({ title, columns, rows }: ChatTable): string {
  return `${title}\n${joinDelimited([columns, ...rows], "\t").replaceAll("\r\n", "\n")}`.trim();
}

function htmlOf({ title, columns, rows }: ChatTable): string {
  const table = document.createElement("table");
  if (title) table.createCaption().textContent = title;
  for (const [index, cells] of [columns, ...rows].entries()) {
    const row = table.insertRow();
    for (const text of cells) {
      const cell = document.createElement(index ? "td" : "th");
      cell.textContent = text;
      row.append(cell);
    }
  }
  return table.outerHTML;
}
