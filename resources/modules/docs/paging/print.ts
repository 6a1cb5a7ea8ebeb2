/** Printing takes the page as it stands, so for that while it holds a copy of each sheet with its share of the text. */
import { type Box, copyWithRows, make, ruler } from "../showing/dom.ts";
import type { Layout } from "./layout.ts";
import type { Page } from "./pages.ts";

/** Pages that follow each other on paper of one size. */
export function runsOfPaper(pages: readonly Page[]): Page[][] {
  const runs: Page[][] = [];
  for (const page of pages) {
    // Only neighbours are compared, so a size that comes back after another one starts a new run.
    const [first] = runs.at(-1) ?? [];
    if (first?.width === page.width && first.height === page.height) runs.at(-1)?.push(page);
    else runs.push([page]);
  }
  return runs;
}

/**
 * The pages must be the very objects in `layout.pages`, because each sheet is found by its page's
 * index there. The outcome of `print`, even a failure, reaches the caller after the copies are
 * gone.
 */
export async function whilePrintable<T>(
  layout: Layout,
  pages: readonly Page[],
  print: () => Promise<T>,
): Promise<T> {
  // Blocks at rest are not displayed, so all must be shown before anything is measured or copied.
  layout.resting.showAll();
  const measure = ruler(layout.paper);
  const sections = [...layout.text.querySelectorAll("section")].map(section => ({
    section,
    blocks: [...section.children].map(block => ({ block, box: measure(block) })),
  }));
  const copies = pages.map(page => {
    // A block across a page break counts for both pages and is copied to each; one that merely
    // touches the edge does not.
    const isOnPage = ({ top, bottom }: Box) => bottom > page.top && top < page.top + page.height;
    const sheet = layout.sheets.children[layout.pages.indexOf(page)]?.cloneNode(
      true,
    ) as HTMLElement;
    Object.assign(sheet.style, { top: 0, left: 0 });
    const text = make("div", "text");
    for (const { section, blocks } of sections) {
      const shares = blocks
        .filter(({ box }) => isOnPage(box))
        .map(({ block, box }) => shareOf(block, box, isOnPage, measure));
      const [first] = shares;
      if (!first) continue;
      const copy = section.cloneNode() as HTMLElement;
      // This may be negative: a block at 900 on a page that begins at 1016 gets -116px, so that
      // its later part falls where it belongs.
      Object.assign(copy.style, { position: "absolute", top: `${first.top - page.top}px` });
      first.copy.style.marginTop = "0";
      copy.append(...shares.map(share => share.copy));
      text.append(copy);
    }
    // What is appended overrides the width and height of the whole paper. Rounding down, as from
    // 1122.5 to 1122, keeps a copy from being taller than its page.
    const style = `${layout.paper.style.cssText};width:${page.width}px;height:${Math.floor(page.height)}px;page:${nameOf(page)};scale:none`;
    return make("div", "paper", style, sheet, text);
  });
  const sizes = runsOfPaper(pages).map(
    ([page]) =>
      page && `@page ${nameOf(page)} { size: ${page.width}px ${page.height}px; margin: 0 }`,
  );
  const printed = make("div", "printed", "", make("style", "", "", sizes.join("")), ...copies);
  document.body.append(printed);
  try {
    return await print();
  } finally {
    // Runs after a failed print too; `follow` then lets far blocks rest again.
    printed.remove();
    layout.follow();
  }
}

const nameOf = ({ section }: Page) => `paper-${section.pageWidth}-${section.pageHeight}`;

/** A long table brings only its rows on this page, and those that merged cells tie them to. */
function shareOf(
  block: Element,
  box: Box,
  isOnPage: (box: Box) => boolean,
  measure: (element: Element) => Box,
) {
  const all = block instanceof HTMLTableElement ? [...block.rows] : [];
  const isShown = all.map(row => isOnPage(measure(row)));
  const isUntied = (row: Element) => !row.matches(".gap") && !row.querySelector("td[hidden]");
  // Goes back from the first row shown to one that is not tied to the row above. If rows 2 and 3
  // are shown, and 2 and 4 have hidden cells, rows 1 to 4 are taken.
  const start = all.slice(0, isShown.indexOf(true) + 1).findLastIndex(isUntied);
  const next = all.findIndex((row, index) => index > isShown.lastIndexOf(true) && isUntied(row));
  const rows = all.slice(Math.max(0, start), next < 0 ? undefined : next);
  const [first] = rows;
  if (!first || rows.length === all.length)
    return { copy: block.cloneNode(true) as HTMLElement, top: box.top };
  return { copy: copyWithRows(block, rows), top: measure(first).top };
}
