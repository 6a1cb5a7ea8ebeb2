/** Taking a picture of a drawing, as it stands on its sheet. */
import { base64Of, bytesOf } from "../../../../main/common/base64.ts";
import { loaded, type Picture, pictureOfFile, redrawn } from "../../common/office-picture.ts";
import type { Box } from "../grid/geometry.ts";
import { liveSeries } from "../workbook/charts.ts";
import type { Book, Sheet, Visual } from "../workbook/model.ts";
import { accentsOf } from "../workbook/styles.ts";
import { pictureRead } from "./pictures.ts";

/** Pixels for each one that is shown. */
const DENSITY = 2;

/**
 * An image gives the bytes it already has, whatever size is asked for. A chart or shape is drawn
 * as SVG in the given size and then turned into a PNG at `DENSITY`.
 */
export async function pictureOfVisual(
  book: Book,
  sheet: Sheet,
  visual: Visual,
  { width, height }: Pick<Box, "width" | "height">,
): Promise<Picture> {
  if (visual.kind === "image") {
    const address = visual.mediaDataUrl ?? (await pictureRead(book, visual.id));
    // Without an address, or with one of another form, type and content are both empty.
    const [, type = "", base64 = ""] = /^data:([^;]*);base64,(.*)$/s.exec(address ?? "") ?? [];
    return pictureOfFile(bytesOf(base64), type);
  }
  const { drawVisual } = await import("./scene.ts");
  const chart = visual.chart && {
    ...visual.chart,
    series: liveSeries(book, sheet, visual.chart),
  };
  // Waits for the picture, unlike the drawing on the page: what is taken here is not drawn again
  // when the picture arrives.
  const picture = visual.fillMediaPath && (await pictureRead(book, visual.id));
  const accents = accentsOf(book);
  const content = drawVisual({ visual: { ...visual, chart }, width, height, accents, picture });
  const size = `width="${width}" height="${height}"`;
  // The content has to be drawn first, as it tells which fonts are needed.
  const rules = `<style>${await ownFonts(content)}</style>`;
  // An SVG loaded as an image is read as XML, which needs the namespace that inline markup can do
  // without.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${rules}${content}</svg>`;
  const image = await loaded(
    `data:image/svg+xml;base64,${base64Of(new TextEncoder().encode(svg))}`,
  );
  return redrawn(image, "png", DENSITY);
}

/** The page's own fonts that a drawing names: a picture sees none of them. */
async function ownFonts(markup: string): Promise<string> {
  // The address of the style sheet is kept with each rule, because a relative font path counts
  // from there.
  const rules = [...document.styleSheets].flatMap(({ cssRules, href }) =>
    [...cssRules].flatMap(rule => (rule instanceof CSSFontFaceRule ? { rule, href } : [])),
  );
  // Quotes are dropped from the rule's name so that it matches however the markup quotes it. A
  // name that is part of a longer one matches too and merely embeds one font more.
  const used = rules.filter(({ rule }) =>
    markup.includes(rule.style.getPropertyValue("font-family").replace(/["']/g, "")),
  );
  const written = used.map(async ({ rule, href }) => {
    const [source = "", path = ""] = /url\("?([^")]+)"?\)/.exec(rule.cssText) ?? [];
    const font = await fetch(new URL(path, href ?? document.baseURI));
    const data = base64Of(new Uint8Array(await font.arrayBuffer()));
    return rule.cssText.replace(source, `url(data:font/ttf;base64,${data})`);
  });
  // A font that cannot be fetched is left out, and the picture is still made with the others.
  const read = await Promise.allSettled(written);
  return read.map(one => (one.status === "fulfilled" ? one.value : "")).join("");
}
