/** Where a show stands, as the speaker's page tells it to the audience's, and how it moves on. */
import type { AnimationItem } from "../../../../bridge/records/slides-structure.ts";
import type { Point } from "../../../../main/deck/render/scene/index.ts";
import type { LinkTarget, TransitionName } from "../../../../main/deck/writers/index.ts";

/** All that a slide does in a show, beside being drawn. */
export interface Cues {
  readonly transition: TransitionName;
  readonly advanceMs: number | null;
  readonly animations: readonly AnimationItem[];
  readonly links: readonly { sourceId: string; target: LinkTarget }[];
}

export interface ShowState {
  readonly index: number;
  /** How many clicks the slide's animations have had. */
  readonly step: number;
  readonly cues: Cues;
  /** It was reached by going on, so it plays; else it stands as it ends. */
  readonly plays: boolean;
  readonly cover?: "black" | "white" | "end";
  /** The film or sound that was started. */
  readonly playing?: string;
  /** Where the speaker has last paused it, let it go on, or wound it to. */
  readonly playhead?: Playhead;
}

export interface Playhead {
  readonly seconds: number;
  readonly isPaused: boolean;
}

/** Lines drawn on the slide, and the speaker's pointer, in the scene's pixels. */
export interface Ink {
  readonly strokes: readonly (readonly Point[])[];
  readonly pointer?: Point;
}

/** What a key or a click asks for, in either window. */
export type Wish =
  | "next"
  | "previous"
  | "first"
  | "last"
  | "black"
  | "white"
  | "stop"
  | { readonly slide: number }
  | { readonly play: string }
  | { readonly playhead: Playhead };

/** Remote controls send the page keys, and a full stop for the black screen. */
const KEYS: Readonly<Record<string, Wish>> = {
  ArrowRight: "next",
  ArrowDown: "next",
  PageDown: "next",
  Enter: "next",
  " ": "next",
  ArrowLeft: "previous",
  ArrowUp: "previous",
  PageUp: "previous",
  Backspace: "previous",
  Home: "first",
  End: "last",
  b: "black",
  ".": "black",
  w: "white",
  Escape: "stop",
};

/** Gives a reader of keys, for which a number and Enter are the wish for that slide. */
export function keyReader(): (key: string) => Wish | undefined {
  let digits = "";
  return key => {
    const number = Number(digits);
    digits = /^\d$/.test(key) ? digits + key : "";
    if (key === "Enter" && number) return { slide: number - 1 };
    return KEYS[key] ?? KEYS[key.toLowerCase()];
  };
}

export interface TimedAnimation extends AnimationItem {
  /** The click that starts it; 0 for what plays as the slide comes. */
  readonly step: number;
  /** After that click. */
  readonly startMs: number;
}

export function timeline(animations: readonly AnimationItem[]): TimedAnimation[] {
  let before = { step: 0, startMs: 0, durationMs: 0 };
  return animations.map(item => {
    const { trigger, delayMs } = item;
    const from = {
      onClick: 0,
      withPrev: before.startMs,
      afterPrev: before.startMs + before.durationMs,
    }[trigger];
    const timed = {
      ...item,
      step: before.step + Number(trigger === "onClick"),
      startMs: from + delayMs,
    };
    before = timed;
    return timed;
  });
}

export const lastStep = ({ animations }: Cues): number => timeline(animations).at(-1)?.step ?? 0;

/** The next or previous slide that is not hidden. */
export function neighbour(
  slides: readonly { hidden?: true }[],
  index: number,
  by: 1 | -1,
): number | undefined {
  for (let at = index + by; slides[at]; at += by) if (!slides[at]?.hidden) return at;
  return undefined;
}
