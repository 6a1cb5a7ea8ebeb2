/*
 * Shows the slides of the deck, or its masters and layouts, as a column of small pictures to
 * choose from; slides can also be dragged to a new place. The chosen one comes from the deck
 * state, and keys and presses only ask for another through `goTo`. The list itself keeps the
 * keyboard and points to the chosen thumbnail by its id. A drag carries the slide's id in its data
 * and the aimed place in `gap`, and the drop turns the two into one move.
 */
import {
  type DragEvent,
  Fragment,
  type KeyboardEvent,
  memo,
  useEffect,
  useRef,
  useState,
} from "react";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { filled } from "../../common/index.ts";
import { tabOn } from "../canvas/tab.ts";
import { layoutName, moveSlide, sectionName } from "../commands/slides.ts";
import { goTo } from "../deck/edit.ts";
import { headingOf } from "../deck/nodes.ts";
import { type DeckState, indexOfSlide } from "../deck/state.ts";
import { SlideView } from "../drawing/slide-view.tsx";
import { withField } from "../text/pane-field.ts";
import { texts } from "../texts.ts";

/**
 * A type of its own tells a dragged slide from files or text. While a drag is still under way the
 * browser shows only the types, not the data.
 */
const DRAGGED_SLIDE = "application/x-tavri-slide";
const STEPS: Readonly<Record<string, number>> = {
  ArrowUp: -1,
  ArrowLeft: -1,
  ArrowDown: 1,
  ArrowRight: 1,
};

/** By how many of its heights keys scroll the list. The browser does not where a field of text has the keyboard. */
const SCROLLS: Readonly<Record<string, number>> = {
  PageUp: -0.9,
  PageDown: 0.9,
  " ": 0.9,
  Home: -10_000,
  End: 10_000,
};

/** All slides, small, under their sections; in the master view, the masters and layouts. */
export function Strip({ state }: { state: DeckState }) {
  const { slides, masters, sections } = state;
  const current = masters ? state.masterIndex : state.slideIndex;
  const scenes = masters?.map(({ slide }) => slide) ?? slides;
  /** The gap, from 0 before the first slide, over which a slide is held. */
  const [gap, setGap] = useState<number>();

  // Modified keys neither scroll nor step. A key missing from `SCROLLS` scrolls by 0, and one
  // missing from `STEPS` ends here with the browser's own handling left in place.
  const key = (event: KeyboardEvent) => {
    const scene = scenes[current];
    // The browser brings the keyboard to the slide; what is typed next is meant for its first text.
    if (event.key === "Tab" && !event.shiftKey && scene) tabOn(scene, state.selection, false);
    if (event.ctrlKey || event.metaKey) return;
    const list = event.currentTarget;
    list.scrollBy({ top: (SCROLLS[event.key] ?? 0) * list.clientHeight });
    const step = STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    void goTo(current + step);
  };
  const over = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes(DRAGGED_SLIDE)) return;
    // Without this the browser refuses the drop.
    event.preventDefault();
    // The gap is the number of thumbnails whose middle lies above the pointer. With three of
    // height 100 from the top, the middles are at 50, 150 and 250, so a pointer at 160 gives gap
    // 2, between the second and the third.
    const above = [...event.currentTarget.querySelectorAll(".thumbnail")].filter(item => {
      const { top, height } = item.getBoundingClientRect();
      return top + height / 2 < event.clientY;
    });
    setGap(above.length);
  };
  const drop = (event: DragEvent) => {
    const from = indexOfSlide({ durableId: event.dataTransfer.getData(DRAGGED_SLIDE) });
    // The gap is counted with the dragged slide still in the list, so one below it moves up by one
    // when the slide is taken out. From 1 to gap 3 is a shift of 1; from 3 to gap 1 is a shift of
    // -2.
    if (gap !== undefined && from >= 0) void moveSlide(from, (gap > from ? gap - 1 : gap) - from);
  };
  return (
    <div
      ref={withField}
      className="strip"
      role="listbox"
      tabIndex={0}
      aria-label={texts.slides}
      aria-activedescendant={`thumbnail-${current}`}
      onKeyDown={key}
      onDragOver={over}
      onDrop={drop}
      onDragEnd={() => setGap(undefined)}
    >
      {scenes.map((scene, index) => {
        // A section's name stands above its first slide, so a section without slides shows no
        // name.
        const section = !masters && sections.find(({ slideIndices }) => slideIndices[0] === index);
        // Gap n is marked before slide n. The last gap has no slide after it and is marked after
        // the last slide instead.
        const edge =
          gap === index
            ? "before"
            : gap === scenes.length && index === gap - 1
              ? "after"
              : undefined;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a scene has nothing but its place
          <Fragment key={index}>
            {section && (
              <p className="section-name" aria-hidden title={sectionName(section.name)}>
                {sectionName(section.name)}
              </p>
            )}
            <Thumbnail
              {...{ scene, index, edge }}
              name={masters && layoutName(masters[index]?.name ?? "")}
              isCurrent={index === current}
            />
          </Fragment>
        );
      })}
    </div>
  );
}

interface ThumbnailProps {
  scene: SlideRender;
  index: number;
  /** Of a master or layout. */
  name: string | undefined;
  isCurrent: boolean;
  edge: "before" | "after" | undefined;
}

/** Drawn only while it is in sight, or nearly so. */
const Thumbnail = memo(({ scene, index, name, isCurrent, edge }: ThumbnailProps) => {
  const ref = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    const element = ref.current as HTMLElement;
    // The parent is the scrolling list, as a Fragment adds no element. The margin adds half the
    // list's height above and below, so pictures are drawn shortly before they scroll into sight.
    const watch = { root: element.parentElement, rootMargin: "50%" };
    const observer = new IntersectionObserver(
      seen => setNear(!!seen.at(-1)?.isIntersecting),
      watch,
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  useEffect(() => {
    // A thumbnail already in full view does not move, so pressing one never makes the list jump.
    if (isCurrent) ref.current?.scrollIntoView({ block: "nearest" });
  }, [isCurrent]);

  // Read out only where there is no name, that is, for slides. Missing parts drop out before the
  // rest is joined.
  const about = [
    filled(texts.slideNumber, index + 1),
    headingOf(scene),
    scene.hidden && texts.hidden,
  ];
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the list keeps the keyboard
    <div
      ref={ref}
      id={`thumbnail-${index}`}
      className="thumbnail"
      role="option"
      aria-selected={isCurrent}
      aria-label={name ?? about.filter(Boolean).join(", ")}
      data-hidden={scene.hidden}
      data-edge={edge}
      draggable={name === undefined}
      onDragStart={event => event.dataTransfer.setData(DRAGGED_SLIDE, scene.durableId ?? "")}
      onPointerDown={() => goTo(index)}
    >
      {name === undefined && <span className="thumbnail-number">{index + 1}</span>}
      <div
        className="thumbnail-picture"
        inert
        style={{ aspectRatio: scene.widthPx / scene.heightPx }}
      >
        {isNear && <SlideView scene={scene} isPicture />}
      </div>
      {name && <span className="thumbnail-name">{name}</span>}
    </div>
  );
});
