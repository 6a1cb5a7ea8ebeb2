/** What was typed onto a page: into the fields of its form, and into comments. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { type OpenPage, withDocument, withPage } from "../engine/documents.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine, readNumbers, readText } from "../engine/pdfium.ts";
import { boundsOf } from "../geometry.ts";

export interface Entry {
  readonly kind: "entry" | "note";
  readonly text: string;
  /** As the file places it. */
  readonly box: PdfRect;
}

const subtypes = { note: 1, typed: 3, markup: [9, 10, 11, 12], field: 20 };
const fieldTypes = { unlisted: -1, checkBox: 2, radioButton: 3, comboBox: 4, listBox: 5, text: 6 };
/** Whatever hides an annotation from the screen. */
const hiddenFlags = 2 | 32;
const passwordFlag = 1 << 13;

/** Lends the form of an open document. */
export async function withForm<T>(document: number, use: (form: number) => Promise<T>): Promise<T> {
  const info = engine.PDFiumExt_OpenFormFillInfo();
  const form = engine.PDFiumExt_InitFormFillEnvironment(document, info);
  try {
    return await use(form);
  } finally {
    engine.PDFiumExt_ExitFormFillEnvironment(form);
    engine.PDFiumExt_CloseFormFillInfo(info);
  }
}

/** Takes what was typed off an open page: its files draw it in many ways, or not at all. */
export function takeEntries(page: number, form: number): Entry[] {
  const entries: Entry[] = [];
  for (let index = engine.FPDFPage_GetAnnotCount(page) - 1; index >= 0; index--) {
    const annotation = engine.FPDFPage_GetAnnot(page, index);
    if (!annotation) continue;
    const entry = entryOf(annotation, form);
    engine.FPDFPage_CloseAnnot(annotation);
    if (!entry) continue;
    if (entry.text.trim()) entries.push(entry);
    engine.FPDFPage_RemoveAnnot(page, index);
  }
  return entries.reverse();
}

/** The boxes of the check boxes and radio buttons on a page that look pressed. */
export async function pressedButtons(
  file: PdfFile,
  pageIndex: number,
  password?: string,
): Promise<PdfRect[]> {
  const boxIfPressed = (annotation: number) => {
    const isField = engine.FPDFAnnot_GetSubtype(annotation) === subtypes.field;
    return isField && stateOf(textOf(annotation, "AS")) === PRESSED ? [boxOf(annotation)] : [];
  };
  const read = ({ page }: OpenPage) =>
    Array.from({ length: engine.FPDFPage_GetAnnotCount(page) }, (_, index) => {
      const annotation = engine.FPDFPage_GetAnnot(page, index);
      if (!annotation) return [];
      const boxes = boxIfPressed(annotation);
      engine.FPDFPage_CloseAnnot(annotation);
      return boxes;
    }).flat();
  const lookAt = (document: number) => withPage(document, pageIndex, read);
  return (await withDocument(file, lookAt, password)) ?? [];
}

/** Nothing for what only the page's drawing tells, such as a stamp. */
function entryOf(annotation: number, form: number): Entry | undefined {
  const subtype = engine.FPDFAnnot_GetSubtype(annotation);
  const isNote = subtype === subtypes.note || subtypes.markup.includes(subtype);
  const text =
    isNote || subtype === subtypes.typed
      ? textOf(annotation, "Contents")
      : subtype === subtypes.field
        ? enteredIn(annotation, form)
        : undefined;
  if (text === undefined) return undefined;
  const isHidden = engine.FPDFAnnot_GetFlags(annotation) & hiddenFlags;
  return { kind: isNote ? "note" : "entry", text: isHidden ? "" : text, box: boxOf(annotation) };
}

const boxOf = (annotation: number) =>
  boundsOf(readNumbers("float", 4, at => engine.FPDFAnnot_GetRect(annotation, at(0))) ?? []);

const textOf = (annotation: number, key: string) =>
  readText("utf16le", (buffer, length) =>
    engine.FPDFAnnot_GetStringValue(annotation, key, buffer, length),
  );

/** What a field shows; a password is nobody's business. */
function enteredIn(field: number, form: number): string | undefined {
  switch (engine.FPDFAnnot_GetFormFieldType(form, field)) {
    case fieldTypes.checkBox:
    case fieldTypes.radioButton:
      return stateOf(textOf(field, "AS") || fieldText(field, form));
    case fieldTypes.comboBox:
    case fieldTypes.listBox:
      return chosenIn(field, form) || fieldText(field, form);
    case fieldTypes.text: {
      const isPassword = engine.FPDFAnnot_GetFormFieldFlags(form, field) & passwordFlag;
      return isPassword ? "" : fieldText(field, form);
    }
    case fieldTypes.unlisted:
      return ownValueOf(field);
    default:
      return undefined;
  }
}

/** Of a field that its form has forgotten to list. One that leaves its kind to another may hold a password. */
function ownValueOf(field: number): string {
  const [kind, state] = [textOf(field, "FT"), textOf(field, "AS")];
  if (state) return stateOf(state);
  const [flags = 0] =
    readNumbers<[number]>("float", 1, at => engine.FPDFAnnot_GetNumberValue(field, "Ff", at(0))) ??
    [];
  return kind && !(flags & passwordFlag) ? textOf(field, "V") : "";
}

const PRESSED = "☒";
const stateOf = (state: string) => (/^(Off)?$/.test(state) ? "☐" : PRESSED);

const fieldText = (field: number, form: number) =>
  readText("utf16le", (buffer, length) =>
    engine.FPDFAnnot_GetFormFieldValue(form, field, buffer, length),
  );

function chosenIn(field: number, form: number): string {
  const count = Math.max(0, engine.FPDFAnnot_GetOptionCount(form, field));
  return Array.from({ length: count }, (_, index) => index)
    .filter(index => engine.FPDFAnnot_IsOptionSelected(form, field, index))
    .map(index =>
      readText("utf16le", (buffer, length) =>
        engine.FPDFAnnot_GetOptionLabel(form, field, index, buffer, length),
      ),
    )
    .join(", ");
}
