/*
 * Runs the show in the editor's own window and afterwards asks whether to keep what was drawn. The
 * show's state and strokes live in the `presenting` store; keys, buttons, the stage and the second
 * window all change it through `wish`, `draw` and `point`. Only the chosen tool, the speaker's
 * view and the swap button are local state, so they start anew with each show. While a show is on,
 * the question of the ink waits.
 */
import { type PointerEvent, useEffect, useRef, useState } from "react";
import { Button, Dialog, IconButton, type IconName } from "../../../../ui/index.ts";
import { useStore } from "../../common/store.ts";
import { deck } from "../deck/state.ts";
import { pointOn } from "../drawing/fitted.tsx";
import { SlideView } from "../drawing/slide-view.tsx";
import { tavri } from "../tavri.ts";
import { keepInk } from "./ink.ts";
import { useShowKeys } from "./keys.ts";
import { draw, inkNow, point, presenting, wish } from "./presenting.ts";
import { neighbour, type ShowState, type Wish } from "./show-state.ts";
import { Stage } from "./stage.tsx";
import { texts } from "./texts.ts";

type Tool = "pen" | "pointer";

/** The show above the editor, and after it the question of its ink. */
export function Presenter() {
  const { show, strokes } = useStore(presenting);
  if (show) return <Show show={show} />;
  if (!strokes.size) return null;
  const forget = () => presenting.set({ strokes: new Map() });
  // Forgetting first closes the dialog at once. `strokes` is still the map of this render, so
  // `keepInk` gets the full drawing.
  const actions = (
    <>
      <Button onClick={forget}>{texts.discard}</Button>
      <Button look="primary" onClick={() => [forget(), keepInk(strokes)]}>
        {texts.keep}
      </Button>
    </>
  );
  return (
    <Dialog title={texts.keepInk} lead={texts.keepInkLead} onClose={forget} actions={actions} />
  );
}

/** With a second screen the speaker's view, else the slide alone. */
function Show({ show }: { show: ShowState }) {
  const { slides } = useStore(deck);
  const { hasAudience, notes } = useStore(presenting);
  // The second screen decides only the starting view; `s` or its button switches it afterwards.
  const [isSpeaker, setSpeaker] = useState(hasAudience);
  const [tool, setTool] = useState<Tool>();
  const [canSwap, setCanSwap] = useState(hasAudience);
  const root = useRef<HTMLElement>(null);
  // Taking the tool already in hand puts it away. The pointer's spot is cleared on each change, or
  // it would stay on the slide.
  const take = (wanted: Tool) => {
    point(undefined);
    setTool(tool === wanted ? undefined : wanted);
  };
  // Shared by keys and buttons. Names are lower case because `useShowKeys` lowers each key, and
  // only keys that are no wish get here.
  const keys: Record<string, () => void> = {
    p: () => take("pen"),
    l: () => take("pointer"),
    e: () => draw(() => []),
    s: () => setSpeaker(!isSpeaker),
  };
  useShowKeys(wish, key => keys[key]?.());
  // Wishes from the other window take the same way as those made here. The returned function ends
  // the subscription.
  useEffect(() => tavri.presenter.onNavigate(wanted => wish(wanted as Wish)), []);
  // Brings the keyboard into the show; the negative `tabIndex` allows this from code while keeping
  // the section out of the Tab order.
  useEffect(() => root.current?.focus(), []);

  // Preventing the mouse press keeps the keyboard where it was instead of moving it to the button.
  const button = (
    icon: IconName,
    label: string,
    onClick: (() => unknown) | undefined,
    pressed?: boolean,
  ) => (
    <IconButton
      {...{ icon, label, onClick }}
      aria-pressed={pressed}
      onMouseDown={event => event.preventDefault()}
    />
  );
  // Without a following slide the index becomes -1, which finds nothing, and the speaker reads
  // that there is no next one.
  const next = slides[neighbour(slides, show.index, 1) ?? -1];
  return (
    <section
      ref={root}
      tabIndex={-1}
      className="show"
      aria-label={texts.show}
      data-theme="dark"
      data-speaker={isSpeaker}
    >
      <Stage
        {...{ slides, show }}
        {...(tool && toolEvents[tool])}
        ink={inkNow()}
        data-tool={tool}
        isMuted={hasAudience}
        onPlayhead={playhead => wish({ playhead })}
        onWish={tool === "pen" ? undefined : wish}
      />
      <nav className="show-tools">
        {button("chevronLeft", texts.previous, () => wish("previous"))}
        <span className="show-place" role="status">
          {show.index + 1} / {slides.length}
        </span>
        {button("chevronRight", texts.next, () => wish("next"))}
        {button("pencil", texts.pen, keys.p, tool === "pen")}
        {button("pointer", texts.pointer, keys.l, tool === "pointer")}
        {button("trash", texts.erase, keys.e)}
        {button("screen", texts.black, () => wish("black"), show.cover === "black")}
        {button("sidePanel", texts.speaker, keys.s, isSpeaker)}
        {canSwap && button("swap", texts.swap, () => tavri.presenter.swap().then(setCanSwap))}
        {button("close", texts.stop, () => wish("stop"))}
        <Clock />
      </nav>
      {isSpeaker && (
        <aside className="speaker">
          <h2>{texts.nextSlide}</h2>
          {next ? (
            <div className="next-slide" inert style={{ aspectRatio: next.widthPx / next.heightPx }}>
              <SlideView scene={next} />
            </div>
          ) : (
            <p className="speaker-nothing">{texts.noNext}</p>
          )}
          <h2>{texts.notes}</h2>
          <p className={notes ? "speaker-notes" : "speaker-nothing"}>{notes || texts.noNotes}</p>
        </aside>
      )}
    </section>
  );
}

type SheetEvent = PointerEvent<HTMLDivElement>;
const pointOf = (event: SheetEvent) => pointOn(event.currentTarget, event).point;

/**
 * Only the handlers of the chosen tool are spread on the stage. With the pen it also gets no
 * `onWish`, so a stroke is not taken for a wish to move on.
 */
const toolEvents = {
  pointer: {
    onPointerMove: (event: SheetEvent) => point(pointOf(event)),
    onPointerLeave: () => point(undefined),
  },
  pen: {
    onPointerDown(event: SheetEvent) {
      // Capture keeps the moves coming when the pen slides off the stage. The new stroke starts
      // with one point, so a mere tap leaves a dot.
      event.currentTarget.setPointerCapture(event.pointerId);
      draw(strokes => [...strokes, [pointOf(event)]]);
    },
    onPointerMove(event: SheetEvent) {
      // Without capture the pointer merely hovers. The browser releases it when the pointer is
      // lifted, which ends the stroke without a handler for it.
      if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
      // Copies the list and its last stroke with one point more: [[a], [b]] and c give [[a], [b,
      // c]].
      draw(strokes => [...strokes.slice(0, -1), [...(strokes.at(-1) ?? []), pointOf(event)]]);
    },
  },
};

function Clock() {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const start = Date.now();
    // Counted from the start time rather than by ticks, so late ticks add no error. 125 seconds
    // show as 2:05, and minutes run on past 60.
    const timer = setInterval(() => setSeconds(Math.round((Date.now() - start) / 1000)), 1000);
    return () => clearInterval(timer);
  }, []);
  return (
    <span className="show-clock" role="timer" aria-label={texts.elapsed}>
      {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, "0")}
    </span>
  );
}
