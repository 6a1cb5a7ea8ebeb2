import { foldFontName } from "../../common/fonts/index.ts";
import { fontForWords, vietnameseText } from "../../common/fonts/vietnamese-fonts.ts";
import {
  FontFileMetrics,
  type FontMetricsProvider,
  type FontStyle,
  type MetricsFace,
} from "../render/metrics.ts";
import type { ComplexScripts } from "./complex-scripts.ts";
import { metricsFace } from "./parsed-font.ts";
import type { PrivateFaces } from "./private-faces.ts";
import type { FontRequest, FontResolver, ResolvedFont } from "./resolver.ts";

const REGULAR = { bold: false, italic: false };
const MOST_WIDTHS = 50_000;

interface Entry {
  face: MetricsFace;
  family: string;
  substituted?: true;
}

/** Measures with the faces that the resolver finds, and notes those that a page will need. */
export function createFontMetrics(
  resolver: FontResolver,
  scripts: ComplexScripts,
  privateFaces: PrivateFaces,
): Required<FontMetricsProvider> {
  const byKey = new Map<string, Entry | undefined>();
  // The words of a run come one after the other, with one style record.
  let last: { style: FontStyle; entry: Entry | undefined } | undefined;

  function entryOf(style: FontStyle): Entry | undefined {
    if (last?.style === style) return last.entry;
    const { fontFamily, bold, italic, substScript = "" } = style;
    const entry = byKey.getOrInsertComputed(
      `${fontFamily}|${Number(bold)}${Number(italic)}|${substScript}`,
      () => {
        const resolved = resolver.resolve(style);
        const made = resolved && !resolved.substituted ? undefined : madeInPlace(style);
        if (made) return made;
        const found = resolved && handToPage(resolved, style);
        return (
          found && {
            face: metricsFace(found.font, found.family, bold),
            family: found.family,
            substituted: found.substituted,
          }
        );
      },
    );
    last = { style, entry };
    return entry;
  }

  /**
   * For a font from before Unicode that the computer lacks, a page gets one that shows the same letters: of the family
   * that looks like it, or of the one that comes with the application.
   */
  function madeInPlace(request: FontRequest): Entry | undefined {
    const { fontFamily: family, bold } = request;
    const like = fontForWords(family)?.font;
    const [own, ours] = [like, "Carlito"].map(
      fontFamily => fontFamily && resolver.resolve({ ...request, fontFamily }),
    );
    const found = own && !own.substituted ? own : ours;
    if (!like || !found) return undefined;
    privateFaces.addMade(family, request);
    const face = metricsFace(found.font, found.family, bold);
    const shown = (text: string) => vietnameseText(text, family);
    return {
      face: {
        ...face,
        charToGlyphIndex: character => face.charToGlyphIndex?.(shown(character)) ?? 0,
        getAdvanceWidth: (text, ...look) => face.getAdvanceWidth(shown(text), ...look),
      },
      family,
      substituted: true,
    };
  }

  /** Gives the font under the name by which a page will know it. */
  function handToPage(found: ResolvedFont, request: FontRequest): ResolvedFont {
    if (resolver.isPrivate(found.path)) {
      const regular = resolver.resolve({ ...request, ...REGULAR });
      // For a style without a face of its own the page slants or thickens the regular one.
      privateFaces.add(
        found,
        regular?.path === found.path && regular.offset === found.offset ? REGULAR : request,
      );
      return found;
    }
    // A page cannot choose a weight such as "W6" by the family's name.
    const weight = /w\d$/.exec(foldFontName(request.fontFamily))?.[0];
    if (!weight) return found;
    const named = foldFontName(found.family).endsWith(weight)
      ? found
      : { ...found, family: `${found.family} ${weight.toUpperCase()}` };
    privateFaces.add(named, request);
    return named;
  }

  const files = new FontFileMetrics(style => entryOf(style)?.face);
  const widthOf = rememberingWidths(files);
  return {
    metrics: style => files.metrics(style),
    measure: (text, style) => scripts.measure(text, style) ?? widthOf(text, style),
    displayFamily: (style, text = "") =>
      scripts.familyOf(text) ?? entryOf(style)?.family ?? style.fontFamily,
    substituted: style => entryOf(style)?.substituted ?? false,
  };
}

/** Every edit lays out its whole slide again, with nearly all of its words as they were. */
function rememberingWidths(files: FontFileMetrics): FontMetricsProvider["measure"] {
  const byFont = new Map<string, Map<string, number>>();
  let last: { style: FontStyle; widths: Map<string, number> } | undefined;
  let count = 0;
  return (text, style) => {
    if (last?.style !== style) {
      if (count > MOST_WIDTHS) {
        byFont.clear();
        count = 0;
      }
      const { fontFamily, fontSizePx, bold, italic, substScript, kerning } = style;
      const key = `${fontFamily}|${fontSizePx}|${bold}|${italic}|${substScript}|${kerning}`;
      last = { style, widths: byFont.getOrInsertComputed(key, () => new Map()) };
    }
    let width = last.widths.get(text);
    if (width === undefined) {
      width = files.measure(text, style);
      last.widths.set(text, width);
      count++;
    }
    return width;
  };
}
