/** Copying, cutting and pasting a drawing: as itself in its workbook, as a picture in any other document. */
import { base64Of } from "../../../../main/common/base64.ts";
import { notices, textsOf } from "../../common/index.ts";
import { loaded, type Picture, redrawn } from "../../common/office-picture.ts";
import { type Box, boxOfAnchor, geometryOf } from "../grid/geometry.ts";
import type { Session } from "../session.ts";
import { copiedChart } from "../workbook/charts.ts";
import { type Book, layoutOf, type Visual } from "../workbook/model.ts";
import { addVisual, type NewVisual, removeVisual, selectedVisual } from "./edits.ts";
import { pictureOfVisual } from "./taking.ts";

const texts = textsOf({
  noTrendlines: [
    "Biểu đồ vừa dán không có đường xu hướng của biểu đồ gốc.",
    "The pasted chart does not have the trend lines of the original.",
  ],
});

/** How far beside a drawing its copy is pasted. */
const STEP = 16;

interface Copied {
  /** By this the copied HTML is known again. */
  readonly id: string;
  readonly visual: Visual;
  /** In which the drawing has its id. */
  readonly file: Book["file"];
  readonly size: Pick<Box, "width" | "height">;
  readonly picture: Promise<Picture>;
}

let copied: Copied | undefined;

/** To be called when something else has been copied. */
export function forgetDrawing(): void {
  copied = undefined;
}

/** Copies the selected drawing; one that is cut leaves the sheet. */
export async function copyDrawing(
  clipboard: DataTransfer,
  session: Session,
  isCut: boolean,
): Promise<void> {
  const { book, sheet } = session;
  const visual = selectedVisual(session);
  if (!visual) return;
  const { width, height } = boxOfAnchor(geometryOf(book, sheet), visual.anchor);
  const size = { width: Math.max(1, width), height: Math.max(1, height) };
  const picture = pictureOfVisual(book, sheet, visual, size);
  const mine = { id: crypto.randomUUID(), visual, file: book.file, size, picture };
  copied = mine;
  clipboard.setData("text/html", `<img data-copy="${mine.id}">`);
  await Promise.all([showToOthers(mine), isCut && removeVisual(session)]);
}

/** Other documents and programs take a drawing only as a picture. */
async function showToOthers({ id, size, picture }: Copied): Promise<void> {
  // What the event of the copy holds takes the place of all that is written before it ends.
  await new Promise(resolve => setTimeout(resolve));
  const taken = await picture;
  const address = addressOf(taken);
  const png = taken.format === "png" ? taken : await redrawn(await loaded(address), "png");
  if (copied?.id !== id) return;
  const sides = `width="${Math.round(size.width)}" height="${Math.round(size.height)}"`;
  await navigator.clipboard.write([
    new ClipboardItem({
      "image/png": new Blob([png.bytes], { type: "image/png" }),
      "text/html": `<img src="${address}" ${sides} data-copy="${id}">`,
    }),
  ]);
}

const addressOf = ({ format, bytes }: Picture) => `data:image/${format};base64,${base64Of(bytes)}`;

/** Whether copied HTML is the drawing that was copied here. */
export const isDrawing = (html: string): boolean => !!copied && html.includes(copied.id);

/** Puts the copied drawing at the active cell, or a little beside the one that is selected. */
export async function pasteDrawing(session: Session): Promise<void> {
  if (!copied) return;
  const { visual, file, size, picture } = copied;
  const beside = selectedVisual(session);
  const box = beside && boxOfAnchor(geometryOf(session.book, session.sheet), beside.anchor);
  const corner = box && { left: box.left + STEP, top: box.top + STEP };
  await addVisual(
    session,
    async (book, sheet) => {
      const { visuals } = layoutOf(sheet);
      const cut =
        book.file === file && visuals.find(({ id, removed }) => id === visual.id && removed);
      // Moved within its sheet, it stays all that it is in the file.
      if (cut) return { ...cut, removed: undefined, moved: true, size };
      return { ...(await anew(visual, picture)), size };
    },
    corner,
  );
}

/** A drawing as a save can add it: as a picture where it would not be the same otherwise. */
async function anew(
  { chart, kind, shapeType, fillColor, text, added }: Visual,
  picture: Promise<Picture>,
): Promise<Omit<NewVisual, "size">> {
  const copy = chart && copiedChart(chart);
  if (copy) {
    if (chart.series.some(({ trendline }) => trendline)) notices.note(texts.noTrendlines);
    return { kind, ...copy };
  }
  if (added?.shape) return { kind, shapeType, fillColor, text, added };
  const taken = await picture;
  const image = { mediaType: `image/${taken.format}`, base64: base64Of(taken.bytes) } as const;
  return { kind: "image", mediaDataUrl: addressOf(taken), added: { image } };
}
