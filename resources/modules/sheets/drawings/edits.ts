/** Adding, moving and removing drawings. */
import { EMU_PER_PX } from "../../../../main/common/units.ts";
import type { ImageAddition } from "../../../../main/workbook/records/index.ts";
import { liesOnItsSide } from "../../../../main/workbook/visuals/turns.ts";
import { anchorOf, type Box, boxOf, boxOfAnchor, geometryOf } from "../grid/geometry.ts";
import type { Session } from "../session.ts";
import {
  type Book,
  type CellPosition,
  layoutOf,
  type Sheet,
  type Visual,
  withLayout,
} from "../workbook/model.ts";
import { rangeBetween } from "../workbook/ranges.ts";
import { refusal } from "../workbook/texts.ts";

/**
 * The longer side, in pixels, that a newly added picture has at most.
 */
const LARGEST_PICTURE = 480;

export interface NewVisual extends Omit<Visual, "id" | "sheetId" | "anchor"> {
  /** Of one that the sheet has had, and that comes back. */
  readonly id?: string;
  /**
   * In pixels; from this and the corner `addVisual` works out the anchor, which is why a new
   * drawing brings none.
   */
  readonly size: Pick<Box, "width" | "height">;
}

/** Puts a drawing with its corner in a place, and selects it unless the user has gone on meanwhile. */
export async function addVisual(
  session: Session,
  drawing: NewVisual | Promise<NewVisual> | ((book: Book, sheet: Sheet) => Promise<NewVisual>),
  corner: CellPosition | Pick<Box, "left" | "top"> = session.selection.active,
  sheetId = session.sheet.id,
): Promise<void> {
  // Set inside the change and read after it, when the drawing is to be selected.
  let id = "";
  // Taken before anything is awaited, so that whatever the user does while a picture is read
  // counts as having gone on.
  const isStillHere = session.noteHere();
  await session.changeSheet(async (sheet, _, book) => {
    // A function is called with the book and sheet of the change itself, which lets a paste find
    // its cut drawing among the visuals.
    const { size, ...visual } = await (typeof drawing === "function"
      ? drawing(book, sheet)
      : drawing);
    // An id that is brought along is kept: the drawing then replaces its removed self in the list
    // below instead of being appended a second time.
    id = visual.id ?? crypto.randomUUID();
    const geometry = geometryOf(book, sheet);
    // Only a cell position has a row. A cell gives its whole box, of which `size` then overrides
    // the width and height.
    const place = "row" in corner ? boxOf(geometry, rangeBetween(corner)) : corner;
    const { visuals } = layoutOf(sheet);
    const before = visuals.find(one => one.id === id);
    const anchor = {
      ...anchorOf(geometry, { ...place, ...size }),
      explicitTo: before?.anchor.explicitTo,
    };
    const placed = { ...visual, id, sheetId: sheet.id, anchor };
    return withLayout(sheet, {
      visuals: before ? visuals.with(visuals.indexOf(before), placed) : [...visuals, placed],
    });
  }, sheetId);
  // The drawing has been added in either case; it is just not selected or scrolled to when the
  // user is elsewhere.
  if (session.sheet.id !== sheetId || !isStillHere()) return;
  session.selectVisual(id);
  const { anchor } = selectedVisual(session) ?? {};
  if (!anchor) return;
  const from = { row: anchor.fromRow, column: anchor.fromColumn };
  session.reveal(rangeBetween(from, { row: anchor.toRow, column: anchor.toColumn }));
}

/** Where the selection is now, whatever the user does while the picture is read. */
export function addPicture(session: Session, picture: Promise<ImageAddition>): Promise<void> {
  // The defaults of `addVisual` are evaluated in this call, so the active cell and the sheet are
  // fixed before the picture is there.
  return addVisual(session, picture.then(drawingOf));
}

async function drawingOf({ mediaType, base64 }: ImageAddition): Promise<NewVisual> {
  const mediaDataUrl = `data:${mediaType};base64,${base64}`;
  const picture = Object.assign(new Image(), { src: mediaDataUrl });
  // Before this the image has no width or height to scale by. Data that cannot be decoded rejects
  // here, and nothing is added.
  await picture.decode();
  // Only ever shrinks: 1920 by 1080 gets the scale 0.25 and becomes 480 by 270, while 200 by 100
  // keeps its size.
  const scale = Math.min(1, LARGEST_PICTURE / Math.max(picture.width, picture.height));
  const size = { width: picture.width * scale, height: picture.height * scale };
  return { kind: "image", mediaDataUrl, added: { image: { mediaType, base64 } }, size };
}

export function selectedVisual({ sheet, visualId }: Session): Visual | undefined {
  return layoutOf(sheet).visuals.find(visual => visual.id === visualId && !visual.removed);
}

export function changeVisual(
  session: Session,
  change: (visual: Visual, sheet: Sheet) => Visual,
): Promise<void> {
  // Read now and not inside the change, so a later selection cannot turn the change to another
  // drawing. `removeVisual` relies on this.
  const { visualId } = session;
  return session.changeSheet(sheet => {
    const visuals = layoutOf(sheet).visuals.map(visual =>
      visual.id === visualId ? change(visual, sheet) : visual,
    );
    return withLayout(sheet, { visuals });
  });
}

/** A file has one place for all the shapes of a group, so none of them can leave it alone. */
function requireOwnPlace(visual: Visual, sheet: Sheet): void {
  // The drawing counts itself, so more than one sharer means that it is in a group. One that was
  // added here is exempt from the test.
  const sharers = layoutOf(sheet).visuals.filter(
    other => other.drawingPath === visual.drawingPath && other.drawingIndex === visual.drawingIndex,
  );
  if (!visual.added && (visual.drawingIndex === undefined || sharers.length > 1))
    throw refusal("inGroup");
}

export function moveVisual(session: Session, box: Box): Promise<void> {
  return changeVisual(session, (visual, sheet) => {
    requireOwnPlace(visual, sheet);
    const geometry = geometryOf(session.book, sheet);
    // Measured from the old anchor, which the next step replaces. When no frame comes back, the
    // spread below adds nothing and the old frame stays.
    const frame = frameIn(box, boxOfAnchor(geometry, visual.anchor), visual);
    const anchor = { ...anchorOf(geometry, box), explicitTo: visual.anchor.explicitTo };
    return { ...visual, ...frame, anchor, moved: true };
  });
}

/** An anchor does not tell the size of a turned shape, nor of any drawing if it names no end: their frames do. */
function frameIn(box: Box, before: Box, visual: Visual) {
  const isResized = box.width !== before.width || box.height !== before.height;
  // A mere move keeps the frame, and so does an anchor that names its end for a drawing without a
  // frame.
  if (!isResized || (visual.anchor.explicitTo && !visual.frameWidth)) return undefined;
  // The box is what is seen on the sheet: for a shape on its side, the frame's width runs along
  // the box's height.
  const [along, across] = liesOnItsSide(visual.rotation ?? 0)
    ? (["height", "width"] as const)
    : (["width", "height"] as const);
  // Scales a known frame side with the box: 200,000 over 100 pixels becomes 300,000 when the box
  // grows to 150. Without a frame side, or with a box side that was 0, the pixels are converted
  // directly.
  const grown = (side: "width" | "height", size?: number) =>
    Math.ceil(box[side] * (size && before[side] ? size / before[side] : EMU_PER_PX));
  const frameWidth = grown(along, visual.frameWidth);
  return { frameWidth, frameHeight: grown(across, visual.frameHeight), resized: true } as const;
}

/**
 * Marks the drawing as removed but leaves it in the layout, where a paste of the cut drawing finds
 * it again. The change has to be started before the selection is cleared, because it takes the id
 * from there.
 */
export async function removeVisual(session: Session): Promise<void> {
  const removing = changeVisual(session, (visual, sheet) => {
    requireOwnPlace(visual, sheet);
    return { ...visual, removed: true };
  });
  // At once: the next key no longer means it.
  session.selectVisual(undefined);
  await removing;
}
