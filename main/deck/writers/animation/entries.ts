/** How a slide program names each effect that can be written. */
export const ANIMATION_PRESETS = {
  appear: [1, "entr", 0],
  fade: [10, "entr", 0],
  flyIn: [2, "entr", 4],
  wipe: [22, "entr", 1],
  wipeDown: [22, "entr", 4],
  splitIn: [16, "entr", 21],
  bounce: [26, "entr", 0],
  flipIn: [30, "entr", 0],
  zoom: [23, "entr", 16],
  pulse: [26, "emph", 0],
  spin: [8, "emph", 0],
  grow: [6, "emph", 0],
  teeter: [32, "emph", 0],
  disappear: [1, "exit", 0],
  fadeOut: [10, "exit", 0],
  flyOut: [2, "exit", 4],
  wipeOut: [22, "exit", 1],
  shrink: [30, "exit", 0],
  zoomOut: [23, "exit", 16],
  motionPath: [0, "path", 0],
} as const satisfies Record<string, readonly [id: number, presetClass: string, subtype: number]>;

export const TRIGGER_NODE_TYPES = {
  onClick: "clickEffect",
  withPrev: "withEffect",
  afterPrev: "afterEffect",
} as const;

export const DEFAULT_MOTION_PATH = "M 0 0 L 0.25 0";

export type AnimationEffect = keyof typeof ANIMATION_PRESETS;
export type AnimationTrigger = keyof typeof TRIGGER_NODE_TYPES;

/** One animation of one shape. */
export interface AnimationEntry {
  /** The shape's number in the file. */
  spid: number;
  effect: AnimationEffect;
  trigger: AnimationTrigger;
  durationMs: number;
  /** From the click, from the start of the effect before or from its end, as the trigger says. */
  delayMs: number;
  /** The effect plays on this paragraph alone. */
  paragraph?: number;
  /** Without its closing " E". */
  motionPath?: string;
  /** It plays or pauses a film or sound, and changes nothing that is seen. */
  isControl?: true;
}

/** The effect of the table that stands for a preset; one that it lacks reads as the plainest of its class. */
export function effectFromPreset(
  presetClass: string,
  id: number,
  subtype: number,
): AnimationEffect {
  if (presetClass === "path") return "motionPath";
  const named = (Object.keys(ANIMATION_PRESETS) as AnimationEffect[]).filter(
    effect => ANIMATION_PRESETS[effect][0] === id && ANIMATION_PRESETS[effect][1] === presetClass,
  );
  const plainest = presetClass === "exit" ? "fadeOut" : presetClass === "emph" ? "pulse" : "fade";
  return named.find(effect => ANIMATION_PRESETS[effect][2] === subtype) ?? named[0] ?? plainest;
}

/** How long an effect is written to last: whole milliseconds, at least one. */
export function lengthOf({ durationMs }: Pick<AnimationEntry, "durationMs">): number {
  return Math.max(Math.round(durationMs), 1);
}

/** The moment from which a trigger counts its delay, within the click step. */
export function triggerTime(
  trigger: AnimationTrigger,
  before: { readonly startMs: number; readonly entry: AnimationEntry } | undefined,
): number {
  if (!before || trigger === "onClick") return 0;
  return before.startMs + (trigger === "afterPrev" ? lengthOf(before.entry) : 0);
}

export interface TimedEntry {
  readonly entry: AnimationEntry;
  /** From the start of its click step. */
  readonly startMs: number;
}

/** The entries with the times at which they start. */
export function effectStartTimes(entries: readonly AnimationEntry[]): TimedEntry[] {
  const timed: TimedEntry[] = [];
  for (const entry of entries) {
    const delay = Math.max(Math.round(entry.delayMs), 0);
    timed.push({ entry, startMs: triggerTime(entry.trigger, timed.at(-1)) + delay });
  }
  return timed;
}

/** Whether two entries do the same to the same thing, whenever they start. */
export function isSameEffect(a: AnimationEntry, b: AnimationEntry): boolean {
  const fields = ["spid", "effect", "durationMs", "motionPath", "paragraph"] as const;
  return fields.every(field => a[field] === b[field]);
}

export function isSameEntry(a: AnimationEntry, b: AnimationEntry | undefined): boolean {
  return a.trigger === b?.trigger && a.delayMs === b.delayMs && isSameEffect(a, b);
}

/**
 * A list that was edited by someone who saw only some entries of the old one, with the others where they were: each
 * behind the entry that it followed.
 */
export function withUnseen(
  old: readonly AnimationEntry[],
  edited: readonly AnimationEntry[],
  isSeen: (entry: AnimationEntry) => boolean,
): AnimationEntry[] {
  const all = [...edited];
  let place = 0;
  for (const entry of old) {
    if (!isSeen(entry)) all.splice(place++, 0, entry);
    else place = all.findIndex(one => isSameEffect(one, entry)) + 1 || place;
  }
  return all;
}
