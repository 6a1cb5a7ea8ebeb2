/**
 * What is chosen when a theme is applied, by how the slides look: which pages keep their ground, and which words need a
 * colour of their own. Boxes are as high as their words in the fonts of a computer, so each would choose for itself. In a
 * room all take the choices of whoever has applied the theme.
 */
import type { Color, SlideModel, TextRun } from "../../model/index.ts";
import type { PptxArchive } from "../../reader/index.ts";
import type { RunOnGround } from "../../render/grounds.ts";
import { chartPartsOf, chooseChartColors, paintChart } from "./chart-words.ts";
import type { Page } from "./pages-seen.ts";
import { type paintWords, runsIn } from "./paint-words.ts";
import { chooseWordColors, type PlacedColors, type Seen } from "./word-colors.ts";

export interface ThemeChoices {
  /** The paths of the slides, layouts and masters that stay light or dark as they are. */
  readonly kept: readonly string[];
  /** By the path of a page or chart. */
  readonly colors: Readonly<Record<string, PlacedColors>>;
}

/** The colours that words of a page and its charts need, as it was seen before and now. */
export function chooseColors(
  page: SlideModel,
  was: Page,
  now: Page,
  theme: readonly Color[],
): ThemeChoices["colors"] {
  const places = new Map(runsIn(page.elements).map((run, place) => [run, place]));
  const own = Array.from(colorsFor(page, now.words, was.words, theme), ([run, color]) => [
    places.get(run),
    color,
  ]);
  const all = [
    [page.path, Object.fromEntries(own)] as const,
    ...Array.from(
      now.charts,
      ([path, words]) => [path, chooseChartColors(was.charts.get(path), words, theme)] as const,
    ),
  ];
  return Object.fromEntries(all.filter(([, colors]) => Object.keys(colors).length > 0));
}

/** Gives the words of a page and its charts their colours. True when the page has to be read again. */
export function paintPage(
  archive: PptxArchive,
  page: SlideModel,
  colors: ThemeChoices["colors"],
  paint: typeof paintWords,
): boolean {
  const placed = colors[page.path] ?? {};
  const words = runsIn(page.elements).flatMap((run, place): [TextRun, Color][] => {
    const color = placed[place];
    return color ? [[run, color]] : [];
  });
  const isPaintedOver = words.length > 0 && paint(archive, page, new Map(words));
  const charts = chartPartsOf(archive, page).filter(([, path]) => colors[path]);
  for (const [, path] of charts) paintChart(archive, path, colors[path] ?? {});
  return isPaintedOver || charts.length > 0;
}

/** The colours of their own that some words of a page need now. */
function colorsFor(
  page: SlideModel,
  now: readonly RunOnGround[],
  before: readonly RunOnGround[],
  theme: readonly Color[],
): Map<TextRun, Color> {
  if (now.length !== before.length) return new Map();
  const seen = ({ run, grounds }: RunOnGround): Seen => ({
    color: run.color ?? "#000000",
    grounds,
  });
  const words = now.map((one, i) => ({
    now: seen(one),
    was: seen(before[i] as RunOnGround),
    isMarked: !one.run.colorInherited,
    text: one.text,
  }));
  const chosen = chooseWordColors(words, theme);
  // Where a diagram names no colour, programs differ: some take that of the theme's words, others what shows here.
  const inDiagrams = runsIn(page.elements.filter(({ type }) => type === "passthrough"));
  const unnamed = new Set(inDiagrams.filter(run => run.colorInherited));
  return new Map(
    now.flatMap(({ run }, i): [TextRun, Color][] => {
      const color = chosen[i];
      const shown = [words[i]?.now.color, ...(unnamed.has(run) ? [theme[0]] : [])];
      return color && shown.some(one => one !== color) ? [[run, color]] : [];
    }),
  );
}
