/*
 * Stacks what is added or changed on a page in three SVG layers, with the form fields that come in
 * as children between the first and the second. The bottom one holds what replaces the file's own
 * content: the patch drawn by the host, paper-coloured covers over old lines, and filled fields.
 * Above the children come figures, outlines and the selection frame, then markups. The view's
 * matrix turns page points into pixels, so shapes are given in points throughout. Items are
 * compared by identity when deciding who draws them.
 */
import type { ReactNode } from "react";
import { grown } from "../../../../main/pdf/geometry.ts";
import { useEditor } from "../editor.ts";
import { boxOf, type Item, isResizable, type Text } from "../edits/items.ts";
import { rectOf, type TextLine } from "../reader/lines.ts";
import type { ReaderPage, View } from "../reader/page.ts";
import { Box, Figure, PlacedImage } from "./figure.tsx";
import type { useFilled } from "./filled.ts";
import { cornersOf } from "./gestures.ts";
import { usePatch } from "./patch.ts";

interface OverlayProps {
  page: ReaderPage;
  view: View;
  items: readonly Item[];
  draft: Item | undefined;
  typed: Text | undefined;
  filledFields: ReturnType<typeof useFilled>;
  /** The fields of the page's form. What is added to the page stands over them. */
  children: ReactNode;
}

/** Shows the edits over the page as the file has it, in the page's own points. */
export function Overlay(props: OverlayProps) {
  const { page, view, items, draft, typed, filledFields, children } = props;
  const { selected, edits, tool } = useEditor(state => state);
  const live = [draft, typed].filter(item => item !== undefined);
  // Keyed by id, so a dragged or typed version takes the place of the stored item with the same id
  // and keeps its position in the stacking order. A new one goes to the end.
  const all = [...new Map([...items, ...live].map(item => [item.id, item])).values()];
  // Deleted items stay in this list: the patch has to leave them out of the page, and a deleted
  // line needs its cover until then.
  const changed = all.filter(item => live.includes(item) || edits.items.includes(item));
  // The draft goes first, so the frame follows the drag instead of staying where the item was.
  const framed = selected?.pageIndex === page.index ? (draft ?? selected) : undefined;

  const patch = usePatch(page, view.scale, changed, live);
  /** Until the host has drawn a changed line, it is covered and the browser's font stands in. */
  const isPatched = (item: Item) => patch?.shows.includes(item) === true;
  // The typed text is left out because its text field shows it, and patched items because the
  // host's picture already contains them.
  const shown = all.filter(item => !item.isDeleted && item !== typed && !isPatched(item));
  // One screen pixel in points, which keeps frame and handle equally large at any zoom: at scale 2
  // it is 0.5, so the frame's gap of 2 pixels is 1 point.
  const pixel = 1 / view.scale;

  return (
    <>
      <svg className="overlay" aria-hidden>
        <g transform={`matrix(${view.matrix})`}>
          {patch && <PlacedImage {...patch} />}
          {changed.map(
            item =>
              item.is === "text" &&
              item.old &&
              !isPatched(item) && (
                <Box key={item.id} rect={coverOf(item.old)} fill={item.old.paper} />
              ),
          )}
          {filledFields && (
            <g clipPath={`url(#${clipOf(page)})`}>
              <clipPath id={clipOf(page)}>
                {filledFields.boxes.map(box => (
                  <Box key={String(box)} rect={box} />
                ))}
              </clipPath>
              <PlacedImage {...filledFields} />
            </g>
          )}
        </g>
      </svg>
      {children}
      <svg className="overlay" aria-hidden>
        <g transform={`matrix(${view.matrix})`}>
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

/**
 * Ids count for the whole document, so the page's index keeps one page from clipping with
 * another's fields: page 3 gets "fields-3".
 */
const clipOf = ({ index }: ReaderPage) => `fields-${index}`;

/** High enough for the tone marks of capitals. */
const coverOf = (line: TextLine) => grown(rectOf({ ...line, size: 1.1 * line.size }), 0.3);

function Handle({ at: [x, y], size }: { at: [number, number]; size: number }) {
  return <circle className="handle" cx={x} cy={y} r={size} />;
}
