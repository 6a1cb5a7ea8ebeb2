/** Starting the show, and what moves in it. */
import type { AnimationItem } from "../../../../bridge/records/slides-structure.ts";
import type { TransitionName } from "../../../../main/deck/writers/index.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { asOneStep, type Target } from "../deck/edit.ts";
import { isShape, layoutOf, nodesIn, paragraphsOf, textOf } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { startShow } from "../show/presenting.ts";
import { tavri } from "../tavri.ts";
import { type Context, forKind } from "./context.ts";

/**
 * The keys go to `setTransition` as they are, so they must stay the names that it knows. Only the
 * pairs of texts are for display.
 */
const transitions = textsOf<TransitionName>({
  none: ["Không có", "None"],
  fade: ["Mờ dần", "Fade"],
  push: ["Đẩy", "Push"],
  wipe: ["Quét", "Wipe"],
  split: ["Tách đôi", "Split"],
  circle: ["Vòng tròn", "Circle"],
  cover: ["Phủ lên", "Cover"],
  pull: ["Kéo đi", "Uncover"],
  dissolve: ["Tan dần", "Dissolve"],
  zoom: ["Phóng to", "Zoom"],
  morph: ["Biến hình (ở đây chiếu như mờ dần)", "Morph (shown as a fade here)"],
  random: ["Ngẫu nhiên", "Random"],
});
/**
 * Serves twice: as the choices of the form that adds an effect and, looked up by the effect of an
 * item, as the second half of each label in the form that orders them.
 */
const effects = textsOf<AnimationItem["effect"]>({
  appear: ["Hiện ra ngay", "Appear"],
  fade: ["Hiện dần", "Fade in"],
  flyIn: ["Bay vào", "Fly in"],
  wipe: ["Quét lên", "Wipe up"],
  wipeDown: ["Quét xuống", "Wipe down"],
  splitIn: ["Khép vào", "Split in"],
  bounce: ["Nảy vào", "Bounce in"],
  flipIn: ["Lật vào", "Flip in"],
  zoom: ["Phóng vào", "Zoom in"],
  pulse: ["Nhấn mạnh: nhịp đập", "Stress: pulse"],
  spin: ["Nhấn mạnh: quay tròn", "Stress: spin"],
  grow: ["Nhấn mạnh: lớn lên", "Stress: grow"],
  teeter: ["Nhấn mạnh: lắc lư", "Stress: teeter"],
  motionPath: ["Di chuyển", "Move"],
  disappear: ["Biến mất ngay", "Disappear"],
  fadeOut: ["Mờ đi", "Fade out"],
  flyOut: ["Bay ra", "Fly out"],
  wipeOut: ["Quét đi", "Wipe out"],
  shrink: ["Xoay nhỏ lại", "Shrink and turn"],
  zoomOut: ["Thu nhỏ lại", "Zoom out"],
});
/**
 * Two of the three are relative to the item that stands before in the slide's list, so moving an
 * item in that list also changes what it starts with.
 */
const triggers = textsOf<AnimationItem["trigger"]>({
  onClick: ["Khi nhấp chuột", "On a click"],
  withPrev: ["Cùng hiệu ứng trước", "With the one before"],
  afterPrev: ["Sau hiệu ứng trước", "After the one before"],
});
/** As much of a shape's text as names it in a list. */
const NAME_CHARS = 40;
/**
 * Bounds shared by the duration, the delay and the automatic advance: from zero to one hour. The
 * step `any` lets fractions such as 0.5 through.
 */
const seconds = { min: 0, max: 3600, step: "any" } as const;
/**
 * The forms speak in seconds, the calls for slides in milliseconds. Rounding gives them a whole
 * number: 0.5 becomes 500 and 1.0006 becomes 1001.
 */
const ms = (count: number) => Math.round(count * 1000);

export function showTool({ onSlide, slideIndex }: Context): Command {
  return {
    label: say("Chiếu từ trang này", "Show from this slide"),
    icon: "play",
    keys: "Shift+F5",
    when: onSlide,
    // The index is that of the context from which the command was built, not one read at the
    // moment of the click.
    run: () => startShow(slideIndex),
  };
}

/**
 * The calls that read transitions, times and animations sit inside `fields` and `run`, so building
 * the menu waits for nothing.
 */
export function showMenu(c: Context): Entry[] {
  const { onSlide: when, slideIndex, edit } = c;
  return [
    {
      label: say("Chiếu từ đầu", "Show from the beginning"),
      keys: "F5",
      when,
      // No index is given, unlike in `showTool`, so the start is left to `startShow`.
      run: () => startShow(),
    },
    showTool(c),
    "-",
    command({
      label: say("Chuyển trang", "Transition"),
      when,
      // The time comes in milliseconds or not at all. A missing time is shown as 0, the number
      // that stands for waiting on a click, and 2500 is shown as 2.5.
      fields: async () => ({
        kind: field.choice(
          say("Hiệu ứng khi tới trang", "How the slide comes in"),
          await tavri.slides.getTransition(slideIndex),
          transitions,
        ),
        after: field.number(
          say("Tự sang trang sau (giây)", "Go on by itself after (seconds)"),
          ((await tavri.slides.getAdvanceTime(slideIndex)) ?? 0) / 1000,
          {
            ...seconds,
            hint: say("0 là chờ nhấp chuột.", "0 waits for a click."),
          },
        ),
        all: field.check(say("Áp dụng cho mọi trang", "On every slide")),
      }),
      // The transition and the times go through two calls, so `asOneStep` holds the two edits
      // together.
      run: ({ kind, after, all }) =>
        asOneStep(async () => {
          // For `setTransition` an index of -1 means all slides. The call for the times has no
          // such sign and takes a list, which the next edit has to spell out.
          await edit(({ slideIndex }) =>
            tavri.slides.setTransition({ slideIndex: all ? -1 : slideIndex, kind }),
          );
          // The slides are listed inside this edit, after the first one has been awaited. A time
          // of 0 becomes null, which takes the automatic advance away: 2.5 gives 2500 for each
          // slide meant, 0 gives null.
          await edit(({ slideIndex }) => {
            const meant = all ? [...deck.now.slides.keys()] : [slideIndex];
            const times = meant.map(slideIndex => ({ slideIndex, ms: ms(after) || null }));
            return tavri.slides.setAdvanceTimes({ times });
          });
        }),
    }),
    addAnimation(c),
    command({
      label: say("Thứ tự và bỏ hiệu ứng", "Order and remove animations"),
      when,
      // Makes one number field for each animation, under its index as a string: "0", "1" and so
      // on. `run` finds the answers by the same index, so both must see the list in the same
      // order.
      async fields() {
        const items = await tavri.slides.getAnimations(slideIndex);
        // Without animations the form would have no fields, so a message takes its place.
        if (!items.length)
          throw worded(say("trang này chưa có hiệu ứng nào.", "this slide has no animations."));
        const hint = say("Ghi 0 để bỏ hiệu ứng.", "0 removes an animation.");
        // An effect on one paragraph is named by the text of that paragraph, another by the text
        // of its whole shape. The hint goes to the last field alone, so that it is read once below
        // the list.
        const lines = items.map(({ sourceId, targetName, effect, paragraph }, i) => {
          const node = nodesIn(c.scene).find(node => node.sourceId === sourceId);
          const text =
            paragraph === undefined
              ? node && textOf(node)
              : paragraphsOf(layoutOf(node))[paragraph];
          // White space is folded before the cut, so that line breaks and runs of spaces do not
          // use up the 40 characters, and trimmed after it, as the cut may end on a space. Blank
          // text leaves an empty string, for which `targetName` steps in.
          const words = text?.replace(/\s+/g, " ").slice(0, NAME_CHARS).trim();
          const label = `${words || targetName} · ${effects[effect]}`;
          return [
            String(i),
            field.number(label, i + 1, { min: 0, ...(i === items.length - 1 && { hint }) }),
          ] as const;
        });
        // JavaScript lists integer-like keys in ascending order, so the fields keep the order of
        // the animations.
        return Object.fromEntries(lines);
      },
      // With A, B and C in the list, giving C the number 1 makes A and C tie at 1. C stood later,
      // so it comes first: C, A, B. Giving A the number 3 instead ties it with C and yields B, C,
      // A. An item without an answer keeps its own place.
      run: places =>
        animate(c, items =>
          items
            .map((item, i) => ({ item, place: places[i] ?? i + 1, was: i + 1 }))
            .filter(({ place }) => place > 0)
            // Of two with one number, the one that was given it has its place there.
            .sort((a, b) => a.place - b.place || b.was - a.was)
            .map(({ item }) => item),
        ),
    }),
  ];
}

/**
 * New items go to the end of the slide's list. Ticking the box for paragraphs makes one item for
 * each written paragraph of a single shape; otherwise each selected shape gets one item.
 */
function addAnimation(c: Context): Command {
  const { hasTop, top } = c;
  // A paragraph can run over several lines, and `paraStart` marks the first of them. The position
  // in `starts` is therefore the index of the paragraph.
  const starts = isShape(top) ? (top.text?.lines.filter(line => line.paraStart) ?? []) : [];
  // Empty paragraphs are dropped but still counted, so the indices remain those of the whole text:
  // "A", "" and "B" give [0, 2].
  const written = starts.flatMap((line, i) => (line.runs.some(run => run.text) ? [i] : []));
  // Percentages of the slide, where a negative number moves left or up. `run` uses them for a
  // motion path and ignores them for the other effects.
  const share = { min: -100, max: 100, ...forKind("motionPath") };
  return command({
    label: say("Thêm hiệu ứng", "Add an animation"),
    when: hasTop,
    fields: () => ({
      kind: field.choice(say("Hiệu ứng", "Effect"), "fade", effects),
      x: field.number(
        say("Sang phải (% bề rộng trang)", "To the right (% of the slide)"),
        25,
        share,
      ),
      y: field.number(say("Xuống dưới (% chiều cao trang)", "Down (% of the slide)"), 0, share),
      trigger: field.choice(say("Bắt đầu", "Start"), "onClick", triggers),
      duration: field.number(say("Kéo dài (giây)", "Lasts (seconds)"), 0.5, seconds),
      delay: field.number(say("Chờ trước (giây)", "Waits (seconds)"), 0, seconds),
      apart: field.check(say("Từng đoạn một", "Paragraph by paragraph"), false, {
        // With fewer than two written paragraphs there is nothing to take one by one.
        when: () => written.length > 1,
      }),
    }),
    run({ kind, x, y, trigger, duration, delay, apart }) {
      // The path starts at the shape's own place, and percentages become fractions: 25 and 0 give
      // `M 0 0 L 0.25 0`. For other effects `motion` is false, and spreading false adds no
      // property.
      const motion = kind === "motionPath" && { motionPath: `M 0 0 L ${x / 100} ${y / 100}` };
      const item = {
        effect: kind,
        trigger,
        durationMs: ms(duration),
        delayMs: ms(delay),
        ...motion,
      };
      return animate(c, (items, { sourceId, sourceIds }) => {
        // Every paragraph keeps the chosen trigger, so three paragraphs set to a click take three
        // clicks. Several shapes move together instead: the first has the chosen trigger and the
        // rest start with it.
        const added = apart
          ? written.map(paragraph => ({ ...item, sourceId, paragraph }))
          : sourceIds.map((sourceId, i) => ({
              ...item,
              sourceId,
              trigger: i ? ("withPrev" as const) : trigger,
            }));
        return [...items, ...added];
      });
    },
  });
}

/**
 * `changed` must return the whole list that the slide is to have, including the items that stay as
 * they are; one that it leaves out is removed.
 */
function animate(
  { edit }: Context,
  changed: (items: AnimationItem[], target: Target) => AnimationItem[],
): Promise<unknown> {
  // The list is read inside the edit and from the slide of its target, so the change builds on
  // what the slide holds at that time and not on what a form showed earlier.
  return edit(async target => {
    const { slideIndex } = target;
    const items = await tavri.slides.getAnimations(slideIndex);
    return tavri.slides.setAnimations({ slideIndex, items: changed(items, target) });
  });
}
