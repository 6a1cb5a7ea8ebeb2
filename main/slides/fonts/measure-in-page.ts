import type { Page } from "../../../platform/index.ts";
import type { PageMeasureItem } from "../../deck/render/index.ts";

/** The widths of texts at 100 pixels as a page draws them, by their keys. */
export function measureInPage(page: Page, items: PageMeasureItem[]) {
  return page.run<Record<string, unknown>>(`(items => {
    const pen = document.createElement("canvas").getContext("2d");
    return Object.fromEntries(items.map(({ key, family, text, bold, italic }) => {
      pen.font = (italic ? "italic " : "") + (bold ? "bold " : "") + "100px " + JSON.stringify(family);
      return [key, pen.measureText(text).width];
    }));
  })(${JSON.stringify(items)})`);
}
