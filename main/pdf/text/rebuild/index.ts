/** Sets an edited text in new text objects with embedded fonts, around the old ones that can stay. */
import type { CharStyle, PdfTextEdit } from "../../../../bridge/records/pdf.ts";
import { clamp } from "../../../common/values.ts";
import type { OpenPage } from "../../engine/documents.ts";
import {
  deleteObject,
  fillColourOf,
  matrixOf,
  objectHandles,
  type Rgba,
} from "../../engine/objects.ts";
import { engine, readNumbers } from "../../engine/pdfium.ts";
import type { EditFonts } from "../../fonts/choose.ts";
import type { Matrix } from "../../geometry.ts";
import { isBlank, norm } from "../fold.ts";
import {
  createTextObjects,
  type NewText,
  type PageCharacter,
  type PageTextObject,
  requireNamed,
} from "../objects.ts";
import { boundsUnion, joinTexts, leftToRight } from "../order.ts";
import { isFarFrom, shownSize } from "../shown-size.ts";
import { type KeepRun, keepRunsFor } from "./keep.ts";
import { type Layout, layoutAround, plainLayout, type Setting } from "./layout.ts";
import {
  changesFace,
  mergeCharStyles,
  type PlannedStyle,
  plannedCharStyles,
  type StylePlan,
  sourceColorRuns,
  withSourceLooks,
} from "./styles.ts";

export interface Rebuild extends OpenPage {
  readonly edit: PdfTextEdit;
  /**
   * At least one, since the first serves as the base when all are blank.
   */
  readonly matches: readonly PageTextObject[];
  /** What the objects must show together. */
  readonly text: string;
  /**
   * Taken before the page changes. An object whose characters are missing here or do not fit its
   * text cannot be kept and is drawn anew.
   */
  readonly characters: readonly PageCharacter[];
  readonly fonts: EditFonts;
}

type FontOf = (style: PlannedStyle | undefined) => number;

const isInked = ({ text }: PageTextObject) => !isBlank(text);

/** When it fails, the page is as it was. */
export async function rebuildTextObjects(rebuild: Rebuild): Promise<void> {
  const { edit, matches, text } = rebuild;
  // The leftmost object that shows something lends its matrix, size and colour; a blank one may
  // carry a look that nobody sees.
  const base = (leftToRight(matches).find(isInked) ?? matches[0]) as PageTextObject;
  const { matrix, sizeOf, sizeIn, colour } = lookOf(base, matches, edit);
  const colours = edit.newColor ? undefined : sourceColorRuns(matches, text);
  const styles = mergeCharStyles(colours, plannedCharStyles(edit, text), text);
  const plan = withSourceLooks(styles, matches, text, sizeIn);
  // Built anew for each set of fonts, because the widths depend on them.
  const settingWith = (fontOf: FontOf): Setting => ({
    text,
    plan,
    matrix,
    sizeOf,
    leading: edit.lineLeading ?? 1.2 * sizeOf(undefined),
    lineXOffsets: edit.lineXOffsets ?? [],
    widthOf: (character, style) => glyphWidth(fontOf(style), character, sizeOf(style)),
  });

  // Kept objects are only shifted, so they cannot take on another face, and the layout around them
  // needs upright text.
  const canKeep = !changesFace(edit) && isUpright(matrix);
  const runs = canKeep ? keepRunsFor(rebuild.characters, matches, text, plan, edit) : [];
  let fontOf = await loadFonts(rebuild, base, plan, runs);
  let layout = runs.length ? layoutAround(settingWith(fontOf), runs) : undefined;
  // The first fonts hold only what lay outside the runs. When no layout around the runs is
  // possible, the whole text is drawn and needs all its letters.
  if (!layout && runs.length) fontOf = await loadFonts(rebuild, base, plan, []);
  const isLine = canKeep && !edit.origin && !text.includes("\n");
  // Beside kept objects nothing is stretched, or old and new glyphs would differ in width.
  const stretch = layout || !isLine ? 1 : stretchOf(matches, edit, settingWith(fontOf));
  const [a, b, c, d, ...start] = matrix;
  // Only the horizontal axis is scaled, so the letters keep their height.
  const axes = [a * stretch, b * stretch, c, d] as const;
  layout ??= plainLayout({ ...settingWith(fontOf), matrix: [...axes, ...start] });

  const kept = new Set(layout.moved.map(({ run }) => run.src));
  const replaced = matches.filter(object => !kept.has(object));
  // Must come before anything is created or deleted, so that a refusal leaves the page untouched.
  requireNamed(replaced, rebuild.characters);
  const texts = layout.drawn.map(
    ({ text, style, at }): NewText => ({
      text,
      font: fontOf(style),
      size: sizeOf(style),
      matrix: [...axes, ...at],
      colour: style?.color ? [...style.color, 255] : colour,
    }),
  );
  // The new objects go in while the old ones are still there, since their places are found from
  // the old ones' positions.
  putIn(rebuild, layout, createTextObjects(rebuild.document, texts));
  for (const { obj } of replaced) deleteObject(rebuild.page, obj);
}

/** A line in another font keeps its measure, or it would run into what stands beside it. */
function stretchOf(
  matches: readonly PageTextObject[],
  { oldText }: PdfTextEdit,
  { matrix: [scale], text, widthOf }: Setting,
): number {
  const shown = joinTexts(matches);
  // The engine's text may lack blanks that the user's has, and they count for the width. If the
  // objects hold more than the old text, their own text is measured.
  const old = norm(shown) === norm(oldText) ? oldText : shown;
  // The font has only the letters of the new text.
  const widths = [...old].flatMap(letter =>
    text.includes(letter) ? (widthOf(letter, undefined) ?? []) : [],
  );
  // The mean width of the letters that can be measured stands for all. If two of four letters
  // measure 5 and 7, the line counts as 24, and a drawn width of 21.6 at scale 1 gives 0.9.
  const width = (widths.reduce((sum, one) => sum + one, 0) / widths.length) * [...old].length;
  const [left, , right] = boundsUnion(matches);
  // If no letter can be measured the quotient is not a number, and the line stays unstretched.
  return clamp((right - left) / (width * scale) || 1, 0.75, 1.1);
}

function lookOf(base: PageTextObject, matches: readonly PageTextObject[], edit: PdfTextEdit) {
  const { matrix, size } = standOf(base, matches, edit);
  // The user means points on the page, and many files enlarge their text by its matrix.
  const scale = scaleOf(matrix);
  // A character's own size goes before the one for the whole edit, and both are divided by the
  // matrix's scale: 12 points at scale 2 are stored as 6. The source size is already in these
  // units.
  const sizeOf = (style: PlannedStyle | undefined) => {
    const wanted = [style?.size, edit.newFontSize].find(size => size && size > 0);
    return wanted ? wanted / scale : (style?.sourceSize ?? size);
  };
  /** What is typed beside a raised or lowered letter is as large as the line. */
  const sizeIn = ({ obj }: PageTextObject) => {
    const own = matrixOf(obj);
    // Level means upright and on the base's line, within a twentieth of the text's height.
    const isLevel =
      [own, matrix].every(isUpright) && Math.abs(own[5] - matrix[5]) < 0.05 * size * scale;
    // Converted to the base's matrix, under which the new text is drawn: a stored 10 at scale 2 is
    // 20 where the base has scale 1.
    const shown = (storedSizeOf(obj) * scaleOf(own)) / scale;
    return isLevel && shown && !isFarFrom(shown, size) ? shown : size;
  };
  const [r = 0, g = 0, b = 0, alpha] = edit.newColor ?? fillColourOf(base.obj) ?? [];
  return { matrix, sizeOf, sizeIn, colour: [r, g, b, alpha || 255] satisfies Rgba as Rgba };
}

const storedSizeOf = (obj: number) =>
  readNumbers<[number]>("float", 1, at => engine.FPDFTextObj_GetFontSize(obj, at(0)))?.[0] ?? 0;

/**
 * The length of the vertical axis, which also holds for turned text; 1 in place of 0 keeps the
 * divisions possible.
 */
const scaleOf = ([, , c, d]: Matrix) => Math.hypot(c, d) || 1;

/** Where the text stands, and its size there. A font made of drawings may count in its own units, and downwards. */
function standOf(
  { obj }: PageTextObject,
  matches: readonly PageTextObject[],
  edit: PdfTextEdit,
): { matrix: Matrix; size: number } {
  const matrix: Matrix = edit.origin ? [1, 0, 0, 1, ...edit.origin] : matrixOf(obj);
  // A stored size means something only with its own matrix, so a text with a new origin takes the
  // size of the edit.
  const size = (!edit.origin && storedSizeOf(obj)) || edit.fontSize;
  const [longest] = matches.toSorted((one, other) => other.text.length - one.text.length);
  const shown = longest && shownSize(longest);
  if (!shown || !isFarFrom(size * scaleOf(matrix), shown)) return { matrix, size };
  const [a, b, c, d, ...place] = matrix;
  // Turned upwards, with a size that gives the measured height again: 12 shown at scale 2 becomes
  // 6.
  return { matrix: [a, b, c, Math.abs(d), ...place], size: shown / scaleOf(matrix) };
}

function isUpright([a, b, c, d]: Matrix): boolean {
  // Turned, slanted and mirrored text all fail here.
  return Math.abs(b) <= 0.0001 && Math.abs(c) <= 0.0001 && a > 0 && d > 0;
}

function glyphWidth(font: number, character: string, size: number): number | undefined {
  const code = character.codePointAt(0) ?? 0;
  return readNumbers<[number]>("float", 1, at =>
    engine.FPDFFont_GetGlyphWidth(font, code, size, at(0)),
  )?.[0];
}

/** One font for each face in the text, cut down to what the kept objects leave to be drawn. */
async function loadFonts(
  { document, edit, text, fonts }: Rebuild,
  base: PageTextObject,
  plan: StylePlan | undefined,
  runs: readonly KeepRun[],
): Promise<FontOf> {
  // An explicit false in a character's style overrides a true for the whole edit.
  const wishOf = (style: CharStyle | undefined) => ({
    newFont: style?.font ?? edit.newFont,
    newBold: style?.bold ?? edit.newBold ?? false,
    newItalic: style?.italic ?? edit.newItalic ?? false,
  });
  const keyOf = (style: PlannedStyle | undefined) =>
    [...Object.values(wishOf(style)), style?.source].join("|");
  // Offsets inside kept runs need no letters, since those objects go on using their own fonts.
  const offsets = Array.from({ length: text.length }, (_, offset) => offset).filter(
    offset => !runs.some(({ startK, endK }) => startK <= offset && offset < endK),
  );
  const handles = new Map<string, number>();
  for (const [key, places] of Map.groupBy(offsets, offset => keyOf(plan?.[offset]))) {
    const drawn = places.map(offset => text[offset]).join("");
    const style = plan?.[places[0] ?? 0];
    const source = style?.source ?? base.font;
    // A font is not asked for with blanks alone; the "x" gives it one letter that shows.
    const shown = isBlank(drawn) ? `x${drawn}` : drawn;
    handles.set(key, await fonts.load(document, source, wishOf(style), shown));
  }
  // A style that has no font of its own falls back to the first one loaded, and to 0 when the runs
  // left nothing to draw.
  return style => handles.get(keyOf(style)) ?? handles.values().next().value ?? 0;
}

/** The new objects go to the old ones' place in the page's order, so that text is read and stacked as before. */
function putIn({ page, matches }: Rebuild, { drawn, moved }: Layout, made: number[]): void {
  for (const { run, by } of moved) {
    engine.FPDFPageObj_Transform(run.src.obj, 1, 0, 0, 1, ...by);
    if (run.color) engine.FPDFPageObj_SetFillColor(run.src.obj, ...run.color, 255);
  }
  // Read once, before any insertion, so all places refer to the old order.
  const order = objectHandles(page);
  const first = Math.min(...matches.map(({ obj }) => order.indexOf(obj)));
  const placeOf = (after: KeepRun | undefined) =>
    after ? order.indexOf(after.src.obj) + 1 : first;
  const placed = made.map((obj, index) => ({ obj, place: placeOf(drawn[index]?.after) }));
  // Inserting from the back keeps the places in front valid. Reversing after a stable sort also
  // handles equal places: for A and B at 3, B goes in first and A then pushes it back, which
  // leaves A before B.
  for (const { obj, place } of placed.sort((a, b) => a.place - b.place).reverse()) {
    if (!engine.FPDFPage_InsertObjectAtIndex(page, obj, place)) {
      throw new Error("FPDFPage_InsertObjectAtIndex failed");
    }
  }
}
