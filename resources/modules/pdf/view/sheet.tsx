/*
 * Gives one page its place in the scrolled column and, once the page is loaded, fills it with
 * layers. Sheet works out the view, meaning scale and turn, from the page's model; Layers hands
 * that view to the drawing, the text, the overlay and the fields, so that they lie exactly on each
 * other. Layers also gathers the annotations, the pictures of the file and the editor's edits into
 * one list, which both the pointer's gestures and the overlay work with.
 */
import { memo, useCallback, useEffect, useMemo, useRef, useState } from "react";
import { filled } from "../../common/index.ts";
import { useEditor, withEdits } from "../editor.ts";
import type { Item } from "../edits/items.ts";
import { savedPictures } from "../edits/pictures.ts";
import type { ReaderPage, View } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { useFilled } from "./filled.ts";
import { FormField } from "./form-field.tsx";
import { press } from "./gestures.ts";
import { useDrawing, useLatest, useLoaded, usePageInSight } from "./in-sight.ts";
import { PageLink } from "./link.tsx";
import { Overlay } from "./overlay.tsx";
import { Typing } from "./typing.tsx";

/** The place of one page. One that would be wider than `room` is shown smaller. */
export const Sheet = memo(
  ({ index, place, scale, room }: Record<"index" | "place" | "scale" | "room", number>) => {
    const element = useRef<HTMLElement>(null);
    const { page, model, turn, isBroken } = usePageInSight(element, index);
    // The width at scale 1 tells the largest scale that fits: a page 600 wide in a room of 900
    // gets at most 1.5, even if 2 is asked for. An infinite room leaves the scale as it is.
    const view = useMemo(
      () => model.view(Math.min(scale, room / model.view(1, turn).width), turn),
      [model, scale, room, turn],
    );
    // The size is set before the page is loaded, so the column keeps its height and the scroll
    // position holds.
    return (
      <section
        ref={element}
        className="sheet"
        data-page={index}
        aria-label={filled(texts.page, place + 1)}
        style={{ width: view.width, height: view.height }}
      >
        {page && <Layers {...{ page, view }} />}
        {isBroken && <p className="sheet-problem">{texts.pageNotShown}</p>}
      </section>
    );
  },
);

/** From the bottom: the page's picture, its unseen text, the edits, and what takes typing. */
function Layers({ page, view }: { page: ReaderPage; view: View }) {
  const picture = useRef<HTMLDivElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const { isDrawn, hasFailed } = useDrawing(picture, page, view);
  useEffect(() => {
    const laying = new AbortController();
    // A page whose text cannot be read is shown all the same.
    if (text.current) page.layText(text.current, view, laying.signal).catch(() => {});
    // A new page or view ends the laying for the old one, which would otherwise put text at
    // outdated places.
    return () => laying.abort();
  }, [page, view]);

  const { reader, edits, tool, typing } = useEditor(state => state);
  const load = useCallback(() => page.annotations(), [page]);
  // Until a saved page is read anew, the fields stay in which the user may be typing.
  const fields = useLatest(load)?.widgets.filter(({ kind }) => kind !== "signature");
  // While the annotations load, marks and links are empty, but the widgets fall back to the
  // earlier fields without signatures, so a field with the keyboard is not unmounted.
  const { marks = [], widgets = fields ?? [], links = [] } = useLoaded(load) ?? {};
  // The file's pictures are looked up for the picture tool alone. The list covers the whole file
  // and is narrowed to this page below.
  const listPictures = useCallback(
    async () => (reader && tool === "picture" ? savedPictures(reader) : []),
    [reader, tool],
  );
  const pictures =
    useLoaded(listPictures)?.filter(({ pageIndex }) => pageIndex === page.index) ?? [];
  /** What the pointer is drawing or dragging. */
  const [draft, setDraft] = useState<Item>();
  // This list leaves out the draft, which the overlay lays over it by id.
  const items = withEdits([...pictures, ...marks], page.index, edits);
  const typed = typing?.pageIndex === page.index ? typing : undefined;
  // The name of the form field being typed in. Widgets that share a name count as typed together.
  const [typedField, setTypedField] = useState<string>();
  const filledFields = useFilled(page, view.scale, widgets, typedField);

  return (
    <div className="layers" onPointerDown={event => press(event, { page, view, items, setDraft })}>
      <div ref={picture} className="page-picture" />
      <div ref={text} className="text-layer" />
      <Overlay {...{ page, view, items, draft, typed, filledFields }}>
        {widgets.map(widget => (
          <FormField
            key={`${widget.name} ${widget.rect}`}
            {...{ widget, view, items, isDrawn }}
            pageIndex={page.index}
            isFilled={filledFields?.shows.has(widget) === true}
            isTyped={widget.name === typedField}
            onTyping={setTypedField}
          />
        ))}
      </Overlay>
      {links.map(link => (
        <PageLink key={link.id} {...{ link, view }} />
      ))}
      {typed && <Typing key={typed.id} item={typed} view={view} />}
      {hasFailed && <p className="sheet-problem">{texts.pageNotShown}</p>}
    </div>
  );
}
