/*
 * Stretches the runs of one line to fill the room that is left. Lines with usable spaces are cut
 * into words and widened there; those without, or with a run marked `rtl`, are spread between
 * characters. Either way each run moves right by what was added before it, so runs must come in
 * the order in which they stand.
 */
import { sum } from "../../../common/values.ts";
import type { FontMetricsProvider } from "../metrics.ts";
import type { LineRun } from "../scene/index.ts";
import { characterCount } from "./characters.ts";

/** The runs of a line spread over `slack` more pixels: at its spaces, or else between all characters. */
export function justify(runs: LineRun[], slack: number, metrics: FontMetricsProvider): LineRun[] {
  if (slack <= 0) return runs;
  // Spaces at the end of the line do not count: "a b " has one to widen, not two.
  const spaces =
    sum(runs.map(({ text }) => text.split(" ").length - 1)) - trailingSpaces(runs.at(-1)?.text);
  if (spaces > 0 && !runs.some(run => run.rtl))
    return widenSpaces(runs, slack / spaces, spaces, metrics);
  // Five characters have four gaps, so 20 pixels of slack give 5 to each.
  const characters = sum(runs.map(({ text }) => characterCount(text)));
  return characters > 1 ? spreadCharacters(runs, slack / (characters - 1)) : runs;
}

function trailingSpaces(text = ""): number {
  let count = 0;
  while (text[text.length - 1 - count] === " ") count++;
  return count;
}

function widenSpaces(runs: LineRun[], extra: number, spaces: number, metrics: FontMetricsProvider) {
  let widened = 0;
  return runs.flatMap(run => {
    let x = run.x + widened * extra;
    // Once the counted spaces are used up, a run is only moved, which leaves the spaces at the
    // line's end as they were.
    if (widened === spaces || !run.text.includes(" ")) return { ...run, x };
    return tokensOf(run, metrics).map(({ text, width }) => {
      const count = Math.min(trailingSpaces(text), spaces - widened);
      const token = { ...run, text, x, widthPx: width + count * extra };
      widened += count;
      x += token.widthPx;
      return token;
    });
  });
}

/** A run's words, each with the spaces after it, in widths that add up to the run's. */
function tokensOf(run: LineRun, metrics: FontMetricsProvider): { text: string; width: number }[] {
  const { fontFamily, fontSizePx, bold, italic, letterSpacingPx = 0 } = run;
  const tokens = (run.text.match(/[^ ]+ *| +/g) ?? []).map(text => {
    const letters = metrics.measure(text, { fontFamily, fontSizePx, bold, italic });
    return { text, width: letters + letterSpacingPx * characterCount(text) };
  });
  // Words measured alone may not add up to the whole run: if they give 40 and the run is 50 wide,
  // each is scaled by 1.25.
  const factor = run.widthPx / (sum(tokens.map(({ width }) => width)) || 1);
  return tokens.map(({ text, width }) => ({ text, width: width * factor }));
}

function spreadCharacters(runs: LineRun[], extra: number): LineRun[] {
  let before = 0;
  return runs.map(run => {
    const count = characterCount(run.text);
    const x = run.x + extra * before;
    before += count;
    return { ...run, x, widthPx: run.widthPx + extra * count, justifyExtraPx: extra };
  });
}
