/*
 * Works out the colour schemes a deck offers for its charts, and turns a chosen key back into
 * colours. chartColorSchemes builds the list from the theme's accents; colorsOfScheme builds that
 * list again to search it, then falls back to the fixed presets. What a key gives therefore
 * depends on the theme at the moment of asking.
 */
import type { ChartColorScheme } from "../../../bridge/records/slides-edits.ts";
import { hexColor } from "../../common/hex-color.ts";
import { lookup } from "../../common/values.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { slidesMessage } from "../messages/index.ts";
import { themeOf } from "../session/theme.ts";

const DEFAULT_ACCENTS = ["#4472C4", "#ED7D31", "#A5A5A5", "#FFC000", "#5B9BD5", "#70AD47"];

/** Not offered, but understood. */
const CHART_SCHEME_PRESETS = {
  blue: ["#2E75B6", "#4472C4", "#5B9BD5", "#70AD47", "#ED7D31"],
  warm: ["#ED7D31", "#FFC000", "#FF0000", "#C55A11", "#833C00"],
  cool: ["#0070C0", "#00B0F0", "#00B0A0", "#7030A0", "#2E75B6"],
  mono: ["#404040", "#666666", "#888888", "#AAAAAA", "#CCCCCC"],
};

/** The colours that a deck's theme offers for the series of a chart. */
export function chartColorSchemes(opened: OpenedDeck): ChartColorScheme[] {
  const colors = themeOf(opened)?.colors;
  // Missing accents are dropped and the rest close up, so mono-accent2 is the second accent found.
  // With fewer than three, all six defaults step in.
  const own = DEFAULT_ACCENTS.flatMap((_, i) => colors?.[`accent${i + 1}`] ?? []);
  const accents = own.length >= 3 ? own : DEFAULT_ACCENTS;
  const turned = [...accents.slice(3), ...accents.slice(0, 3)];
  return [
    { key: "default", label: slidesMessage("schemeThemeDefault"), colors: [] },
    { key: "colorful", label: slidesMessage("schemeColorful"), colors: accents },
    { key: "colorful2", label: slidesMessage("schemeColorful2"), colors: turned },
    ...accents.map((accent, i) => ({
      key: `mono-accent${i + 1}`,
      label: slidesMessage("schemeMono", { n: i + 1 }),
      colors: [
        mixHexColor(accent, 0, 0.25),
        accent,
        ...[0.25, 0.45, 0.65].map(share => mixHexColor(accent, 255, share)),
      ],
    })),
  ];
}

/** Nothing for an unknown key. */
export function colorsOfScheme(opened: OpenedDeck, key: string): string[] | undefined {
  const offered = chartColorSchemes(opened).find(scheme => scheme.key === key);
  // The "default" scheme gives its empty list here, not undefined, which keeps it distinct from an
  // unknown key.
  return offered?.colors ?? lookup(CHART_SCHEME_PRESETS, key);
}

/** Moves every channel by a share of its way to 0 or 255. */
function mixHexColor(color: string, target: number, share: number): string {
  const digits = /^#?([\da-f]{6})$/i.exec(color)?.[1];
  if (!digits) return color;
  const channels = [...Buffer.from(digits, "hex")];
  // A quarter of the way to 0 takes #4472C4 from 68, 114, 196 to 51, 85.5, 147, which ends as
  // #335693.
  return hexColor(channels.map(value => value + (target - value) * share)).toUpperCase();
}
