/**
 * Undo in a deck that others edit too. A state of the whole deck would take their changes along, so for each own step the
 * slides that it touched are put back, as one more change that goes to everybody.
 */
import type { StepInRoom } from "../../../bridge/records/slides.ts";
import { recordOf } from "../../common/loose-values.ts";
import { asMayCome, ownOf } from "../../deck/brought/index.ts";
import { type EditOp, type OpRecord, staysOnItsSlide } from "../../deck/ops/index.ts";
import { type OpenedDeck, PptxArchive, relsPathOf } from "../../deck/reader/index.ts";
import {
  type DeckSnapshot,
  type KeptSlide,
  keptSlide,
  restoreDeckSnapshot,
  slideKey,
  takeDeckSnapshot,
} from "../../deck/writers/index.ts";
import type { SlidesSession } from "./session.ts";

/** What one step has touched. */
export interface RoomStep {
  readonly before: DeckSnapshot;
  /** The paths of slides that have changed, come or gone. */
  readonly slides: ReadonlySet<string>;
  /** Those that have another place. */
  readonly moved: ReadonlySet<string>;
  /** The numbers of its ops. */
  readonly numbers: readonly number[];
  /** Why it cannot be taken back. */
  readonly obstacle?: StepInRoom["notUndone"];
}

export interface RoomSteps {
  readonly undo: readonly RoomStep[];
  readonly redo: readonly RoomStep[];
}

export const noSteps: RoomSteps = { undo: [], redo: [] };

const MOST_STEPS = 50;
/** A room takes no larger message than one of 16 MiB, in which bytes are written as text. */
const MOST_BYTES = 11 * 1024 ** 2;

type Touched = Omit<RoomStep, "before">;

const STRUCTURE = new Set(
  `deleteSlide duplicateSlide addBlankSlide addSlideWithLayout pasteSlide insertSlidePptx moveSlide putSlidesBack
  setSlideLayout setBackground setHidden setTransition setAdvanceTime setAnimations setNotes findReplace`.split(
    /\s+/,
  ),
);

/** They name the slide behind which another one comes. */
const ADDING = new Set(["duplicateSlide", "addBlankSlide", "addSlideWithLayout"]);

/** What some ops have touched since a state. */
function touchedSince(
  { opened }: SlidesSession,
  before: DeckSnapshot,
  records: readonly OpRecord[],
): Touched {
  const [then, now] = [before.slides, opened.deck.slides].map(
    slides => new Map(slides.map(slide => [slide.path, slideKey(slide)])),
  ) as [Map<string, string>, Map<string, string>];
  const gone = [...then.keys()].filter(path => !now.has(path));
  const come = [...now.keys()].filter(path => !then.has(path));
  const keys = new Set(
    records.flatMap(({ op, slideId, reworded = [] }) => [
      ...(ADDING.has(op.op) ? [] : [slideId]),
      ...reworded.map(one => one.slideId),
    ]),
  );
  // A slide that is pasted as a picture lies on another one.
  const covered = records.flatMap(({ op, after }) =>
    op.op === "pasteSlide" ? (opened.deck.slides[Number(recordOf(after).index)]?.path ?? []) : [],
  );
  const edited = [...now].flatMap(([path, key]) => (keys.has(key) ? path : []));
  // They lose their links to a slide that goes.
  const linking = gone.flatMap(path => {
    const name = path.slice(path.lastIndexOf("/") + 1);
    const relsOf = (other: string) => Buffer.from(before.entries.get(relsPathOf(other)) ?? []);
    return [...now.keys()].filter(other => relsOf(other).includes(name));
  });
  const putBack = records.flatMap(({ op }) =>
    op.op === "putSlidesBack" ? (op.slides as { path: string }[]).map(({ path }) => path) : [],
  );
  const isDescribed = records.every(
    ({ op }) => !op.target?.part && (staysOnItsSlide(op.op) || STRUCTURE.has(op.op)),
  );
  const moved = records.some(({ op }) => op.op === "moveSlide") ? edited : [];
  return {
    slides: new Set([...gone, ...come, ...edited, ...linking, ...putBack, ...covered]),
    moved: new Set(moved),
    numbers: records.flatMap(({ op }) => (op.firstNumber as number | undefined) ?? []),
    ...(!isDescribed && { obstacle: "whole" }),
  };
}

/** Notes a transaction of the user's own as part of the step that began with a state. */
export function noteOwnStep(
  session: SlidesSession,
  start: DeckSnapshot,
  before: DeckSnapshot,
  records: readonly OpRecord[],
): void {
  const { undo } = session.roomSteps;
  const touched = touchedSince(session, before, records);
  const last = undo.at(-1);
  const step = last?.before === start ? joined(last, touched) : { ...touched, before: start };
  const others = last?.before === start ? undo.slice(0, -1) : undo;
  session.roomSteps = { undo: [...others, step].slice(-MOST_STEPS), redo: [] };
}

const joined = (step: RoomStep, more: Touched): RoomStep => ({
  before: step.before,
  slides: step.slides.union(more.slides),
  moved: step.moved.union(more.moved),
  numbers: [...step.numbers, ...more.numbers],
  obstacle: step.obstacle ?? more.obstacle,
});

/** A change of somebody else: what it touched is not put back to what came before it. */
export function noteOthersStep(
  session: SlidesSession,
  before: DeckSnapshot,
  records: readonly OpRecord[],
): void {
  // Comments and sections leave the slides as they are.
  const changes = records.filter(({ op }) => !/Comment$|Section/.test(op.op));
  const { slides, obstacle } = touchedSince(session, before, changes);
  hold(session, step => (obstacle || !step.slides.isDisjointFrom(slides) ? "others" : undefined));
}

function hold(session: SlidesSession, obstacleOf: (step: RoomStep) => RoomStep["obstacle"]): void {
  const held = (step: RoomStep) => ({ ...step, obstacle: step.obstacle ?? obstacleOf(step) });
  const { undo, redo } = session.roomSteps;
  session.roomSteps = { undo: undo.map(held), redo: redo.map(held) };
}

/** The op that takes back the last step, and what is to be done when it has been applied. */
export function stepBack(session: SlidesSession, from: keyof RoomSteps) {
  const steps = session.roomSteps;
  const step = steps[from].at(-1);
  if (!step) return undefined;
  const left = { ...steps, [from]: steps[from].slice(0, -1) };
  const { opened } = session;
  const { op, isWhole } = step.obstacle ? {} : opOf(opened, step);
  if (!op) {
    const obstacle = step.obstacle ?? "large";
    // Each step that is made again counts on the one before.
    session.roomSteps = from === "redo" ? { ...steps, redo: [] } : left;
    // What came before it on these slides would take it along.
    hold(session, other => (other.slides.isDisjointFrom(step.slides) ? undefined : obstacle));
    return { notUndone: obstacle };
  }
  const to = from === "undo" ? "redo" : "undo";
  const before = takeDeckSnapshot(opened);
  const held = asMayCome(op, ownOf(opened));
  return {
    op: held,
    undoes: step.numbers,
    isWhole: isWhole && JSON.stringify(held) === JSON.stringify(op),
    done: (number: number) => {
      const back = { ...step, before, numbers: [number] };
      session.roomSteps = { ...left, [to]: [...left[to], back] };
    },
  };
}

/** `isWhole`: comments of a slide that is gone stay behind. */
function opOf(
  opened: OpenedDeck,
  { before, slides, moved }: RoomStep,
): { op?: EditOp; isWhole?: boolean } {
  const archive = new PptxArchive(new Map());
  const then = { ...opened, deck: { ...opened.deck }, archive };
  restoreDeckSnapshot(then, before);
  const [there, now] = [then, opened].map(({ deck }) => new Set(deck.slides.map(one => one.path)));
  const wanted = [...(there ?? [])].filter(path => slides.has(path));
  // Others may lead to those that are missing.
  const missing = wanted.filter(path => !now?.has(path));
  let mostBytes = MOST_BYTES;
  const kept: KeptSlide[] = [];
  for (const path of new Set([...missing, ...wanted])) {
    const slide = keptSlide(then, opened, path, { isMoved: moved.has(path), mostBytes });
    mostBytes -= Buffer.byteLength(JSON.stringify(slide ?? "")) * 0.75;
    if (!slide || mostBytes < 0) return {};
    kept.push(slide);
  }
  const gone = [...(now ?? [])].filter(path => slides.has(path) && !there?.has(path));
  return {
    op: { op: "putSlidesBack", slides: kept, gone },
    isWhole: !missing.some(path => archive.firstTarget(path, "comments")),
  };
}
