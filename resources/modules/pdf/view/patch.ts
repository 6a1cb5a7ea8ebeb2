/** The part of a page in which the file's own content has changed, as the host draws it. */
import { useCallback, useRef } from "react";
import type { PagePreview, PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf, grown } from "../../../../main/pdf/geometry.ts";
import { state } from "../editor.ts";
import { boxOf, type Item, rewritesPage } from "../edits/items.ts";
import { imageEditOf } from "../edits/request.ts";
import { textEditOf } from "../edits/text.ts";
import { rectOf } from "../reader/lines.ts";
import { boxInPixels, type ReaderPage } from "../reader/page.ts";
import { tavri } from "../tavri.ts";
import { pngAddress } from "./figure.tsx";
import { useLatest } from "./in-sight.ts";

/** Tone marks reach above a line's box, and the file's font may run wider than the browser's. */
const textRoom = 1.3;
const widest = 4000;

/**
 * The page with its own things as they were changed, and without what is deleted or in the user's hand: the items in
 * `live`. `shows` are the items that it has drawn. Undefined until it is there.
 */
export function usePatch(
  page: ReaderPage,
  scale: number,
  changed: readonly Item[],
  live: readonly Item[],
) {
  const shows = useSame(changed.filter(item => !live.includes(item) && isPagesOwn(item)));
  const held = useSame(
    live.flatMap(item => (item.is === "picture" && item.oldRect ? [item.oldRect] : [])),
  );
  const load = useCallback(async () => {
    const pictures = shows.filter(item => item.is === "picture");
    const lines = shows.flatMap(item =>
      item.is === "text" && item.old ? { ...item, old: item.old } : [],
    );
    const deletedMarks = shows.flatMap(item => (item.is === "saved" ? item : []));
    const places = [
      ...held,
      ...deletedMarks.map(({ rect }) => rect),
      ...pictures.flatMap(({ rect, oldRect = rect }) => [rect, oldRect]),
      ...lines.flatMap(item => [
        rectOf({ ...item.old, size: textRoom * item.old.size }),
        boxOf({ ...item, size: textRoom * item.size }),
      ]),
    ];
    if (!places.length) return undefined;
    const changes = {
      excludeRects: [...held],
      excludeAnnots: deletedMarks.map(({ contents, ...mark }) => mark),
      textEdits: lines.map(item => textEditOf(item, item.old)),
      imageEdits: await Promise.all(pictures.map(imageEditOf)),
    };
    const patch = await drawPatch(page, scale, boundsOf(places.flat()), changes).catch(
      () => undefined,
    );
    return patch && { ...patch, shows };
  }, [page, scale, shows, held]);
  const latest = useLatest(load);
  // A picture may stay a moment where it was. Of a line, both texts would show.
  const isTrue = latest?.shows.every(item => item.is !== "text" || changed.includes(item));
  return isTrue ? latest : undefined;
}

const isPagesOwn = (item: Item) =>
  item.is === "saved" ? item.isDeleted && item.isDrawn : rewritesPage(item);

/** The list that was given before, as long as the new one holds the same things. */
function useSame<T>(list: readonly T[]): readonly T[] {
  const known = useRef(list);
  const isSame =
    list.length === known.current.length && list.every((one, i) => one === known.current[i]);
  if (!isSame) known.current = list;
  return known.current;
}

/** An area of a page with these changes; undefined when the host cannot draw it. */
export async function drawPatch(
  page: ReaderPage,
  scale: number,
  area: PdfRect,
  changes: Omit<PagePreview, "pageIndex" | "clip" | "pxWidth" | "rotate">,
) {
  const stored = page.view();
  const density = scale * devicePixelRatio;
  // On whole pixels of the screen, or its text would blur.
  const [x = 0, y = 0, right = 0, bottom = 0] = boxInPixels(stored, grown(area, 2)).map(
    edge => Math.round(edge * density) / density,
  );
  const clip = { x, y, width: right - x, height: bottom - y };
  const image = pngAddress(
    await tavri.images.preview({
      ...changes,
      path: state.path ?? "",
      pageIndex: page.index,
      clip,
      pxWidth: Math.min(clip.width * density, widest),
      rotate: 0,
    }),
  );
  const rect = boundsOf([...stored.toPoints([x, y]), ...stored.toPoints([right, bottom])]);
  return image ? { rect, turn: stored.rotation, image } : undefined;
}
