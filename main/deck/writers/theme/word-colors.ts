/** Which colour the words of a slide take after a change of theme, so that nobody reads them worse than before. */
import type { Color } from "../../model/index.ts";
import { hexToRgb, hslToRgb, rgbToHex, rgbToHsl } from "../../reader/theme/color-math.ts";
import { clamp } from "../../reader/values.ts";

/** A colour and what is seen behind it; nothing stands for a picture. */
export interface Seen {
  readonly color: Color;
  readonly grounds: readonly (Color | undefined)[];
}

/** Words as they were, and as they would be without a choice. */
export interface ChangedWords {
  readonly was: Seen;
  readonly now: Seen;
  /** Somebody gave them their colour, to tell them apart; others have that of their kind of text. */
  readonly isMarked: boolean;
  /** Words of one text have the same number. */
  readonly text: number;
}

/** Colours for some words of a text, by their places among them. */
export type PlacedColors = Readonly<Record<number, Color>>;

/** The contrast that everybody can read. */
const READABLE = 4.5;
/** What is lost when a colour is rounded. */
const ROUNDING = 0.02;
/** Which share of its contrast a word may lose where the ground is shaded. */
const SHADED = 0.75;
/** The lightness within which a hue can be told. */
const HUED = [0.12, 0.92] as const;
/** Under this difference two colours look alike, in the channels' bytes. */
const ALIKE = 40;

/** From 1, for equal lightness, to 21. */
export function contrastOf(one: Color, other: Color): number {
  const [a, b] = [lightOf(one) + 0.05, lightOf(other) + 0.05];
  return Math.max(a, b) / Math.min(a, b);
}

function lightOf(color: Color): number {
  const [r = 0, g = 0, b = 0] = hexToRgb(color).map(channel => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}

/** The least contrast with any ground whose colour is known. */
function legibility({ color, grounds }: Seen): number {
  return Math.min(21, ...grounds.map(ground => (ground ? contrastOf(color, ground) : 21)));
}

const legibilityOnMost = ({ color, grounds }: Seen) =>
  legibility({ color, grounds: grounds.slice(0, 1) });

function differenceOf(one: Color, other: Color): number {
  const [a, b] = [hexToRgb(one), hexToRgb(other)];
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

const areAlike = (one: Color, other: Color) => differenceOf(one, other) < ALIKE;

/** Whether only their colours tell two kinds of words apart. */
const isToldApart = (one: Seen, other: Seen) =>
  !areAlike(one.color, other.color) &&
  one.grounds.some(a => other.grounds.some(b => (a && b ? areAlike(a, b) : a === b)));

const isHidden = ({ color, grounds }: Seen) =>
  grounds.every(ground => ground && differenceOf(color, ground) < ALIKE / 4);

/**
 * The colours of all words of a slide, in their order. Words that can still be read keep what the theme gives them;
 * others become darker or lighter in their own hue, and where that does not help take the theme's dark or light. What
 * was told apart by its colour still is, and what was hidden in its ground stays so.
 */
export function chooseWordColors(words: readonly ChangedWords[], theme: readonly Color[]): Color[] {
  const chosen = new Map<ChangedWords, Color>();
  const taken: { was: Seen; now: Color }[] = [];
  const kinds = Map.groupBy(alikeInTexts(words), ([{ was, now, isMarked }]) =>
    JSON.stringify([was, now, isMarked]),
  );
  const mostUsedFirst = [...kinds.values()].sort((one, other) => other.length - one.length);
  for (const kind of mostUsedFirst) {
    const [[word]] = kind as [[ChangedWords, ChangedWords[]]];
    const others = taken.filter(({ was }) => isToldApart(was, word.was));
    const isApart = (color: Color) => others.every(one => !areAlike(one.now, color));
    const now = chooseColor(word, theme, color => !word.isMarked || isApart(color));
    for (const [, members] of kind) for (const member of members) chosen.set(member, now);
    if (!isHidden(word.was)) taken.push({ was: word.was, now });
  }
  return words.map(word => chosen.get(word) ?? word.now.color);
}

/** Words of one colour in one text, as one stretch: so a shaded ground does not give each line a colour of its own. */
function alikeInTexts(words: readonly ChangedWords[]): [whole: ChangedWords, ChangedWords[]][] {
  const stretches = Map.groupBy(words, ({ text, was, now, isMarked }) =>
    [text, was.color, now.color, isMarked].join(" "),
  );
  return [...stretches.values()].flatMap((members): [ChangedWords, ChangedWords[]][] => {
    const [first] = members as [ChangedWords];
    const whole = (when: "was" | "now"): Seen => ({
      color: first[when].color,
      grounds: [...new Set(members.flatMap(word => word[when].grounds))],
    });
    const [was, now] = [whole("was"), whole("now")];
    const best = Math.max(
      legibility({ ...now, color: "#FFFFFF" }),
      legibility({ ...now, color: "#000000" }),
    );
    const isSplit = now.grounds.includes(undefined) || best < Math.min(legibility(was), READABLE);
    return isSplit ? members.map(word => [word, [word]]) : [[{ ...first, was, now }, members]];
  });
}

function chooseColor(
  { was, now }: ChangedWords,
  theme: readonly Color[],
  differs: (color: Color) => boolean,
): Color {
  const { grounds } = now;
  if (isHidden(was)) return grounds[0] ?? was.color;
  const least = Math.min(legibility(was), READABLE);
  const on = (color: Color) => legibility({ color, grounds });
  const onMost = (color: Color) => legibilityOnMost({ color, grounds });
  const isLighter = (color: Color) => lightOf(color) > averageLight(grounds);
  const side = isLighter(now.color);
  // Where a ground is shaded, its light under a word is an estimate: that is no reason to turn white words black.
  const loss = grounds.filter(Boolean).length > 1 ? SHADED : 1;
  const leastOnMost = Math.min(legibilityOnMost(was), READABLE) * loss;
  const isReadable = (color: Color) =>
    on(color) >= least * (isLighter(color) === side ? loss : 1) && onMost(color) >= leastOnMost;
  // How much of a ground that is both dark and light a colour can be read on.
  const reach = (color: Color) =>
    grounds.filter(ground => legibility({ color, grounds: [ground] }) >= least).length +
    onMost(color) / 100;
  let best = now.color;
  let firstReadable: Color | undefined;
  for (const color of candidates(was, now, theme, least, side)) {
    if (isReadable(color)) {
      if (differs(color)) return color;
      firstReadable ??= color;
    }
    if (reach(color) > reach(best)) best = color;
  }
  return firstReadable ?? best;
}

/** What words may take, the most fitting first. */
function* candidates(
  was: Seen,
  { color: own, grounds }: Seen,
  theme: readonly Color[],
  least: number,
  toLight: boolean,
): Generator<Color> {
  // A picture has stayed as it was.
  if (grounds.includes(undefined)) yield was.color;
  yield own;
  const on = (color: Color) => legibility({ color, grounds });
  const ofTheme = theme.toSorted((one, other) => on(other) - on(one));
  if (isBlackOrWhite(was.color)) yield* ofTheme;
  const sides = [toLight, !toLight];
  // Greys read as well as they did: so they keep their order.
  if (isGrey(was.color))
    for (const side of sides)
      for (const hue of [own, was.color]) yield shade(hue, grounds, side, legibility(was));
  for (const side of sides)
    for (const hue of [own, was.color]) yield shade(hue, grounds, side, least, HUED);
  yield* ofTheme;
  for (const color of theme) for (const side of sides) yield shade(color, grounds, side, least);
}

function averageLight(grounds: Seen["grounds"]): number {
  const lights = grounds.flatMap(ground => (ground ? lightOf(ground) : []));
  return lights.reduce((sum, light) => sum + light, 0) / (lights.length || 1);
}

/** The nearest lighter or darker colour of the same hue that reads as asked; else the last one. */
function shade(
  color: Color,
  grounds: Seen["grounds"],
  toLight: boolean,
  least: number,
  [darkest, lightest] = [0, 1] as readonly [number, number],
): Color {
  const [hue, saturation, lightness] = rgbToHsl(hexToRgb(color));
  const step = toLight ? 0.01 : -0.01;
  let light = clamp(lightness, darkest, lightest);
  for (;;) {
    const other = rgbToHex(hslToRgb([hue, saturation, light]));
    const isLast = light === (toLight ? lightest : darkest);
    if (isLast || legibility({ color: other, grounds }) >= least + ROUNDING) return other;
    light = clamp(light + step, darkest, lightest);
  }
}

function isBlackOrWhite(color: Color): boolean {
  const [, , lightness] = rgbToHsl(hexToRgb(color));
  return lightness > 0.93 || lightness < 0.12;
}

const isGrey = (color: Color) => rgbToHsl(hexToRgb(color))[1] < 0.15;
