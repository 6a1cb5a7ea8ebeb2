/*
 * Draws one sheet per page into a holder, with covers where the text is cut, the page border,
 * table head, header, footer and notes. Sheets and pages are matched by index. The facts that a
 * sheet was built from are kept under its element, so an unchanged page costs a comparison and
 * keeps its element. Vertical places within a sheet are page coordinates less page.top.
 */
import { colourCss, px } from "../showing/css.ts";
import { make } from "../showing/dom.ts";
import { across, type Margin, numbered } from "./margins.ts";
import type { Page } from "./pages.ts";

/** What each sheet was drawn from. */
const drawnFrom = new WeakMap<Element, readonly unknown[]>();

/** Fills an element with the paper that lies under the text. Sheets that look as before stay. */
export function drawSheets(holder: HTMLElement, pages: readonly Page[]): void {
  while (holder.children.length > pages.length) holder.lastElementChild?.remove();
  for (const [index, page] of pages.entries()) {
    const runsIn = pages[index - 1]?.cut;
    // Section and cuts are compared as JSON, so equal copies count as unchanged; the other objects
    // must be the same ones. The page count is here because numbered() receives it.
    const facts = [
      JSON.stringify([page.section, page.cut, runsIn]),
      page.top,
      page.label,
      pages.length,
      page.tableHead?.outerHTML,
      page.header,
      page.footer,
      ...page.notes,
    ];
    const old = holder.children[index];
    const before = old && drawnFrom.get(old);
    if (before?.length === facts.length && before.every((fact, at) => fact === facts[at])) continue;
    const sheet = sheetOf(page, pages.length, runsIn);
    drawnFrom.set(sheet, facts);
    if (old) old.replaceWith(sheet);
    else holder.append(sheet);
  }
}

function sheetOf(page: Page, count: number, runsIn: Page["cut"]): HTMLElement {
  const { top, width, height, section, cut } = page;
  const sheet = make("div", "sheet", {
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    left: `calc(50% - ${width / 2}px)`,
  });
  if (runsIn)
    sheet.append(
      make("div", "cover", { top: 0, height: `${page.textTop - top}px` }, lineOf(runsIn, "bottom")),
    );
  if (cut)
    sheet.append(
      make(
        "div",
        "cover runs-on",
        { top: `${page.textBottom - top}px`, bottom: 0 },
        lineOf(cut, "top"),
      ),
    );
  const border = section.pageBorderProps;
  if (border) {
    const margins = [
      section.marginTop,
      section.marginRight,
      section.marginBottom,
      section.marginLeft,
    ];
    // Margins are in twentieths of a point: 1440 with a space of 4pt gives 1440 - 80 = 1360 before
    // px(). Their order is that of the CSS inset.
    const inset =
      border.offsetFrom === "page"
        ? `${border.spacePt}pt`
        : margins.map(margin => px(margin - border.spacePt * 20)).join(" ");
    // Without a display value the border is on each sheet. "firstPage" keeps it to the sheet at
    // top 0, and another value to the sheets below.
    const isShown = !border.display || (border.display === "firstPage") === (top === 0);
    if (isShown)
      sheet.append(
        make("div", "margin", {
          inset,
          border: `${Math.min(border.widthPt, 6)}pt solid ${colourCss(border.color) ?? "#000"}`,
        }),
      );
  }
  if (page.tableHead) sheet.append(page.tableHead);
  // Appending the original would move it out of a sheet that already shows it.
  const copy = ({ element }: Margin) => element.cloneNode(true);
  for (const part of [page.header, page.footer])
    if (part) sheet.append(numbered(copy(part), page.label, count));
  if (page.notes.length > 0)
    sheet.append(
      make(
        "div",
        "margin notes",
        { ...across(section), top: `${page.textBottom - top}px` },
        ...page.notes.map(copy),
      ),
    );
  return sheet;
}

function lineOf(
  { left, width, line }: NonNullable<Page["cut"]>,
  side: "top" | "bottom",
): HTMLElement {
  return make("div", "margin", {
    [side]: 0,
    left: `calc(50% + ${left}px)`,
    width: `${width}px`,
    "border-top": line || "none",
  });
}
