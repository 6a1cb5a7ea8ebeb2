/** The things on a page that the user can take hold of. One from the file joins the edits when it is first changed. */
import type {
  PdfAnnotDelete,
  PdfColour,
  PdfDrawing,
  PdfMarkup,
  PdfPoint,
  PdfRect,
  StaticFormFill,
} from "../../../../bridge/records/pdf.ts";
import { hexColor } from "../../../../main/common/hex-color.ts";
import { clamp } from "../../../../main/common/values.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";
import { type Baseline, pointOn, quadOf, seenFrom, type TextLine } from "../reader/lines.ts";

interface Thing<Is extends string> {
  readonly is: Is;
  readonly id: string;
  readonly pageIndex: number;
  /** Only what the file holds stays among the edits when it is deleted. */
  readonly isDeleted?: boolean;
}

export type Markup = Thing<"markup"> & PdfMarkup;
export type Shape = Thing<"shape"> & Extract<PdfDrawing, { width: number }>;
/** `answers` is the id of the note that it replies to. */
export type Note = Thing<"note"> &
  Extract<PdfDrawing, { kind: "note" }> & { readonly answers?: string };

/** A markup or note of the file. */
export interface SavedMark extends Thing<"saved">, Omit<PdfAnnotDelete, "pageIndex"> {
  readonly contents: string;
  readonly oldContents: string;
  readonly author: string;
  readonly answers: string | undefined;
  /** It is part of the page's picture. */
  readonly isDrawn: boolean;
}

export interface Picture extends Thing<"picture"> {
  readonly as: "content" | "signature" | "stamp";
  readonly rect: PdfRect;
  /** A PNG as a data address; absent while a picture of the file shows what it did. */
  readonly image?: string;
  /** Degrees, counter-clockwise. */
  readonly turn: number;
  /** Where the file has it. */
  readonly oldRect?: PdfRect;
  readonly layer?: "belowText" | "top";
  readonly opacity?: number;
  readonly formFieldName?: string | undefined;
  /** When it is something written on a form without fields. */
  readonly fill?: Pick<StaticFormFill, "id" | "kind"> & { readonly text?: string };
}

export interface TextStyle {
  readonly size: number;
  readonly color: PdfColour;
  /** An edit family; empty for the font that the file has there. */
  readonly font: string;
  readonly bold: boolean;
  readonly italic: boolean;
}

export interface Text extends Thing<"text">, Baseline, TextStyle {
  readonly text: string;
  /** What the file has in its place, and the colour of the paper there. */
  readonly old?: TextLine & { readonly color: PdfColour; readonly paper: string };
}

export type Item = Markup | Shape | Note | SavedMark | Picture | Text;

export const newId = () => crypto.randomUUID();

export function isFromFile(item: Item): boolean {
  return (
    item.is === "saved" ||
    (item.is === "picture" && !!item.oldRect) ||
    (item.is === "text" && !!item.old)
  );
}

/** Whether the page's own content has to be written anew for it. */
export function rewritesPage(item: Item): boolean {
  if (item.is === "text") return item.old !== undefined;
  return item.is === "picture" && (item.oldRect !== undefined || item.layer === "belowText");
}

/** How high a save puts it: over the page's own content come new texts and pictures, then stamps, then annotations. */
export function heightOf(item: Item): number {
  if (rewritesPage(item)) return 0;
  if (item.is === "text" || (item.is === "picture" && item.as === "content")) return 1;
  return item.is === "picture" && item.as === "stamp" ? 2 : 3;
}

/** A line whose text, place and look are the file's. */
export function isAsInFile(item: Item): boolean {
  if (item.is !== "text" || !item.old || item.font || item.bold || item.italic) return false;
  const { text, size, color, origin, old } = item;
  return (
    text === old.text && size === old.size && `${color} ${origin}` === `${old.color} ${old.origin}`
  );
}

/** Tone marks that were typed as characters of their own are joined with their letters, as fonts have them. */
export function plainText(typed: string): string {
  return typed.normalize("NFC").replaceAll("\t", " ").trimEnd();
}

export function isNote(item: Item | undefined): item is Note | SavedMark {
  return item?.is === "note" || (item?.is === "saved" && item.subtype === "note");
}

export const isMovable = (item: Item) => item.is !== "saved" && item.is !== "markup";
export const isResizable = (item: Item) => item.is === "picture" || item.is === "shape";

const families: Record<string, string> = {
  arial: 'Arial, "Liberation Sans", sans-serif',
  times: '"Times New Roman", "Liberation Serif", serif',
  courier: '"Courier New", "Liberation Mono", monospace',
};
const familiesByKind: Record<string, string> = { serif: "times", monospace: "courier" };

/** The browser's font that stands for a text's until the save. */
export function cssFont(
  { font, bold, italic, size, old }: Pick<Text, keyof TextStyle | "old">,
  scale = 1,
): string {
  const family = families[font || (familiesByKind[old?.family ?? ""] ?? "arial")];
  const ownFace = font ? "" : (old?.fontName ?? "");
  const slant = italic || /italic|oblique/i.test(ownFace) ? "italic" : "normal";
  const weight = bold || /bold/i.test(ownFace) ? "bold" : "normal";
  return `${slant} ${weight} ${size * scale}px/1.2 ${family}`;
}

const ruler = new OffscreenCanvas(1, 1).getContext("2d") as OffscreenCanvasRenderingContext2D;

export function widthOf(text: string, font: string): number {
  ruler.font = font;
  return ruler.measureText(text).width;
}

export function boxOf(item: Item): PdfRect {
  if ("rect" in item) return boundsOf(item.rect);
  if ("quads" in item) return boundsOf(item.quads.flat());
  if ("paths" in item) return boundsOf(item.paths.flat());
  if ("from" in item) return boundsOf([...item.from, ...item.to]);
  if ("at" in item) return [item.at[0], item.at[1] - 18, item.at[0] + 20, item.at[1]];
  const lines = item.text.split("\n");
  const width = Math.max(...lines.map(line => widthOf(line, cssFont(item))));
  const lastLine = { ...item, origin: lineOrigin(item, lines.length - 1) };
  return boundsOf([...quadOf(item, 0, width), ...quadOf(lastLine, 0, width)]);
}

/** The offset in a text that is nearest to a point on it. */
export function offsetAt(item: Text, point: PdfPoint): number {
  const [along, up] = seenFrom(item, point);
  const lines = item.text.split("\n");
  const row = clamp(Math.floor((0.9 - up / item.size) / 1.2), 0, lines.length - 1);
  const line = lines[row] ?? "";
  const measure = (end: number) => widthOf(line.slice(0, end), cssFont(item));
  const stretch = item.old?.text === item.text ? item.old.width / measure(line.length) : 1;
  let end = 0;
  while (end < line.length && (stretch * (measure(end) + measure(end + 1))) / 2 < along) end++;
  return lines.slice(0, row).reduce((sum, above) => sum + above.length + 1, end);
}

function lineOrigin(text: Text, line: number): PdfPoint {
  return pointOn(text, 0, -1.2 * text.size * line);
}

/** The item with each of its points somewhere else. */
export function mapped<T extends Item>(given: T, move: (point: PdfPoint) => PdfPoint): T {
  const item: Item = given;
  const flat = (list: readonly number[]) =>
    list.flatMap((x, i) => (i % 2 ? [] : move([x, list[i + 1] ?? 0])));
  if ("rect" in item) return { ...given, rect: boundsOf(flat(item.rect)) };
  if ("paths" in item) return { ...given, paths: item.paths.map(flat) };
  if ("from" in item) return { ...given, from: move(item.from), to: move(item.to) };
  if ("at" in item) return { ...given, at: move(item.at) };
  return "origin" in item ? { ...given, origin: move(item.origin) } : given;
}

/** From "#rrggbb", with parts from 0 to `full`. */
export function colourFrom(hex: string, full: 1 | 255): PdfColour {
  const part = (at: number) =>
    Math.round((Number.parseInt(hex.slice(at, at + 2), 16) / 255) * full * 1000) / 1000;
  return [part(1), part(3), part(5)];
}

export function hexOf(colour: PdfColour, full: 1 | 255): string {
  return hexColor(colour.map(part => (part / full) * 255));
}
