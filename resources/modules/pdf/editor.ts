/** All that the page knows, and the ways to change it. One page shows one document. */
import { useSyncExternalStore } from "react";
import type { PdfFormValue, PdfMetadata, PdfPoint } from "../../../bridge/records/pdf.ts";
import { Store } from "../common/store.ts";
import {
  heightOf,
  type Item,
  isAsInFile,
  isFromFile,
  plainText,
  type Text,
  type TextStyle,
} from "./edits/items.ts";
import type { Reader } from "./reader/index.ts";
import type { View } from "./reader/page.ts";
import { tavri } from "./tavri.ts";

/** What has been done since the file was read. Pages are named by their indices in the file. */
export interface Edits {
  readonly items: readonly Item[];
  /** The pages that stay, in their order. */
  readonly order: readonly number[];
  /** Degrees, clockwise. */
  readonly turns: Readonly<Record<number, number>>;
  readonly values: Readonly<Record<string, PdfFormValue>>;
  readonly metadata?: PdfMetadata;
}

export type ShapeTool = "ink" | "rect" | "ellipse" | "line" | "arrow";
export type MarkupTool = "highlight" | "underline" | "strikeout";
export type Tool = "select" | "picture" | "text" | "place" | ShapeTool | MarkupTool;

/** What the next click on a page does. */
export type Placing = (at: PdfPoint, pageIndex: number, view: View) => unknown;

export interface EditorState {
  readonly path: string | null;
  readonly reader: Reader | undefined;
  readonly password: string | undefined;
  /** Why the file is not shown. */
  readonly obstacle: { readonly wantsPassword: boolean; readonly text: string } | undefined;
  /** The file is being written or read: edits would name pages that are about to change. */
  readonly isBusy: boolean;
  /** Its pages stay as they are meanwhile, so fields can still be filled. */
  readonly isSaving: boolean;
  /** Another number when the pages are no longer the same ones. */
  readonly layout: number;
  readonly edits: Edits;
  readonly past: readonly Edits[];
  readonly future: readonly Edits[];
  /** What the file has of the edits, when it was saved while the user typed: its pages were not read anew then. */
  readonly written: Edits | undefined;
  readonly tool: Tool;
  readonly placing: Placing | undefined;
  readonly selected: Item | undefined;
  /** The text that is being typed. */
  readonly typing: Text | undefined;
  /** What of it the typing replaces, or where it begins; nothing when its user has gone on before it could open. */
  readonly caret: readonly [from: number, to: number] | undefined;
  /** What is typed is on its way among the edits. Until then its field takes no more, which would be lost. */
  readonly isEnding: boolean;
  /** What was typed when its user was told that it cannot be written. */
  readonly refused: Text | undefined;
  readonly isSigning: boolean;
  readonly pen: { readonly colour: string; readonly width: number };
  readonly textStyle: TextStyle;
  /** The place, in the order shown, of the page in sight. */
  readonly current: number;
  readonly zoom: number | "fit";
  /** Until the user says, they show where there is room for them. */
  readonly showsThumbnails: boolean | undefined;
}

export const noEdits = (count: number): Edits => ({
  items: [],
  order: Array.from({ length: count }, (_, index) => index),
  turns: {},
  values: {},
});

export let state: EditorState = {
  path: null,
  reader: undefined,
  password: undefined,
  obstacle: undefined,
  isBusy: true,
  isSaving: false,
  layout: 0,
  edits: noEdits(0),
  past: [],
  future: [],
  written: undefined,
  tool: "select",
  placing: undefined,
  selected: undefined,
  typing: undefined,
  caret: [0, 0],
  isEnding: false,
  refused: undefined,
  isSigning: false,
  pen: { colour: "#d0142c", width: 2 },
  textStyle: { size: 13, color: [0, 0, 0], font: "arial", bold: false, italic: false },
  current: 0,
  zoom: "fit",
  showsThumbnails: undefined,
};

const changed = new Store({});
export const { subscribe } = changed;
let lastStep: string | undefined;

export function isDirty(): boolean {
  const { past, edits, written } = state;
  return typedAnew() !== undefined || (written ? edits !== written : past.length > 0);
}
export const canEdit = () => !state.isBusy && state.reader?.isProtected === false;
export const canFill = () => canEdit() || state.isSaving;

const roomy = matchMedia("(width > 36rem)");
roomy.addEventListener("change", () => set({}));
export const hasThumbnails = () => state.showsThumbnails ?? roomy.matches;

export function set(changes: Partial<EditorState>): void {
  const wasDirty = isDirty();
  state = { ...state, ...changes };
  if (isDirty() !== wasDirty) tavri.document.setDirty(isDirty());
  changed.set({});
}

/** A part of the state; the component is drawn again when that part changes. */
export function useEditor<Part>(select: (state: EditorState) => Part): Part {
  return useSyncExternalStore(subscribe, () => select(state));
}

/** One step of undo. Changes that follow each other under the same `step` are one. */
export function change(changes: Partial<Edits>, step?: string): void {
  if (canEdit()) record(changes, step);
}

/** Fills a form's field, also while the file is being saved. */
export function fillField(value: PdfFormValue, step?: string): void {
  if (canFill()) record({ values: { ...state.edits.values, [value.name]: value } }, step);
}

function record(changes: Partial<Edits>, step?: string): void {
  const goesOn = step !== undefined && step === lastStep && state.past.length > 0;
  lastStep = step;
  const past = goesOn ? state.past : [...state.past, state.edits];
  set({ edits: { ...state.edits, ...changes }, past, future: [] });
}

/**
 * Adds items or replaces those with their ids, in one step. Deleted ones that the file never had just go, and so do
 * lines that are again as the file has them.
 */
export function put(...changed: Item[]): void {
  const all = new Map([...state.edits.items, ...changed].map(item => [item.id, item]));
  const isEdit = (item: Item) => (item.isDeleted ? isFromFile(item) : !isAsInFile(item));
  change({ items: [...all.values()].filter(isEdit) });
  const selected = changed.find(item => item.id === state.selected?.id);
  if (selected) set({ selected: selected.isDeleted ? undefined : selected });
}

/** A text as it stands among the edits. */
export const editOf = ({ id }: Text) =>
  state.edits.items.find((item): item is Text => item.id === id);

/** The text that is being typed, unless it is as the edits or the file have it. */
export function typedAnew(): Text | undefined {
  const { typing } = state;
  if (!typing) return undefined;
  const { old } = typing;
  const typed = plainText(typing.text);
  const text = old && typed === plainText(old.text) ? old.text : typed;
  const before = editOf(typing) ?? old;
  return text === (before?.text ?? "") ? undefined : { ...typing, text };
}

/** Things of the file as they are now, and the new ones of their page: from the lowest to the highest. */
export function withEdits(
  fromFile: readonly Item[],
  pageIndex: number,
  { items } = state.edits,
): Item[] {
  const edited = items.filter(item => item.pageIndex === pageIndex);
  const all = new Map([...fromFile, ...edited].map(item => [item.id, item]));
  return [...all.values()].sort((a, b) => heightOf(a) - heightOf(b));
}

export function undo(): void {
  const { past, edits, future } = state;
  travel(past.at(-1), { past: past.slice(0, -1), future: [...future, edits] });
}

export function redo(): void {
  const { past, edits, future } = state;
  travel(future.at(-1), { past: [...past, edits], future: future.slice(0, -1) });
}

function travel(edits: Edits | undefined, history: Pick<EditorState, "past" | "future">): void {
  lastStep = undefined;
  if (!edits) return;
  const current = Math.min(state.current, edits.order.length - 1);
  set({ edits, ...history, current, selected: undefined, typing: undefined });
}

export function takeTool(tool: Tool, placing?: Placing): void {
  set({ tool, placing, selected: undefined });
  // The host's worker takes a moment to start, which the first click on a line should not wait for.
  if (tool === "text") tavri.text.fonts().catch(() => {});
}
