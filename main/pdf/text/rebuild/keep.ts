/** Which text objects an edit leaves untouched: they keep their own glyphs, and are only moved. */
import type { PdfColour, PdfTextEdit } from "../../../../bridge/records/pdf.ts";
import { commonEnds, findUnits, foldMap, originsOf } from "../fold.ts";
import type { PageCharacter, PageTextObject } from "../objects.ts";
import { orderedLike } from "../order.ts";
import { wsEditClamp } from "../splice.ts";
import { overridesFont, type StylePlan } from "./styles.ts";

interface Geometry {
  /** Its width on the page, and where its first character stands. */
  readonly advW: number;
  readonly origX: number;
  readonly origY: number;
}

export interface KeepRun extends Geometry {
  readonly src: PageTextObject;
  /** Its span in the final text. */
  readonly startK: number;
  readonly endK: number;
  /** To paint it with. */
  readonly color: PdfColour | undefined;
}

export function keepRunsFor(
  characters: readonly PageCharacter[],
  matches: readonly PageTextObject[],
  text: string,
  plan: StylePlan | undefined,
  edit: PdfTextEdit,
): KeepRun[] {
  const objects = orderedLike(matches, text).map(src => ({ src, units: foldMap(src.text).units }));
  const source = objects.flatMap(({ units }) => units);
  const final = foldMap(text);
  const placeOf = untouchedUnits(source, final.units, edit);
  const charactersOf = Map.groupBy(characters, character => character.obj);

  const runs: KeepRun[] = [];
  let next = 0;
  for (const { src, units } of objects) {
    const first = next;
    next += units.length;
    const geometry = geometryOf(src, charactersOf.get(src.obj) ?? []);
    const place = placeOf.get(first);
    if (!geometry || place === undefined) continue;
    if (units.some((_, i) => placeOf.get(first + i) !== place + i)) continue;
    const [startK, endK] = [final.startOf(place), final.endOf(place + units.length - 1)];
    if (startK < (runs.at(-1)?.endK ?? 0) || text.slice(startK, endK).includes("\n")) continue;
    const styles = plan?.slice(startK, endK) ?? [];
    const color = edit.newColor ?? styles[0]?.color;
    const isOfOneColour =
      edit.newColor || styles.every(style => String(style?.color) === String(color));
    if (isOfOneColour && !styles.some(overridesFont))
      runs.push({ src, startK, endK, color, ...geometry });
  }
  return runs;
}

/** Where in the final text the units stand that an edit has left alone. */
function untouchedUnits(source: string[], final: string[], { oldText, newText }: PdfTextEdit) {
  const places = new Map(
    originsOf(source, final).flatMap(({ unit, isNew }, place) => (isNew ? [] : [[unit, place]])),
  );
  const clamp = wsEditClamp(oldText, newText);
  const old = foldMap(oldText).units;
  const at = old.length === source.length ? 0 : findUnits(source, old);
  if (!clamp || at < 0) return places;
  const { head, tail } = commonEnds(source, final);
  const [beside, after] = [at, source.length - at - old.length];
  const limited = (length: number, limit: number | null, offset: number) =>
    limit === null ? length : Math.min(length, Math.max(0, offset + limit));
  const [kept, resumed] = [limited(head, clamp.headNS, beside), limited(tail, clamp.tailNS, after)];
  for (let unit = kept; unit < head; unit++) places.delete(unit);
  for (let unit = source.length - tail; unit < source.length - resumed; unit++) places.delete(unit);
  return places;
}

/** Spaces at its ends lie outside its span, so they are no part of its width. */
function geometryOf({ text }: PageTextObject, all: readonly PageCharacter[]): Geometry | undefined {
  // The engine may count a letter of a formula as two.
  const lengths = [text, text.trimEnd()].flatMap(form => [form.length, [...form].length]);
  if (!lengths.includes(all.length)) return undefined;
  const isInk = (character: PageCharacter) => character.text.trim() !== "";
  const inked = all.slice(all.findIndex(isInk), all.findLastIndex(isInk) + 1);
  const [first, last] = [inked[0]?.origin, inked.at(-1)];
  if (!first || !last?.origin || last.width === undefined || last.origin[0] < first[0])
    return undefined;
  // From end to end: kerning, and gaps that stand for spaces, belong to it.
  return { advW: last.origin[0] + last.width - first[0], origX: first[0], origY: first[1] };
}
