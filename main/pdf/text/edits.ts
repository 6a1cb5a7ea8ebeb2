/** Changing, moving and deleting the text that a page holds. */
import type { PdfEditSkip, PdfTextEdit, TextEditCheck } from "../../../bridge/records/pdf.ts";
import {
  hasPage,
  type OpenPage,
  withDocument,
  withPage,
  withTextPage,
} from "../engine/documents.ts";
import { colourOf, deleteObject } from "../engine/objects.ts";
import { byPage, type PagePass, pagePass } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine } from "../engine/pdfium.ts";
import { EditFonts } from "../fonts/choose.ts";
import { grown } from "../geometry.ts";
import { isBlank, norm } from "./fold.ts";
import { type Located, locateTextEdit, type TextEditMatch } from "./locate.ts";
import {
  listCharacters,
  listTextObjects,
  type PageCharacter,
  type PageTextObject,
  requireNamed,
  setText,
} from "./objects.ts";
import { boundsUnion, joinTexts, readingOrder } from "./order.ts";
import { rebuildTextObjects } from "./rebuild/index.ts";
import { changesFace, sourceColorRuns } from "./rebuild/styles.ts";

type Found = Located<PageTextObject>;

/** An edit that cannot be applied is skipped. */
export async function applyTextEdits(
  file: PdfFile,
  edits: readonly PdfTextEdit[],
): Promise<{ file: PdfFile; skipped: PdfEditSkip[] }> {
  // The fonts outlive the single pages: changeTexts closes them after each page, and mend works on
  // the file that the whole pass gave.
  const fonts = new EditFonts();
  const passed = await pagePass(file, edits, pass => changeTexts(pass, fonts));
  return {
    file: await fonts.mend(passed.file),
    skipped: passed.skipped.map(({ edit: { pageIndex, oldText }, why }) => ({
      pageIndex,
      oldText,
      ...why,
    })),
  };
}

/** Changes the texts of one page. */
export async function changeTexts(
  pass: PagePass<PdfTextEdit>,
  fonts = new EditFonts(),
): Promise<void> {
  // Both lists are read before the first change, so each edit is judged by the page as it was. The
  // characters are those of the whole page, the objects only those near an edit.
  const { objects, characters } = await withTextPage(pass.page, textPage => ({
    objects: objectsNear(pass.page, textPage, pass.edits),
    characters: listCharacters(textPage),
  }));
  // An object belongs to one edit at most. Of two edits that match the same one, the earlier in
  // the list gets it and the later is skipped.
  const claimed = new Set<PageTextObject>();
  const located: { edit: PdfTextEdit; found: Found }[] = [];
  for (const edit of pass.edits) {
    const found = locate(objects, edit);
    if ("reason" in found) pass.skip(edit, found);
    else if (found.matches.some(object => claimed.has(object))) {
      pass.skip(edit, { reason: "overlaps another pending text edit", code: "TEXT_OVERLAPS" });
    } else {
      for (const object of found.matches) claimed.add(object);
      located.push({
        edit,
        found: { ...found, matches: withSpaces(found.matches, objects, claimed) },
      });
    }
  }
  // Changes run from the highest index down. With edits at 3 and 9, 9 goes first, so deleting or
  // replacing it does not shift object 3.
  const placeOf = ({ matches }: Found) => matches[0]?.index ?? 0;
  for (const { edit, found } of located.sort((a, b) => placeOf(b.found) - placeOf(a.found))) {
    await pass.attempt(edit, () => apply(pass, edit, found, characters, fonts));
  }
  fonts.close();
}

/** A space that is an object of its own has no area, so no search finds it. Left behind, it would cut a word in two. */
function withSpaces(
  matches: PageTextObject[],
  objects: readonly PageTextObject[],
  claimed: Set<PageTextObject>,
): PageTextObject[] {
  // Matches 4 and 6 with a blank object 5 give [4, 6, 5]. A blank at 7 stays outside, and a single
  // match gains nothing, so apply can still take it as `only`.
  const places = matches.map(({ index }) => index);
  const [first, last] = [Math.min(...places), Math.max(...places)];
  const spaces = objects.filter(
    one => isBlank(one.text) && one.index > first && one.index < last && !claimed.has(one),
  );
  for (const space of spaces) claimed.add(space);
  return [...matches, ...spaces];
}

/** No search looks further from an edit's box than this. */
function objectsNear(page: number, textPage: number, edits: readonly PdfTextEdit[]) {
  // The margin is 2.4 at a font size of 12, and 2 at any size up to 10.
  const areas = edits.map(({ rect, fontSize }) => grown(rect, Math.max(2, 0.2 * fontSize)));
  return listTextObjects(page, textPage, ([left, bottom, right, top]) =>
    areas.some(([x0, y0, x1, y1]) => left <= x1 && right >= x0 && bottom <= y1 && top >= y0),
  );
}

/**
 * A move shifts whole objects, so it is refused here when the matches are not the whole block.
 * Other edits may go on with a part.
 */
function locate(objects: PageTextObject[], edit: PdfTextEdit): TextEditMatch<PageTextObject> {
  const found = locateTextEdit(objects, edit);
  if ("reason" in found || found.whole || !edit.translate) return found;
  return { reason: "the text block cannot be moved as one unit", code: "TEXT_NOT_MOVABLE" };
}

async function apply(
  open: OpenPage,
  given: PdfTextEdit,
  { matches, newText, whole }: Found,
  characters: readonly PageCharacter[],
  fonts: EditFonts,
): Promise<void> {
  // Without a whole block the placement is dropped first, so line offsets no longer keep such an
  // edit from the short way through setText.
  const { origin, lineLeading, lineXOffsets, ...unplaced } = given;
  const edit = whole ? given : unplaced;
  const [only] = matches.length === 1 ? matches : [];
  // A move outranks any new text: only the position changes, and newText is not read.
  if (edit.translate) {
    for (const { obj } of matches) engine.FPDFPageObj_Transform(obj, 1, 0, 0, 1, ...edit.translate);
  } else if (isBlank(newText)) {
    for (const { obj } of matches) deleteObject(open.page, obj);
  } else if (only && keepsItsLook(edit) && canShow(only.font, newText.trimEnd(), characters)) {
    requireNamed(matches, characters);
    if (!setText(only.obj, newText.trimEnd())) throw new Error("FPDFText_SetText failed");
  } else {
    await rebuildTextObjects({ ...open, edit, matches, text: newText, characters, fonts });
  }
}

function keepsItsLook(edit: PdfTextEdit): boolean {
  // colorRuns count only where styleRuns is absent, and an empty list counts as no runs.
  const { newColor, styleRuns, colorRuns, lineXOffsets } = edit;
  return !changesFace(edit) && !newColor && !(styleRuns ?? colorRuns)?.length && !lineXOffsets;
}

/**
 * An embedded font holds only what the page draws with it. A gap is no proof that it has a space, nor a ligature that
 * it has the letters, which then share one place.
 */
function canShow(font: number, text: string, characters: readonly PageCharacter[]): boolean {
  // Printable ASCII only. A line break fails too, so text of several lines is rebuilt.
  if (!/^[ -~]*$/.test(text)) return false;
  const real = characters.filter(character => character.font === font && !character.isGenerated);
  const sharesPlace = (a: PageCharacter, b: PageCharacter | undefined) =>
    a.obj === b?.obj && String(a.origin) === String(b.origin);
  // An "fi" ligature gives f and i with one origin in one object, so neither counts as proof. The
  // text "tea" needs t, e and a each drawn alone in this font.
  const alone = real.filter(
    (one, i) => !sharesPlace(one, real[i - 1]) && !sharesPlace(one, real[i + 1]),
  );
  return new Set(text).isSubsetOf(new Set(alone.map(character => character.text)));
}

/** Says of each edit where exactly its text stands and in which colours, or why it cannot be applied. */
export function validateTextEdits(
  file: PdfFile,
  all: readonly PdfTextEdit[],
): Promise<TextEditCheck[]> {
  return withDocument(file, async document => {
    // Keyed by the edit itself, so the answers come back in the order of `all` although the pages
    // are read in groups.
    const checks = new Map<PdfTextEdit, TextEditCheck>();
    for (const [index, edits] of byPage(all)) {
      await withPage(document, index, async ({ page }) => {
        const objects = await withTextPage(page, textPage => objectsNear(page, textPage, edits));
        for (const edit of edits) checks.set(edit, checkOf(edit, locate(objects, edit)));
      });
    }
    const unseen = ({ pageIndex }: PdfTextEdit) =>
      hasPage(document, pageIndex) ? `could not load page ${pageIndex + 1}` : "page does not exist";
    return all.map(edit => checks.get(edit) ?? { reason: unseen(edit) });
  });
}

function checkOf(
  { oldText, rect }: PdfTextEdit,
  found: TextEditMatch<PageTextObject>,
): TextEditCheck {
  if ("reason" in found) return found;
  const { matches } = found;
  const union = boundsUnion(matches);
  // When the objects hold other text too, no colours are told, and only bottom and top come from
  // the objects: a rect of [50, 490, 120, 510] with a union of [40, 492, 300, 506] gives [50, 492,
  // 120, 506].
  const isSame = norm(joinTexts(matches)) === norm(oldText);
  const colours = (isSame && sourceColorRuns(matches, oldText)) || [];
  const colorRuns: { start: number; end: number; color: [number, number, number] }[] = [];
  // Red, red, none, blue gives the runs 0 to 2 and 3 to 4. A character without a colour ends a run
  // and starts none.
  for (const [start, color] of colours.entries()) {
    const last = colorRuns.at(-1);
    if (last?.end === start && String(last.color) === String(color)) last.end++;
    else if (color) colorRuns.push({ start, end: start + 1, color });
  }
  const baseColor = colourOf(readingOrder(matches)[0]?.obj ?? 0);
  return {
    reason: null,
    bounds: isSame ? union : [rect[0], union[1], rect[2], union[3]],
    ...(colorRuns.length ? { colorRuns } : {}),
    ...(baseColor && { baseColor }),
  };
}
