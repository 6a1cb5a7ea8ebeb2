/** Slides, as pictures, laid out on paper. */
import type { SlidesPrintRequest } from "../../../bridge/records/slides.ts";
import { lookup } from "../../common/values.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";

/** Inches. */
const a4 = { width: 8.27, height: 11.69 };
/**
 * Inches. The width follows from the slides' ratio: 1280 by 720 pixels give 13.333 by 7.5.
 */
const slideHeight = 7.5;
/**
 * Layouts that are not listed here, such as `full` and `notes`, get one slide a page.
 */
const slidesPerPage = { handout2: 2, handout3: 3, handout6: 6 };

/** Every picture is fitted into a box that knows its own size: `cqh` is a hundredth of that box's height. */
const style = `
* { box-sizing: border-box; margin: 0 }
body { font-family: system-ui, sans-serif; print-color-adjust: exact }
.page { width: var(--width); height: var(--height); overflow: hidden }
.page + .page { break-before: page }
img { display: block; aspect-ratio: var(--ratio); border: 1px solid #bbb }
.full img { width: 100%; height: 100% }
.full:not(.framed) img { border: 0 }
.notes .page { padding: 0.5in }
.notes img { width: 100% }
.notes.landscape img { width: min(100%, var(--height) * 0.55 * var(--ratio)); margin: 0 auto }
.notes p { margin-top: 0.3in; font-size: 11pt; line-height: 1.5; white-space: pre-wrap; overflow-wrap: anywhere }
.handout .page { padding: 0.4in; display: grid; gap: 0.24in; grid: repeat(var(--rows), 1fr) / repeat(var(--columns), 1fr) }
.cell { container-type: size; display: flex; align-items: center; justify-content: center; gap: 0.2in }
.cell img { flex: none; width: min(var(--share), 100cqh * var(--ratio)) }
.lines { flex: 1; align-self: stretch; overflow: hidden }
.lines hr { height: 0.28in; border: 0; border-bottom: 1px solid #ccc }
`;

/** The paper that a request is printed on, in inches. */
export function paperOf({ widthPx, heightPx, layout = "full", orientation }: SlidesPrintRequest) {
  const width = Number(((widthPx / heightPx) * slideHeight).toFixed(3));
  // Also stops a height of 0, which gives an infinite width or NaN, before it gets into the style
  // sheet.
  if (!(width > 0 && Number.isFinite(width))) throw new Error("the slides have no size");
  // A full page takes the slides' own shape, whatever the orientation; the other layouts go on A4.
  if (layout === "full") return { width, height: slideHeight };
  return orientation === "landscape" ? { width: a4.height, height: a4.width } : a4;
}

export function buildPrintHtml(request: SlidesPrintRequest): string {
  const { layout = "full", orientation, frame } = request;
  const { width, height } = paperOf(request);
  const isLandscape = orientation === "landscape";
  const count = lookup(slidesPerPage, layout) ?? 1;
  // Six slides stand 3 by 2 on landscape paper and 2 by 3 on portrait; two stand side by side only
  // on landscape. Three keep to one column, which leaves room for lines beside them.
  const columns = count === 6 ? (isLandscape ? 3 : 2) : count === 2 && isLandscape ? 2 : 1;
  // `count / columns` is whole in each of these cases. With three slides a picture gets at most
  // 55% of its cell's width, and the ruled lines take the rest.
  const measures =
    `--width: ${width}in; --height: ${height}in; --ratio: ${request.widthPx / request.heightPx};` +
    `--columns: ${columns}; --rows: ${count / columns}; --share: ${count === 3 ? 55 : 100}%`;
  const kind = layout === "full" || layout === "notes" ? layout : "handout";
  // `framed` matters to the full layout alone: the style sheet takes the border away there without
  // it, and keeps it in the others.
  const classes = [kind, isLandscape && "landscape", frame === true && "framed"].filter(Boolean);
  const slides = request.pngsBase64.map((png, index) => {
    const picture = pictureOf(png);
    // Notes belong to slides by index, and a slide without one gets an empty paragraph. They are
    // the user's text, so they are escaped.
    if (kind === "notes") return `${picture}<p>${escapeXmlText(request.notes?.[index] ?? "")}</p>`;
    // More lines than fit: 13 of 0.28 inches need 3.64, while a cell on portrait paper is about
    // 3.47 high. The style sheet cuts off the overflow.
    const lines = count === 3 ? `<div class="lines">${"<hr>".repeat(13)}</div>` : "";
    return kind === "full" ? picture : `<div class="cell">${picture}${lines}</div>`;
  });
  // The last page may be partly filled: seven slides at six a page make two pages, the second with
  // one slide. No slides make no page.
  const pages = Array.from(
    { length: Math.ceil(slides.length / count) },
    (_, page) =>
      `<div class="page">${slides.slice(page * count, (page + 1) * count).join("")}</div>`,
  );
  return (
    `<!doctype html><meta charset="utf-8"><title>Slides</title>` +
    `<style>@page { size: ${width}in ${height}in; margin: 0 }${style}</style>` +
    `<body class="${classes.join(" ")}" style="${measures}">${pages.join("")}</body>`
  );
}

/**
 * The text goes into the attribute unescaped, so anything that could end it, such as a quote or an
 * angle bracket, has to be refused first.
 */
function pictureOf(base64: string): string {
  if (/[^\w+/=]/.test(base64)) throw new Error("a slide's picture is damaged");
  return `<img alt="" src="data:image/png;base64,${base64}">`;
}
