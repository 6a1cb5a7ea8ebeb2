/*
 * Turns the edits kept in the viewer into the single record that the host saves. Items are sorted
 * by what they are, those on deleted pages are left out, and each group is brought into the host's
 * form. Pictures need waiting for, as they may be turned or scaled down on the way. The page order
 * and the fills are added only when the edits concern them, so the host gets no such fields
 * otherwise.
 */
import type {
  PdfDrawing,
  PdfEdits,
  PdfImageEdit,
  PdfStamp,
  StaticFormFill,
} from "../../../../bridge/records/pdf.ts";
import type { Edits } from "../editor.ts";
import type { Reader } from "../reader/index.ts";
import type { Item, Picture } from "./items.ts";
import { fittedPng, turnedPng } from "./pictures.ts";
import { textEditOf, textInsertOf } from "./text.ts";

/**
 * The edits as the host takes them. It passes over the fields that are the page's own. `storedFills` is asked only
 * when an edit touches what was written on a form without fields.
 */
export async function requestOf(
  edits: Edits,
  reader: Pick<Reader, "count" | "page">,
  storedFills: () => Promise<readonly StaticFormFill[]>,
): Promise<PdfEdits> {
  const { order, turns, values, metadata } = edits;
  // `order` holds the file's page indexes, so a page that is missing from it has been deleted.
  const kept = new Set(order);
  const all = <Is extends Item["is"]>(is: Is) =>
    edits.items.filter(
      (item): item is Extract<Item, { is: Is }> => item.is === is && kept.has(item.pageIndex),
    );
  const picturesAs = (as: Picture["as"]) => all("picture").filter(picture => picture.as === as);

  // New texts and new pictures go to the host in separate lists; their index among all items keeps
  // the one order that they share.
  const placeOf = (item: Item) => edits.items.indexOf(item);

  // The host sets a signature upright on the page as it will be turned, and a stamp on the page as it is stored.
  const signatures = picturesAs("signature").map(
    async ({ image = "", turn, ...picture }): Promise<PdfDrawing> => {
      // The view's rotation includes the turn made here. A signature with turn 0 on a view rotated
      // by 90 gets its image turned by -90.
      const { rotation } = (await reader.page(picture.pageIndex)).view(1, turns[picture.pageIndex]);
      return { ...picture, kind: "image", image: await turnedPng(image, turn - rotation) };
    },
  );
  const stamps = picturesAs("stamp").map(
    async ({ image = "", turn, ...stamp }): Promise<PdfStamp> => ({
      ...stamp,
      image: await turnedPng(image, turn),
    }),
  );
  const deletedPages = [...new Array(reader.count).keys()].filter(index => !kept.has(index));
  // With three pages, [2, 0] is rearranged and leaves out page 1. Deleting the last page gives [0,
  // 1], where every index equals its place, so the deleted pages are checked too.
  const isRearranged = order.some((index, place) => index !== place) || deletedPages.length > 0;
  const touchesFills = isRearranged || picturesAs("content").some(picture => picture.fill);

  return {
    annotDeletes: all("saved").flatMap(({ contents, ...mark }) => (mark.isDeleted ? mark : [])),
    noteEdits: all("saved").filter(mark => !mark.isDeleted),
    textEdits: all("text").flatMap(text => (text.old ? textEditOf(text, text.old) : [])),
    textInserts: all("text").flatMap(text =>
      text.old ? [] : { ...textInsertOf(text), place: placeOf(text) },
    ),
    imageEdits: await Promise.all(
      picturesAs("content").map(picture => imageEditOf(picture, placeOf(picture))),
    ),
    markups: all("markup"),
    drawings: [...all("shape"), ...all("note"), ...(await Promise.all(signatures))],
    stamps: await Promise.all(stamps),
    formValues: Object.values(values),
    rotations: Object.entries(turns).map(([index, delta]) => ({ pageIndex: Number(index), delta })),
    metadata,
    ...(isRearranged && { deletedPages, pageOrder: [...order] }),
    ...(touchesFills && {
      staticFormFills: fillsAfter(picturesAs("content"), await storedFills()),
    }),
  };
}

export async function imageEditOf(picture: Picture, place?: number): Promise<PdfImageEdit> {
  const { pageIndex, rect, oldRect, turn, layer } = picture;
  // This comes before the fitting, as a deletion needs no image.
  if (oldRect && picture.isDeleted) return { kind: "deleteImage", pageIndex, oldRect };
  const image = picture.image && (await fittedPng(picture.image, rect));
  if (!oldRect) {
    const added = { pageIndex, rect, image: image ?? "", rotate: turn, layer, place };
    return { kind: "insertImage", ...added };
  }
  // `turn` is in degrees counter-clockwise and the host counts clockwise quarters: 90 becomes -1.
  const fitted = { pageIndex, oldRect, rect, quarterTurns: -turn / 90, layer };
  // Without an image of its own, the picture keeps the one in the file and is only moved, sized or
  // turned.
  return image ? { kind: "replaceImage", ...fitted, image } : { kind: "transformImage", ...fitted };
}

function fillsAfter(pictures: readonly Picture[], stored: readonly StaticFormFill[]) {
  // Every fill that a picture carries is taken out by its id, and only those not deleted come back
  // with their present box. A deleted one is therefore in neither list.
  const untouched = stored.filter(({ id }) => !pictures.some(({ fill }) => fill?.id === id));
  const changed = pictures.flatMap(({ fill, pageIndex, rect, isDeleted }) =>
    fill && !isDeleted ? { ...fill, pageIndex, rect } : [],
  );
  return [...untouched, ...changed];
}
