/** The part of a page in which the file's own content has changed, as the host draws it. */
import { useCallback } from "react";
import type { PagePreview, PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf, grown } from "../../../../main/pdf/geometry.ts";
import { state } from "../editor.ts";
import { boxOf, type Item } from "../edits/items.ts";
import { textEditOf } from "../edits/text.ts";
import { rectOf } from "../reader/lines.ts";
import { boxInPixels, type ReaderPage } from "../reader/page.ts";
import { tavri } from "../tavri.ts";
import { pngAddress } from "./figure.tsx";
import { useLoaded } from "./in-sight.ts";

type Changes = Required<Pick<PagePreview, "excludeRects" | "excludeAnnots" | "textEdits">>;

/** Tone marks reach above a line's box, and the file's font may run wider than the browser's. */
const textRoom = 1.3;
const widest = 4000;

/** Without the pictures and marks that were moved or deleted, and with the corrected lines. Undefined until it is there. */
export function usePatch(page: ReaderPage, scale: number, changed: readonly Item[]) {
  // As text, so that an equal request is not made again.
  const request = JSON.stringify(changesOf(changed));
  const load = useCallback(async () => {
    const { places, ...changes }: ReturnType<typeof changesOf> = JSON.parse(request);
    return places.length ? drawPatch(page, scale, boundsOf(places.flat()), changes) : undefined;
  }, [page, scale, request]);
  return useLoaded(load);
}

function changesOf(items: readonly Item[]): Changes & { places: PdfRect[] } {
  const excludeRects = items.flatMap(item =>
    item.is === "picture" && item.oldRect ? [item.oldRect] : [],
  );
  const excludeAnnots = items
    .flatMap(item => (item.is === "saved" && item.isDeleted && item.isDrawn ? item : []))
    .map(({ contents, ...mark }) => mark);
  const lines = items.flatMap(item =>
    item.is === "text" && item.old ? { item, old: item.old } : [],
  );
  const textPlaces = lines.flatMap(({ item, old }) => [
    rectOf({ ...old, size: textRoom * old.size }),
    boxOf({ ...item, size: textRoom * item.size }),
  ]);
  return {
    excludeRects,
    excludeAnnots,
    textEdits: lines.map(({ item, old }) => textEditOf(item, old)),
    places: [...excludeRects, ...excludeAnnots.map(({ rect }) => rect), ...textPlaces],
  };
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
