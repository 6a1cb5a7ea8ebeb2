/*
 * Lists the pages in their edited order as small pictures that navigate on a click and can be
 * dragged to another place. A page has two numbers here: its index, which identifies it, and its
 * place, which changes with the order and is what the editing functions receive. The dragged place
 * is shared by all thumbnails through one module variable, set when a drag starts and cleared when
 * it ends.
 */
import { memo, useEffect, useMemo, useRef, useState } from "react";
import { IconButton } from "../../../../ui/index.ts";
import { filled } from "../../common/index.ts";
import { canEdit, useEditor } from "../editor.ts";
import { deletePage, movePage, showPage, turnPage } from "../edits/pages.ts";
import type { ReaderPage, View } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { useDrawing, usePageInSight } from "./in-sight.ts";

const longerSide = 112;
/** The place of the page that is being dragged. */
let dragged: number | undefined;

/** The pages in small: to go to, to drag into another order, to turn and to delete. */
export function Thumbnails() {
  const order = useEditor(state => state.edits.order);
  return (
    <ol className="thumbnails" aria-label={texts.thumbnails}>
      {order.map((index, place) => (
        <Thumbnail key={index} {...{ index, place }} />
      ))}
    </ol>
  );
}

/**
 * Keyed by index in the list, so a moved page keeps its element and picture and merely gets a new
 * place.
 */
const Thumbnail = memo(({ index, place }: { index: number; place: number }) => {
  const element = useRef<HTMLLIElement>(null);
  const { page, model, turn } = usePageInSight(element, index);
  const isCurrent = useEditor(state => state.current === place);
  const isEditable = useEditor(canEdit);
  const isOnly = useEditor(state => state.edits.order.length === 1);
  const [drop, setDrop] = useState<"before" | "after">();
  // Scales so that the longer side is 112 pixels, whichever way the page is turned: 600 by 800
  // gets the scale 0.14 and is shown as 84 by 112.
  const view = useMemo(() => {
    const { width, height } = model.view(1, turn);
    return model.view(longerSide / Math.max(width, height), turn);
  }, [model, turn]);
  useEffect(() => {
    // "nearest" scrolls no further than needed, and as container it keeps the scrolling to the
    // list itself.
    if (isCurrent)
      element.current?.scrollIntoView({
        block: "nearest",
        container: "nearest",
      } as ScrollIntoViewOptions);
  }, [isCurrent]);

  return (
    <li
      ref={element}
      draggable={isEditable}
      data-drop={drop}
      onDragStart={() => {
        dragged = place;
      }}
      onDragEnd={() => {
        // This also comes after a cancelled drag, so a later drag of something else is not taken
        // for a page.
        dragged = undefined;
      }}
      onDragOver={event => {
        // Without preventDefault the browser allows no drop, so foreign things and the page's own
        // place are refused here.
        if (dragged === undefined || dragged === place) return;
        event.preventDefault();
        // The mark shows where the page will land: dragged from place 1 to 3 it comes after that
        // page, from 3 to 1 before it.
        setDrop(dragged < place ? "after" : "before");
      }}
      onDragLeave={() => setDrop(undefined)}
      onDrop={() => {
        setDrop(undefined);
        movePage(dragged ?? place, place);
      }}
    >
      <button
        type="button"
        className="thumbnail"
        aria-label={filled(texts.goToPageNumber, place + 1)}
        aria-current={isCurrent}
        style={{ width: view.width, height: view.height }}
        onClick={() => showPage(place)}
      >
        {page && <SmallPicture {...{ page, view }} />}
      </button>
      <span className="thumbnail-line">
        {isCurrent && isEditable && (
          <IconButton
            small
            icon="rotate"
            label={texts.turnRight}
            onClick={() => turnPage(place, 90)}
          />
        )}
        {place + 1}
        {isCurrent && isEditable && (
          <IconButton
            small
            icon="trash"
            label={texts.deletePage}
            disabled={isOnly}
            onClick={() => deletePage(place)}
          />
        )}
      </span>
    </li>
  );
});

function SmallPicture({ page, view }: { page: ReaderPage; view: View }) {
  const holder = useRef<HTMLSpanElement>(null);
  useDrawing(holder, page, view);
  return <span ref={holder} className="page-picture" />;
}
