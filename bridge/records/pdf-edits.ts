/**
 * What the PDF page collects and sends with a save. Places are points of the page as it is stored, before its
 * rotation, with y upward. Page indices count from 0, in the file as it lies on the disk.
 */
import { z } from "zod";

const n = z.number();
const point = z.tuple([n, n]);
const rect = z.tuple([n, n, n, n]);
const colour = z.tuple([n, n, n]);
/** Bytes, Base64 or a data address. */
const image = z.union([z.string(), z.instanceof(Uint8Array)]);
const onPage = z.object({ pageIndex: z.int() });
const optionalList = <T extends z.ZodType>(entry: T) => z.array(entry).optional();

export type PdfPoint = z.infer<typeof point>;
/** [x0, y0, x1, y1] */
export type PdfRect = z.infer<typeof rect>;
/** From 0 to 1 in annotations, from 0 to 255 in text. */
export type PdfColour = z.infer<typeof colour>;

const markup = onPage.extend({
  type: z.enum(["highlight", "underline", "strikeout"]),
  quads: z.array(z.array(n).length(8)).min(1),
  color: colour,
});
export type PdfMarkup = z.infer<typeof markup>;

const stroked = onPage.extend({ color: colour, width: n });
const formFieldName = z.string().optional();
const savedNote = z.object({ objNum: n, rect, contents: z.string() });
const drawing = z.discriminatedUnion("kind", [
  onPage.extend({ kind: z.literal("image"), rect, image, formFieldName }),
  onPage.extend({
    kind: z.literal("note"),
    color: colour,
    /** The icon's top left corner. */
    at: point,
    contents: z.string(),
    author: z.string().optional(),
    createdMs: n.optional(),
    localId: z.string().optional(),
    replyToLocalId: z.string().optional(),
    replyToSaved: savedNote.optional(),
  }),
  stroked.extend({ kind: z.literal("ink"), paths: z.array(z.array(n)), formFieldName }),
  stroked.extend({ kind: z.enum(["rect", "ellipse"]), rect }),
  stroked.extend({ kind: z.enum(["line", "arrow"]), from: point, to: point }),
]);
export type PdfDrawing = z.infer<typeof drawing>;
export type PdfSavedNote = z.infer<typeof savedNote>;

const noteEdit = onPage.extend({ ...savedNote.shape, oldContents: z.string() });
export type PdfNoteEdit = z.infer<typeof noteEdit>;

const annotDelete = onPage.extend({
  objNum: n,
  /** "highlight", "underline", "strikeout" or "note"; any other matches nothing. */
  subtype: z.string(),
  rect,
  contents: z.string().optional(),
});
export type PdfAnnotDelete = z.infer<typeof annotDelete>;

/** A picture that becomes part of the page's content. */
const stamp = onPage.extend({ image, rect, opacity: n.min(0).max(1).optional() });
export type PdfStamp = z.infer<typeof stamp>;

export const formValue = z.object({
  /** "text", "radio" or "choice"; any other is a check box. */
  kind: z.string(),
  name: z.string(),
  value: z.string().optional(),
  /** Of a list in which several choices may be on: all of them. */
  chosen: optionalList(z.string()),
  checked: z.boolean().optional(),
  /** Where the pressed button stands: several may have one value. */
  button: onPage.extend({ rect }).optional(),
});
export type PdfFormValue = z.infer<typeof formValue>;

const metadata = z
  .object({ title: z.string(), author: z.string(), subject: z.string(), keywords: z.string() })
  .partial();
export type PdfMetadata = z.infer<typeof metadata>;

/** What was written on a form without fields. The page may add fields of its own. */
export const staticFormFill = z.looseObject({
  id: z.string(),
  kind: z.enum(["text", "check", "cross"]),
  pageIndex: z.int(),
  rect,
});
export type StaticFormFill = z.infer<typeof staticFormFill>;

/** "belowText", or anything else for on top. */
const layer = z.string().optional();
/** Of what comes on top of a page, the one with the higher place covers the other. Without places, pictures cover texts. */
const place = n.optional();
/** `quarterTurns` go clockwise. */
const refitted = onPage.extend({ oldRect: rect, rect, quarterTurns: z.int().optional(), layer });
export const imageEdit = z.discriminatedUnion("kind", [
  // `rotate` is in degrees, counter-clockwise.
  onPage.extend({
    kind: z.literal("insertImage"),
    image,
    rect,
    rotate: n.optional(),
    layer,
    place,
  }),
  refitted.extend({ kind: z.literal("transformImage") }),
  refitted.extend({ kind: z.literal("replaceImage"), image }),
  onPage.extend({ kind: z.literal("deleteImage"), oldRect: rect }),
]);
export type PdfImageEdit = z.infer<typeof imageEdit>;

const charStyle = z
  .object({ color: colour, font: z.string(), size: n, bold: z.boolean(), italic: z.boolean() })
  .partial();
export type CharStyle = z.infer<typeof charStyle>;
/** Offsets count UTF-16 units of the new text. */
const styleRun = charStyle.extend({ start: n, end: n });

const lines = { lineLeading: n.optional(), lineXOffsets: optionalList(n) };
export const textEdit = onPage.extend({
  rect,
  oldText: z.string(),
  /** A blank one deletes. */
  newText: z.string(),
  fontSize: n,
  newFontSize: n.optional(),
  newColor: colour.optional(),
  newFont: z.string().optional(),
  newBold: z.boolean().optional(),
  newItalic: z.boolean().optional(),
  /** Where the first line begins. */
  origin: point.optional(),
  ...lines,
  /** Moves the text, and changes nothing else. */
  translate: point.optional(),
  styleRuns: optionalList(styleRun),
  colorRuns: optionalList(styleRun),
});
export type PdfTextEdit = z.infer<typeof textEdit>;

const textInsert = onPage.extend({
  ...charStyle.pick({ font: true, bold: true, italic: true }).shape,
  origin: point,
  text: z.string(),
  fontSize: n,
  color: colour,
  ...lines,
  /** Degrees, counter-clockwise. */
  rotate: n.optional(),
  place,
});
export type PdfTextInsert = z.infer<typeof textInsert>;

export const pdfEdits = z.object({
  annotDeletes: optionalList(annotDelete),
  textEdits: optionalList(textEdit),
  textInserts: optionalList(textInsert),
  imageEdits: optionalList(imageEdit),
  formValues: z.array(formValue),
  rotations: optionalList(onPage.extend({ delta: n.multipleOf(90) })),
  markups: z.array(markup),
  drawings: optionalList(drawing),
  noteEdits: optionalList(noteEdit),
  stamps: optionalList(stamp),
  metadata: metadata.optional(),
  deletedPages: optionalList(n),
  pageOrder: optionalList(n),
  /** The document's whole list; without it the stored one stays. */
  staticFormFills: optionalList(staticFormFill),
});
export type PdfEdits = z.infer<typeof pdfEdits>;
