/**
 * An op that was made here before others' changes were known, as it has to be made after them: the words of both stay in
 * a text, the numbers of both in a chart, and what is meant for a cell goes wherever its row and column are now.
 */
import type { TypedIn } from "../../../bridge/records/slides.ts";
import { isRecord, recordsOf } from "../../common/loose-values.ts";
import { mergeLines } from "../../common/merged-lines.ts";
import { mergeLetters, mergeTexts } from "../../common/merged-texts.ts";
import {
  keyAt,
  type Paragraph,
  placeOfKey,
  type SlideElement,
  type SlideModel,
  type TableElement,
} from "../../deck/model/index.ts";
import { type EditOp, resolveGroupChildId } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { storedParagraphs } from "../../deck/told/index.ts";
import {
  type ChartTable,
  type EditParagraph,
  editsFrom,
  findElementByRef,
  loadMasterOrLayoutView,
  mergedChartData,
  mergeEditParagraphs,
  readChartData,
  readSpeakerNotes,
  rebasedEdits,
  serializeSlide,
  slideKey,
} from "../../deck/writers/index.ts";
import { behindNearest, slidesBefore } from "./new-slides.ts";
import { saidByElement, saidInTable, saidOnSlide, saysMore } from "./said.ts";

/** What an op finds in its place; one that writes in several cells, in each of them. */
export type Found = readonly FoundText[];

interface FoundText {
  /** The text that it writes over. */
  readonly text?: string | readonly Paragraph[] | undefined;
  /** The numbers of a chart that it changes. */
  readonly chart?: ChartTable | undefined;
  /** All that stands on the slides that it puts back, or takes away. */
  readonly slides?: string | undefined;
  /** What it deletes, or takes the place of, says this. */
  readonly said?: readonly string[] | undefined;
  /** The slides before the one that it makes, the nearest first. */
  readonly before?: readonly string[] | undefined;
  /** Steps that an earlier version has left beside a file have neither: there the places in the op count. */
  readonly inRow?: GridPlace | undefined;
  readonly inCol?: GridPlace | undefined;
  /** Nothing lies exactly where it puts something new. */
  readonly isFree?: boolean;
}

/** The key of a row or column, or how far behind the last one something is that the op adds. */
interface GridPlace {
  readonly key: number;
  readonly past?: number;
  /** Of a new one: the keys of those before it, the nearest first. */
  readonly before?: readonly number[];
}

export const foundBy = (opened: OpenedDeck, op: EditOp): Found =>
  singleOps(op).map(one => textFound(opened, one));

/** How the words of both come together: by letters for who writes at the same moment, else by lines. */
export type Merging = "letters" | "lines";

export interface OpNow {
  /** Nothing for what is not deleted any more: it is gone, or somebody has written there. */
  readonly op?: EditOp | undefined;
  /** What both have made of one place stands there: a line twice, or what only one has deleted. */
  readonly keepsBoth?: boolean;
}

/** Nothing when its place is gone. */
export function asOfNow(
  opened: OpenedDeck,
  op: EditOp,
  found: Found,
  merging: Merging = "letters",
): OpNow | undefined {
  if (op.op !== "setTableCells") return singleNow(opened, op, found[0] ?? {}, merging);
  const before = singleOps(op);
  const now = before.flatMap((one, i) => singleNow(opened, one, found[i] ?? {}, merging) ?? []);
  if (now.length < before.length) return undefined;
  if (now.every((one, i) => one.op === before[i])) return { op };
  const cells = now.map(one => ({
    row: one.op?.row,
    col: one.op?.col,
    paragraphs: one.op?.paragraphs,
  }));
  return { op: { ...op, cells }, keepsBoth: now.some(({ keepsBoth }) => keepsBoth) };
}

export function isThere(opened: OpenedDeck, place: TypedIn): boolean {
  const op = writingAt(opened, place);
  return op !== undefined && textFound(opened, op).text !== undefined;
}

/** The op that writes what a user has made of a text, or of a slide's notes. */
export function typedThere(
  opened: OpenedDeck,
  place: TypedIn,
  typed: readonly EditParagraph[] | string,
): EditOp | undefined {
  const op = writingAt(opened, place);
  if (!op || typeof typed === "string") return op && { ...op, text: typed };
  const present = textFound(opened, op).text as readonly Paragraph[];
  const isCell = op.op === "setTableCell";
  const paragraphs = isCell ? mergeEditParagraphs(present, typed).paragraphs : typed;
  return { ...op, paragraphs };
}

function writingAt(opened: OpenedDeck, { slide, el, group, row, col }: TypedIn) {
  const kind = el === undefined ? "setNotes" : row === undefined ? "setText" : "setTableCell";
  const op = { op: kind, target: { slide, ...(el && { el }) }, ...(group && { group }) };
  const placeOf = (key: number | undefined) => (key === undefined ? undefined : { key });
  const place = { inRow: placeOf(row), inCol: placeOf(col) };
  return movedInGrid(opened, { ...op, row, col }, place);
}

function singleOps(op: EditOp): EditOp[] {
  if (op.op !== "setTableCells") return [op];
  const { cells, ...all } = op;
  return (cells as object[]).map(cell => ({ ...all, ...cell, op: "setTableCell" }));
}

function textFound(opened: OpenedDeck, op: EditOp): FoundText {
  if (op.op === "putSlidesBack") return { slides: standingOn(opened, op) };
  const { slide, element } = targetIn(opened, op);
  if (op.op === "deleteSlide") return { said: slide && saidOnSlide(opened, slide) };
  if (op.op === "deleteElement") return { said: element && saidByElement(opened.archive, element) };
  const before = slidesBefore(opened, op);
  const replaced = op.replace ? opened.deck.slides[Number(op.at)] : undefined;
  if (before) return { before, said: replaced && saidOnSlide(opened, replaced) };
  const place = placeOfNew(op);
  if (place) return { isFree: slide !== undefined && !isTaken(slide, place) };
  if (op.op === "setNotes") return { text: slide && readSpeakerNotes(opened.archive, slide.path) };
  if (element?.type === "table") {
    const { rows, colWidths, rowKeys, colKeys } = element;
    const { row, col } = gridPlaceOf(op);
    const cell = op.op === "setTableCell" ? rows[row ?? -1]?.[col ?? -1] : undefined;
    const placeOf = /^insert/.test(String(op.kind)) ? placeBeside : placeFound;
    return {
      ...(/^delete/.test(String(op.kind)) && { said: saidInTable(element, { row, col }) }),
      text: cell && (cell.text?.paragraphs ?? []),
      inRow: placeOf(row, rows.length, rowKeys),
      inCol: placeOf(col, colWidths.length, colKeys),
    };
  }
  if (op.op === "setChart" && slide && element)
    return { chart: readChartData(slide, element.id) ?? undefined };
  const takesText = op.op === "setText" && (element?.type === "text" || element?.type === "shape");
  return { text: takesText ? (element.text?.paragraphs ?? []) : undefined };
}

type Place = SlideElement["transform"]["offset"];

const placeOfNew = ({ op, offset }: EditOp) =>
  op.startsWith("add") && isRecord(offset) ? (offset as unknown as Place) : undefined;

const isTaken = ({ elements }: SlideModel, { x, y }: Pick<Place, "x" | "y">) =>
  elements.some(({ transform: { offset } }) => offset.x === x && offset.y === y);

/** What two make at once begins in the middle for both: the later one steps aside, or it would cover the other. */
function stepAside({ deck, archive }: OpenedDeck, op: EditOp, place: Place): EditOp {
  const { slide } = targetIn({ deck, archive }, op);
  const step = Math.round(deck.size.cx / 25);
  let { x, y } = place;
  while (slide && isTaken(slide, { x, y })) [x, y] = [x + step, y + step];
  return x === place.x ? op : { ...op, offset: { ...place, x, y } };
}

function standingOn({ deck, archive }: OpenedDeck, { slides, gone }: EditOp): string {
  const paths = [...recordsOf(slides).map(({ path }) => path), ...(gone as unknown[])];
  return deck.slides
    .filter(({ path }) => paths.includes(path))
    .map(slide => serializeSlide(slide) + readSpeakerNotes(archive, slide.path))
    .join("\n");
}

type Keys = TableElement["rowKeys"];

function placeFound(place: number | undefined, count: number, keys: Keys): GridPlace | undefined {
  if (place === undefined) return undefined;
  const nearest = Math.min(place, count - 1);
  return { key: keyAt(keys, nearest), past: place - nearest };
}

/** The same for a row or column that comes beside another one. */
function placeBeside(place: number | undefined, count: number, keys: Keys): GridPlace | undefined {
  const found = placeFound(place, count, keys);
  const before = Array.from({ length: place ?? 0 }, (_, i) => keyAt(keys, i)).reverse();
  return found && { ...found, before };
}

function chartOpNow(opened: OpenedDeck, op: EditOp, before: ChartTable): EditOp | undefined {
  const { chart } = textFound(opened, op);
  const patch = op.patch as Partial<ChartTable>;
  const isSame = JSON.stringify(chart) === JSON.stringify(before);
  if (!chart || isSame || !(patch.categories || patch.series)) return chart && op;
  const data = mergedChartData(before, { ...before, ...patch }, chart);
  return { ...op, patch: { ...patch, ...data } };
}

function singleNow(
  opened: OpenedDeck,
  op: EditOp,
  found: FoundText,
  merging: Merging,
): OpNow | undefined {
  // Nobody's words are put back to what came before them.
  if (found.slides !== undefined)
    return textFound(opened, op).slides === found.slides ? { op } : undefined;
  // It chooses again, on the slides as they are now.
  if (op.op === "applyTheme") return { op: { ...op, choices: undefined } };
  if (found.before) {
    const now = behindNearest(opened, op, found.before);
    const isKept = now.replace && saysMore(textFound(opened, now).said ?? [], found.said ?? []);
    if (!isKept) return { op: now };
    return { op: { ...now, at: Number(now.at) + 1, replace: false }, keepsBoth: true };
  }
  const place = found.isFree ? placeOfNew(op) : undefined;
  if (place) return { op: stepAside(opened, op, place) };
  const moved = found.chart ? chartOpNow(opened, op, found.chart) : movedInGrid(opened, op, found);
  if (found.said) {
    const said = moved && textFound(opened, moved).said;
    if (!said) return {};
    return saysMore(said, found.said) ? { keepsBoth: true } : { op: moved };
  }
  const before = found.text;
  if (!moved || before === undefined) return moved && { op: moved };
  const { text } = textFound(opened, moved);
  if (text === undefined) return undefined;
  if (JSON.stringify(text) === JSON.stringify(before)) return { op: moved };
  let keepsBoth = false;
  const merge: typeof mergeLetters = (...texts) =>
    merging === "letters"
      ? mergeLetters(...texts)
      : mergeLines(...texts, () => {
          keepsBoth = true;
        });
  if (typeof text === "string" || typeof before === "string") {
    const end = merging === "lines" ? "\n" : "";
    const notes = mergeTexts(`${before}${end}`, `${op.text}${end}`, `${text}${end}`, merge);
    return { op: { ...moved, text: end ? notes.slice(0, -1) : notes }, keepsBoth };
  }
  const edits = rebasedEdits(before, editsIn(op, before), text, merge);
  const isCell = op.op === "setTableCell";
  const paragraphs = isCell ? mergeEditParagraphs(text, edits).paragraphs : edits;
  return { op: { ...moved, paragraphs, told: undefined }, keepsBoth };
}

/** An op's edits of what it found. */
export function editsIn(op: EditOp, before: readonly Paragraph[]): EditParagraph[] {
  if (op.told) return storedParagraphs(before, op.paragraphs as EditParagraph[]);
  return op.op === "setTableCell"
    ? editsFrom(before, op.paragraphs as Paragraph[])
    : (op.paragraphs as EditParagraph[]);
}

function targetIn(
  { deck, archive }: OpenedDeck,
  { target, group }: EditOp,
): { slide?: SlideModel | undefined; element?: SlideElement | undefined } {
  if (!target) return {};
  const { slide: ref, part, el = "" } = target;
  const slide =
    part === undefined
      ? deck.slides.find((one, index) => index === ref || slideKey(one) === ref)
      : (loadMasterOrLayoutView(archive, part) ?? undefined);
  const top = slide && findElementByRef(slide, group ?? el);
  if (!slide || !group || top?.type !== "group") return { slide, element: top };
  const id = resolveGroupChildId(slide, top.id, el);
  return { slide, element: top.children.find(child => child.id === id) };
}

/** Some ops name one place of the grid, others a row or a column. */
function gridPlaceOf({ op, kind, index, row, col }: EditOp): { row?: number; col?: number } {
  if (op !== "tableStructure") return { row, col } as { row?: number; col?: number };
  return { [String(kind).endsWith("row") ? "row" : "col"]: Number(index) };
}

/** -1 when it is gone. */
function gridPlaceNow(keys: Keys, place: number | undefined, found: GridPlace | undefined) {
  if (place === undefined || !found) return place;
  const { key, past = 0 } = found;
  const nearest = placeOfKey(keys, key, place - past);
  return nearest < 0 ? nearest : nearest + past;
}

/** A new row or column whose neighbour is gone comes behind the nearest one before it that is left. */
function besideNearest(keys: Keys = [], op: EditOp, found?: GridPlace): EditOp | undefined {
  const nearest = found?.before?.find(key => keys.includes(key));
  const place = nearest === undefined ? {} : { index: keys.indexOf(nearest), before: false };
  return found?.before && { ...op, index: 0, before: true, ...place };
}

function movedInGrid(opened: OpenedDeck, op: EditOp, found: FoundText): EditOp | undefined {
  const { element } = targetIn(opened, op);
  if (element?.type !== "table") return op;
  const before = gridPlaceOf(op);
  const row = gridPlaceNow(element.rowKeys, before.row, found.inRow);
  const col = gridPlaceNow(element.colKeys, before.col, found.inCol);
  if (row === -1) return besideNearest(element.rowKeys, op, found.inRow);
  if (col === -1) return besideNearest(element.colKeys, op, found.inCol);
  if (row === before.row && col === before.col) return op;
  if (op.op === "tableStructure") return { ...op, index: row ?? col };
  return { ...op, ...(row !== undefined && { row }), ...(col !== undefined && { col }) };
}
