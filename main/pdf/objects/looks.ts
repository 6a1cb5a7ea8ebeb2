/** What was typed into fields and comments, drawn once for all readers: many draw nothing themselves. */
import { Failure } from "../../common/failures.ts";
import {
  dictAt,
  entriesAt,
  nameOf,
  PDFAcroText,
  PDFBool,
  PDFDict,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  PDFName,
  type PDFObject,
  PDFStream,
  PDFString,
  PDFTextField,
  pagesOf,
  StandardFonts,
  textAt,
} from "../../common/pdf/index.ts";
import { drawButton } from "./buttons.ts";
import {
  type ChoiceField,
  type FormField,
  formFields,
  isButton,
  type WrittenField,
} from "./fields.ts";

const needAppearances = nameOf("NeedAppearances");
const multiline = 4096;
/** In points, where the file leaves the size to its readers. */
const LARGEST_LINES = 12;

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
    const isStale = changed.has(field) || isLeftToReaders;
    if (isStale && !isButton(field)) return true;
    return (isStale || holdsValue(field)) && field.acroField.getWidgets().some(lacksLook);
  });
  const written = waiting.filter(field => !isButton(field));
  const fontFor = await fontsFor(document, written.map(shownIn));
  const undrawn: FormField[] = [];
  for (const field of waiting) {
    const isDrawn = isButton(field)
      ? drawButton(field)
      : drawText(field, await fontFor(shownIn(field)));
    if (!isDrawn) undrawn.push(field);
  }

  const outdated = undrawn.filter(field => changed.has(field));
  for (const { dict } of outdated.flatMap(field => field.acroField.getWidgets()))
    dict.delete(nameOf("AP"));
  // A reader that is asked to draw the fields does so with the form's own font, which may lack their letters.
  if (outdated.length || (isLeftToReaders && undrawn.length))
    form?.set(needAppearances, PDFBool.True);
  else form?.delete(needAppearances);
  return undrawn;
}

/**
 * Draws what the file leaves to its readers, so that a page shows the same in any other document. Fails for a field that
 * would lose what was typed into it.
 */
export async function drawAllLooks(document: PDFDocument): Promise<void> {
  const undrawn = await drawFields(document);
  await drawComments(document);
  const isLost = (field: FormField) =>
    !isButton(field) && shownIn(field) && field.acroField.getWidgets().some(lacksLook);
  if (undrawn.some(isLost))
    throw new Failure("NO_FONT", "pdf: no font can draw what a field of the form holds");
  dictAt(document.catalog, "AcroForm")?.delete(needAppearances);
  // Else the fonts of what was drawn would stay behind.
  await document.flush();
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
  const textOf = (comment: PDFDict) => textAt(comment, "Contents");
  const fontFor = await fontsFor(document, comments.map(textOf));
  for (const comment of comments) {
    const entry = (key: string) => comment.get(nameOf(key));
    // It looks like a field of several lines.
    const field = context.obj({
      FT: "Tx",
      Ff: multiline,
      V: PDFHexString.fromText(textOf(comment)),
      Rect: entry("Rect"),
      Q: entry("Q"),
      DA: entry("DA") ?? PDFString.of("/Helv 10 Tf 0 g"),
      MK: { BG: entry("C"), R: entry("Rotate") },
    });
    const ref = context.register(field);
    const text = PDFTextField.of(PDFAcroText.fromDict(field, ref), ref, document);
    const look = drawText(text, await fontFor(textOf(comment))) && field.get(nameOf("AP"));
    if (look) comment.set(nameOf("AP"), look);
    context.delete(ref);
  }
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

function setOrDelete(dict: PDFDict, key: PDFName, value: PDFObject | undefined): void {
  if (value) dict.set(key, value);
  else dict.delete(key);
}

/** What stands in a field: of a password nothing but its length. */
function shownIn(field: WrittenField): string {
  if ("getText" in field) {
    const text = field.acroField.getValue()?.decodeText() ?? "";
    return field.isPassword() ? "*".repeat(text.length) : text;
  }
  return [...field.getOptions(), ...field.getSelected()].join("");
}

/** One font for all texts, or, when none has all their letters, one for each. */
async function fontsFor(document: PDFDocument, texts: readonly string[]) {
  const shared = texts.length
    ? await fontFor(document, texts.join("")).catch(() => undefined)
    : undefined;
  return async (text: string) => shared ?? (await fontFor(document, text).catch(() => undefined));
}

/** The standard fonts have no Vietnamese, nor most other scripts. */
async function fontFor(document: PDFDocument, text: string): Promise<PDFFont> {
  if (/^[ -~\r\n]*$/.test(text)) return document.embedStandardFont(StandardFonts.Helvetica);
  const { embedFontFor } = await import("../fonts/embed.ts");
  return embedFontFor(document, `${text} `, { newFont: "arial" });
}

const textSize = /[\d.]+(?=\s+Tf)/;
const sizeOf = (dict: PDFDict) => Number(textSize.exec(textAt(dict, "DA"))?.[0] ?? 0);

/** Whether any size was larger than that of a text for reading. */
function limitSize(dicts: readonly PDFDict[]): boolean {
  const large = dicts.filter(dict => sizeOf(dict) > LARGEST_LINES);
  for (const dict of large)
    dict.set(nameOf("DA"), PDFString.of(textAt(dict, "DA").replace(textSize, `${LARGEST_LINES}`)));
  return large.length > 0;
}

/** When it fails, the field looks as it did. */
function drawText(field: WrittenField, font: PDFFont | undefined): boolean {
  if (!font) return false;
  const dicts = [field.acroField, ...field.acroField.getWidgets()].map(({ dict }) => dict);
  const stateOf = (keys: string[]) =>
    dicts.flatMap(dict => keys.map(nameOf).map(key => ({ dict, key, value: dict.get(key) })));
  const restore = (state: ReturnType<typeof stateOf>) => {
    for (const { dict, key, value } of state) setOrDelete(dict, key, value);
  };
  // The next reader must type with the form's own font; a choice is drawn by its label but stored by its value, and a
  // password is not drawn at all.
  const [kept, looks] = [stateOf(["DA", "V", "I"]), stateOf(["AP"])];
  try {
    if (!("getText" in field)) select(field, labelsOfChoices(field));
    else if (field.isPassword())
      field.acroField.dict.set(nameOf("V"), PDFHexString.fromText(shownIn(field)));
    // Old appearances may be shared with other fields.
    for (const dict of dicts) dict.delete(nameOf("AP"));
    const isSized = dicts.some(sizeOf);
    field.defaultUpdateAppearances(font);
    // A few words among several lines would fill their box.
    if (!isSized && "isMultiline" in field && field.isMultiline() && limitSize(dicts))
      field.defaultUpdateAppearances(font);
    return true;
  } catch {
    restore(looks);
    return false;
  } finally {
    restore(kept);
  }
}

/** Makes these a field's choices. */
export function select({ acroField: { dict } }: ChoiceField, values: readonly string[]): void {
  dict.delete(nameOf("I"));
  const [first, ...others] = values.map(value => PDFHexString.fromText(value));
  setOrDelete(dict, nameOf("V"), others.length ? dict.context.obj([first, ...others]) : first);
}

function labelsOfChoices(field: ChoiceField): string[] {
  const options = field.acroField.getOptions();
  return field.getSelected().map(chosen => {
    const option = options.find(({ value }) => value.decodeText() === chosen);
    return option?.display?.decodeText() ?? chosen;
  });
}
