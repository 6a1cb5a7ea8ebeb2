import type { AppliedOp } from "../../../bridge/records/slides.ts";
import type { OnSlide } from "../../../bridge/records/slides-edits.ts";
import { FileGuard } from "../../common/documents/index.ts";
import type { Box, SlideElement, SlideModel } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { type DeckSnapshot, findElementByRef, isSlideDirty } from "../../deck/writers/index.ts";
import type { Found } from "./as-of-now.ts";
import { noSteps, type RoomSteps } from "./room-steps.ts";

/** Who made a transaction; "reset" stands for a snapshot that was put back. */
export type OpSource = "edit" | "batch" | "script" | "generate" | "reset";

export interface OpLogEntry {
  readonly seq: number;
  readonly source: OpSource;
  readonly ops: readonly AppliedOp[];
}

/** One open deck, shared by all views that show it. */
export interface SlidesSession {
  /** The page that opened it: while it lives, it relays the deck's ops to a room. */
  wcId: number;
  /** Empty while the deck is untitled. */
  path: string;
  readonly guard: FileGuard;
  opened: OpenedDeck;
  /** How wide scenes are made. */
  fitWidthPx: number;

  /** The deck differs from its file, whatever the flags of its slides say. */
  metaDirty: boolean;
  /** Counts up with every change: whoever waits for something tells by it whether the deck has moved on. */
  changes: number;
  /** The master or layout that is open in the master view. */
  masterEdit?: { readonly partPath: string; readonly slide: SlideModel };
  /** `fitted-pictures.ts` has the way in and out. */
  readonly pictureFrames: Map<string, Box>;
  /** A drag is under way, and its step of undo is taken. */
  transformPreview: boolean;

  /** Newest last. */
  undoStack: DeckSnapshot[];
  redoStack: DeckSnapshot[];
  historyBatch?: HistoryBatch;
  /** Where the step began that is being made. */
  stepStart?: DeckSnapshot;
  /** What the user can take back while others edit the deck too. */
  roomSteps: RoomSteps;
  readonly aiSnapshots: Map<number, DeckSnapshot>;
  opLog: OpLogEntry[];
  unconfirmed?: Unconfirmed;
  /** Nothing when nobody can tell. */
  ahead?: Ahead | undefined;
  /** What was unconfirmed in the states that undo goes back to, since the deck was last in a room. */
  madeBy: WeakMap<DeckSnapshot, Unconfirmed>;
}

/** What was done here, in its order, since the deck was last as the room has it; before it is in one, since it was opened. */
export interface Unconfirmed {
  readonly before: DeckSnapshot;
  readonly transactions: readonly SharedTransaction[];
  /** So many of the first the room has put in their place by now. */
  readonly confirmed: number;
  /** How the deck was written to its file before it was in a room, each behind so many transactions. */
  readonly saves?: readonly { readonly behind: number; readonly deck: DeckSnapshot }[];
}

export interface SharedTransaction {
  readonly ops: readonly EditOp[];
  /** What each op found in its place. */
  readonly found: readonly Found[];
  /** The model ids of what they made here. */
  readonly created: readonly string[];
  /** The numbers of the ops that it takes back. */
  readonly undoes?: readonly number[] | undefined;
}

/** What has led to a deck, before it was opened or while it was away from its room, since that had all of it. */
export interface Ahead {
  readonly steps: readonly SharedTransaction[];
  /** The version on Drive that the first of them was made on, once a save has noted it. */
  readonly base?: number | undefined;
}

export const nothingAhead: Ahead = { steps: [] };

/** What was done here and has not come into the room, as far as anybody knows. */
export const stepsAheadOfRoom = ({ ahead, unconfirmed }: SlidesSession) => [
  ...(ahead?.steps ?? []),
  ...(unconfirmed?.transactions.slice(unconfirmed.confirmed) ?? []),
];

interface HistoryBatch {
  depth: number;
  /** The deck, its steps of undo and its count of changes when the batch began. */
  readonly before: DeckSnapshot;
  readonly undoStack: readonly DeckSnapshot[];
  readonly changes: number;
}

const usualWidthPx = 960;

export function newSession(
  wcId: number,
  path: string,
  opened: OpenedDeck,
  fitWidthPx: number,
  guard = new FileGuard(),
): SlidesSession {
  return {
    wcId,
    path,
    guard,
    opened,
    fitWidthPx: widthOr(fitWidthPx, usualWidthPx),
    metaDirty: false,
    changes: 0,
    pictureFrames: new Map(),
    transformPreview: false,
    undoStack: [],
    redoStack: [],
    roomSteps: noSteps,
    aiSnapshots: new Map(),
    opLog: [],
    madeBy: new WeakMap(),
    ahead: nothingAhead,
  };
}

export function isSessionDirty({ metaDirty, opened }: SlidesSession): boolean {
  return metaDirty || opened.deck.slides.some(isSlideDirty);
}

export function markChanged(session: SlidesSession): void {
  session.metaDirty = true;
  session.changes++;
}

export function slideAt({ opened }: SlidesSession, index: number): SlideModel | undefined {
  return Number.isInteger(index) ? opened.deck.slides[index] : undefined;
}

/** The selected elements of a slide from back to front, in whatever order they were selected. */
export function selectedElements(
  session: SlidesSession,
  { slideIndex, sourceIds }: OnSlide & { sourceIds: readonly string[] },
): SlideElement[] {
  const slide = slideAt(session, slideIndex);
  const selected = new Set(sourceIds.map(id => slide && findElementByRef(slide, id)));
  return slide?.elements.filter(element => selected.has(element)) ?? [];
}

/** The width that a page names, unless it has none yet, as while it is hidden. */
export function widthOr(fitWidthPx: unknown, otherwise: number): number {
  return Number.isFinite(fitWidthPx) && Number(fitWidthPx) > 0 ? Number(fitWidthPx) : otherwise;
}

/** All later scenes are made at this width. */
export function keepWidth(session: SlidesSession, fitWidthPx: unknown): void {
  session.fitWidthPx = widthOr(fitWidthPx, session.fitWidthPx);
}
