import { useCallback } from "react";
import type { PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf, grown } from "../../../../main/pdf/geometry.ts";
import { state, useEditor } from "../editor.ts";
import { boxOf, type Item, isResizable, type Text } from "../edits/items.ts";
import { rectOf } from "../reader/lines.ts";
import type { ReaderPage, View } from "../reader/page.ts";
import { tavri } from "../tavri.ts";
import { Box, Figure, PlacedImage, pngAddress } from "./figure.tsx";
import { cornersOf } from "./gestures.ts";
import { useLoaded } from "./in-sight.ts";

interface OverlayProps {
  page: ReaderPage;
  view: View;
  items: readonly Item[];
  draft: Item | undefined;
  typed: Text | undefined;
}

/** Shows the edits over the page as the file has it, in the page's own points. */
export function Overlay({ page, view, items, draft, typed }: OverlayProps) {
  const { selected, edits, tool } = useEditor(state => state);
  const live = [draft, typed].filter(item => item !== undefined);
  const all = [...new Map([...items, ...live].map(item => [item.id, item])).values()];
  const changed = all.filter(item => live.includes(item) || edits.items.includes(item));
  const shown = all.filter(item => !item.isDeleted && item !== typed);
  const framed = selected?.pageIndex === page.index ? (draft ?? selected) : undefined;

  const excludeRects = changed.flatMap(item =>
    item.is === "picture" && item.oldRect ? [item.oldRect] : [],
  );
  const excludeAnnots = changed.flatMap(item =>
    item.is === "saved" && item.isDeleted && item.isDrawn ? item : [],
  );
  const leftOut = JSON.stringify({
    excludeRects,
    excludeAnnots: excludeAnnots.map(({ contents, ...mark }) => mark),
  });
  const holes = [...excludeRects, ...excludeAnnots.map(({ rect }) => rect)];
  const pixel = 1 / view.scale;

  return (
    <>
      <svg className="overlay" aria-hidden>
        <g transform={`matrix(${view.matrix})`}>
          {holes.length > 0 && (
            <Patch
              {...{ page, leftOut }}
              area={String(grown(boundsOf(holes.flat()), 2))}
              scale={view.scale}
            />
          )}
          {changed.map(
            item =>
              item.is === "text" &&
              item.old && (
                <Box key={item.id} rect={grown(rectOf(item.old), 0.5)} fill={item.old.paper} />
              ),
          )}
          {shown.map(item =>
            item.is === "saved" || changed.includes(item)
              ? item.is === "markup" || (
                  <Figure key={item.id} item={item} rotation={view.rotation} />
                )
              : tool === "picture" && <Box key={item.id} rect={boxOf(item)} className="outline" />,
          )}
          {framed && <Box rect={grown(boxOf(framed), 2 * pixel)} className="frame" />}
          {framed && isResizable(framed) && (
            <Handle at={cornersOf(framed, view).handle} size={5 * pixel} />
          )}
        </g>
      </svg>
      <svg className="overlay overlay-markups" aria-hidden>
        <g transform={`matrix(${view.matrix})`}>
          {shown.map(
            item =>
              item.is === "markup" && <Figure key={item.id} item={item} rotation={view.rotation} />,
          )}
        </g>
      </svg>
    </>
  );
}

function Handle({ at: [x, y], size }: { at: [number, number]; size: number }) {
  return <circle className="handle" cx={x} cy={y} r={size} />;
}

/** A part of the page as the host draws it without what was moved or deleted. Lists come as text, to be compared. */
function Patch({
  page,
  area,
  leftOut,
  scale,
}: {
  page: ReaderPage;
  area: string;
  leftOut: string;
  scale: number;
}) {
  const load = useCallback(async () => {
    const stored = page.view();
    const rect = area.split(",").map(Number) as PdfRect;
    const [x, y, right, bottom] = boundsOf([
      ...stored.toPixels([rect[0], rect[1]]),
      ...stored.toPixels([rect[2], rect[3]]),
    ]);
    const clip = { x, y, width: right - x, height: bottom - y };
    const pxWidth = Math.min(clip.width * scale * devicePixelRatio, 3000);
    const png = await tavri.images.preview({
      ...JSON.parse(leftOut),
      path: state.path,
      pageIndex: page.index,
      clip,
      pxWidth,
      rotate: 0,
    });
    return { rect, turn: stored.rotation, image: pngAddress(png) };
  }, [page, area, leftOut, scale]);
  const patch = useLoaded(load);
  return patch && <PlacedImage {...patch} />;
}
