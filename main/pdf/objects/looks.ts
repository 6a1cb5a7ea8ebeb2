/** What was typed into fields and comments, drawn once for all readers: many draw nothing themselves. */
import { attempt } from "../../common/attempt.ts";
import {
  dictAt,
  entriesAt,
  nameOf,
  PDFBool,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  type PDFPage,
  PDFStream,
  pagesOf,
  textAt,
} from "../../common/pdf/index.ts";
import { canDrawText } from "../fonts/installed.ts";
import { drawButton, lacksState } from "./buttons.ts";
import { fontsFor, type WritingFont } from "./field-font.ts";
import { isDrawnAs, lookWith } from "./field-look.ts";
import { contentOf, fontOf, plain, shownIn, styleOf } from "./field-words.ts";
import {
  boxesOf,
  type ChoiceField,
  type FormField,
  formFields,
  isButton,
  isOnOneOf,
  setOrDelete,
  type WrittenField,
} from "./fields.ts";

const needAppearances = nameOf("NeedAppearances");
/** In points, where the file does not say it. */
const sizeOfComments = 10;

/**
 * Draws the changed fields, and those that the file leaves to its readers. Gives those that cannot be drawn here; a
 * changed one is left to the readers then.
 */
export async function drawFields(
  document: PDFDocument,
  fields = formFields(document),
  changed: ReadonlySet<FormField> = new Set(),
): Promise<FormField[]> {
  const form = dictAt(document.catalog, "AcroForm");
  const isLeftToReaders = form?.lookup(needAppearances) === PDFBool.True;
  const waiting = [...fields.values()].flat().filter(field => {
    const isStale = changed.has(field) || (isLeftToReaders && !isUpToDate(field));
    if (isStale && !isButton(field)) return true;
    if (isStale && boxesOf(field).some(({ dict }) => lacksState(dict, isLeftToReaders)))
      return true;
    return (isStale || holdsValue(field)) && boxesOf(field).some(lacksLook);
  });
  const written = waiting.filter(field => !isButton(field));
  const writingOf = (field: WrittenField) => ({
    text: shownIn(field),
    set: boxesOf(field).flatMap(({ dict }) => fontOf(dict, form) ?? [])[0],
  });
  const fonts = await fontsFor(document, written.map(writingOf));
  const undrawn = waiting.filter(field =>
    isButton(field)
      ? !drawButton(field)
      : !drawText(field, fonts[written.indexOf(field)], form, isLeftToReaders),
  );

  const outdated = undrawn.filter(field => changed.has(field));
  for (const { dict } of outdated.flatMap(field => boxesOf(field))) dict.delete(nameOf("AP"));
  // A reader that is asked to draw the fields does so with the form's own font, which may lack their letters.
  if (outdated.length || (isLeftToReaders && undrawn.length))
    form?.set(needAppearances, PDFBool.True);
  else form?.delete(needAppearances);
  return undrawn;
}

/** Draws what the file leaves to its readers, so that a page shows the same in any other document. */
export async function drawAllLooks(document: PDFDocument): Promise<void> {
  await drawFields(document);
  await drawComments(document);
  dictAt(document.catalog, "AcroForm")?.delete(needAppearances);
  // Else the fonts of what was drawn would stay behind.
  await document.flush();
}

/** The names of the fields on these pages that have no drawing, and letters that no font here has. */
export async function fieldsWithoutFont(
  document: PDFDocument,
  pages: readonly PDFPage[],
): Promise<string[]> {
  const names: string[] = [];
  for (const [name, fields] of formFields(document))
    for (const field of fields) {
      if (isButton(field) || !isOnOneOf(field, pages) || !boxesOf(field).some(lacksLook)) continue;
      if (!(await canDrawText(shownIn(field)))) names.push(name);
    }
  return names;
}

/** Draws the comments that were typed onto the pages, where the file leaves that to its readers. */
export async function drawComments(document: PDFDocument): Promise<void> {
  const { context } = document;
  const comments = pagesOf(document)
    .flatMap(({ node }) => entriesAt(node, "Annots"))
    .map(entry => context.lookup(entry))
    .filter(one => one instanceof PDFDict)
    .filter(
      one => one.lookup(nameOf("Subtype")) === nameOf("FreeText") && lacksLook({ dict: one }),
    );
  const textOf = (comment: PDFDict) => plain(textAt(comment, "Contents"));
  const writings = comments.map(comment => ({ text: textOf(comment) }));
  const fonts = await fontsFor(document, writings);
  for (const [index, comment] of comments.entries()) {
    const font = fonts[index];
    const { size, ...style } = styleOf(comment);
    const entry = (key: string) => comment.get(nameOf(key));
    // It looks like a field of several lines.
    const field = context.obj({ Rect: entry("Rect"), MK: { BG: entry("C"), R: entry("Rotate") } });
    const words = {
      ...style,
      text: textOf(comment),
      set: "lines" as const,
      size: size || sizeOfComments,
    };
    const N = font && attempt(() => lookWith(field, { ...words, font }, false));
    if (N) comment.set(nameOf("AP"), context.obj({ N }));
  }
}

/** Many files leave the drawing to their readers, and have it all the same. */
function isUpToDate(field: FormField): boolean {
  return !isButton(field) && boxesOf(field).every(({ dict }) => isDrawnAs(dict, shownIn(field)));
}

function holdsValue({ acroField }: FormField): boolean {
  return !/^(\(\)|<(feff)?>|\/Off|undefined)$/i.test(String(acroField.V()));
}

/** A button may leave out how it looks while it is off. */
function lacksLook({ dict }: { dict: PDFDict }): boolean {
  const normal = dictAt(dict, "AP")?.lookup(nameOf("N"));
  const state = dict.lookup(nameOf("AS"));
  if (!(normal instanceof PDFDict)) return !(normal instanceof PDFStream);
  return state instanceof PDFName && state !== nameOf("Off") && !normal.has(state);
}

/** When it fails, the field looks as it did. */
function drawText(
  field: WrittenField,
  font: WritingFont | undefined,
  form: PDFDict | undefined,
  isLeftToReaders: boolean,
): boolean {
  if (!font) return false;
  const looks = attempt(() =>
    boxesOf(field).map(({ dict }) => {
      const words = { ...contentOf(field), ...styleOf(dict, form), font };
      return [dict, lookWith(dict, words, isLeftToReaders)] as const;
    }),
  );
  for (const [dict, N] of looks ?? []) dict.set(nameOf("AP"), dict.context.obj({ N }));
  return looks !== undefined;
}

/** Makes these a field's choices. */
export function select({ acroField: { dict } }: ChoiceField, values: readonly string[]): void {
  dict.delete(nameOf("I"));
  const [first, ...others] = values.map(value => PDFHexString.fromText(value));
  setOrDelete(dict, nameOf("V"), others.length ? dict.context.obj([first, ...others]) : first);
}
