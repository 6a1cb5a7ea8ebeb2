/** Which style each character of a rebuilt text gets. */
import type { CharStyle, PdfColour, PdfTextEdit } from "../../../../bridge/records/pdf.ts";
import { colourOf } from "../../engine/objects.ts";
import { findUnits, foldMap, isBlank } from "../fold.ts";
import type { PageTextObject } from "../objects.ts";
import { sourcesOf } from "../order.ts";

/** Besides what the user has chosen, the font and the size that the file has in the character's place. */
export type PlannedStyle = CharStyle & { readonly source?: number; readonly sourceSize?: number };
/** One entry for each UTF-16 unit of the final text. */
export type StylePlan = readonly (PlannedStyle | undefined)[];

export function changesFace({ newFontSize, newFont, newBold, newItalic }: PdfTextEdit): boolean {
  return Boolean(newFontSize || newFont || newBold || newItalic);
}

export function overridesFont({ font, size, bold, italic }: CharStyle = {}): boolean {
  return [font, size, bold, italic].some(value => value !== undefined);
}

/** The styles that the user gave to stretches of the new text. */
export function plannedCharStyles(edit: PdfTextEdit, text: string): StylePlan | undefined {
  const runs = edit.styleRuns ?? edit.colorRuns ?? [];
  const [given, final] = [foldMap(edit.newText), foldMap(text)];
  const at = findUnits(final.units, given.units);
  if (at < 0) return undefined;
  const plan = new Array<CharStyle | undefined>(text.length).fill(undefined);
  for (const unit of given.units.keys()) {
    const offset = given.startOf(unit);
    const run = runs.find(({ start, end }) => start <= offset && offset < end);
    if (!run) continue;
    const { start, end, ...style } = run;
    plan.fill(style, final.startOf(at + unit), final.endOf(at + unit));
  }
  return spreadOverSpaces(plan, text);
}

/** When the objects differ in colour: for each character, that of the object which it comes from. */
export function sourceColorRuns(
  matches: readonly PageTextObject[],
  text: string,
): (PdfColour | undefined)[] | undefined {
  const coloured = matches.map(object => ({ ...object, colour: colourOf(object.obj) }));
  if (new Set(coloured.flatMap(({ colour }) => colour?.join() ?? [])).size < 2) return undefined;
  const final = foldMap(text);
  const colours = new Array<PdfColour | undefined>(text.length).fill(undefined);
  for (const [unit, source] of sourcesOf(coloured, text).entries()) {
    colours.fill(source.colour, final.startOf(unit), final.endOf(unit));
  }
  return colours.some(Boolean) ? colours : undefined;
}

/** A planned style wins, and takes the old colour when it names none. */
export function mergeCharStyles(
  colours: readonly (PdfColour | undefined)[] | undefined,
  planned: StylePlan | undefined,
  text: string,
): StylePlan | undefined {
  const plan = Array.from({ length: text.length }, (_, i) => {
    const color = planned?.[i]?.color ?? colours?.[i];
    return color ? { ...planned?.[i], color } : planned?.[i];
  });
  return spreadOverSpaces(plan, text);
}

/** A word that is corrected in the bold part of a line stays bold, and one in a smaller part small. */
export function withSourceLooks(
  plan: StylePlan | undefined,
  matches: readonly PageTextObject[],
  text: string,
  sizeOf: (object: PageTextObject) => number,
): StylePlan | undefined {
  if (new Set(matches.map(one => `${one.font} ${sizeOf(one)}`)).size < 2) return plan;
  const final = foldMap(text);
  // A blank has the style of the word before it. With one of its own it would be left out between two objects.
  const styles = Array.from({ length: text.length }, (_, i) =>
    isBlank(text[i] ?? "") ? undefined : plan?.[i],
  );
  for (const [unit, object] of sourcesOf(matches, text).entries()) {
    for (let i = final.startOf(unit); i < final.endOf(unit); i++)
      styles[i] = { ...styles[i], source: object.font, sourceSize: sizeOf(object) };
  }
  return spreadOverSpaces(styles, text);
}

function spreadOverSpaces(plan: (PlannedStyle | undefined)[], text: string): StylePlan | undefined {
  for (const { index } of text.matchAll(/[^\S\n]/g)) plan[index] ??= plan[index - 1];
  return plan.some(Boolean) ? plan : undefined;
}

export interface LinePiece {
  readonly text: string;
  readonly style: PlannedStyle | undefined;
  /** Its advance from the line's start. */
  readonly xPt: number;
}
export type WidthOf = (character: string, style: PlannedStyle | undefined) => number | undefined;

const keyOf = ({ color, font, size, bold, italic, source, sourceSize }: PlannedStyle = {}) =>
  [color, font, size, bold, italic, source, sourceSize].join("|");

/** A line cut into stretches of one style; one plain stretch when a width is unknown. */
export function styleRunsOf(
  line: string,
  plan: StylePlan | undefined,
  widthOf: WidthOf,
): LinePiece[] {
  const pieces: { text: string; style: PlannedStyle | undefined; xPt: number }[] = [];
  let offset = 0;
  let xPt = 0;
  for (const character of line) {
    const style = plan?.[offset];
    const last = pieces.at(-1);
    if (last && keyOf(last.style) === keyOf(style)) last.text += character;
    else pieces.push({ text: character, style, xPt });
    offset += character.length;
    xPt += widthOf(character, style) ?? Number.NaN;
  }
  return pieces.length > 1 && Number.isNaN(xPt)
    ? [{ text: line, style: undefined, xPt: 0 }]
    : pieces;
}
