/**
 * The slides page keeps no deck: the host holds it, and answers with scenes. Here stand the channels about a deck as a
 * whole; those that edit it stand in `slides-edits.ts` and `slides-structure.ts`.
 *
 * No channel fails because the page has no deck or an edit is refused: it answers null, false or an empty value.
 */

import type { FailedReply } from "../../main/common/failures.ts";
import type { PrivateFontFace } from "../../main/deck/fonts/private-faces.ts";
import type { SlideSize } from "../../main/deck/model/index.ts";
import type { CanvasEditScript, EditOp, TxnResult } from "../../main/deck/ops/index.ts";
import type { SlideRender } from "../../main/deck/render/scene/index.ts";
import type { EditParagraph } from "../../main/deck/writers/index.ts";
import type { SaveTarget } from "./document-page.ts";

export interface DeckChangedEvent {
  slides: SlideRender[];
  /** EMU. */
  size: SlideSize;
}

export interface OpenDeckResult extends DeckChangedEvent {
  /** Empty while the deck is untitled. */
  path: string;
  /** The theme's font for body text. */
  defaultFont?: string;
  /** Only the first slide has its pictures: `slides:get-some-slides` gives the others theirs. */
  lacksPictures?: true;
  /** Only the first slide has been read yet, and the others are blank: the page asks for its deck again. */
  isBeginning?: true;
  /** What a page would have to ask for before it draws that slide. */
  privateFaces?: (PrivateFontFace & { bytes: Uint8Array | null })[];
}

/** What a page would rather see soon than whole. */
export interface DeckWish {
  readonly firstSlideAlone?: boolean;
  readonly picturesLater?: boolean;
}

/** What became of a step that is to be taken back, or made again, in a deck that others edit too. */
export interface StepInRoom {
  slides?: SlideRender[];
  /**
   * Why it stays: others have changed a slide of it since; it was no change of slides; no message to the room holds it.
   * "partly": some of it may not come into a room.
   */
  notUndone?: "others" | "whole" | "large" | "partly";
}

export interface HistoryState {
  canUndo: boolean;
  canRedo: boolean;
}

/** Without an error the user cancelled. */
export type Outcome<Value = unknown> =
  ({ ok: true } & Value) | (Partial<FailedReply> & { ok: false });
export type SlidesSaveReply = Outcome<{ path: string; slides: SlideRender[] }>;

export interface TxnReply {
  applied: boolean;
  dryRun?: true;
  plan?: readonly string[];
  records?: { op: string; target?: string; created?: readonly string[] }[];
  failures?: { index: number; error: string }[];
  /** When it was applied. */
  slides?: SlideRender[];
}

/** An op as it was applied. A peer finds its target by `slideId` and `elementKey`: model ids are each host's own. */
export interface AppliedOp {
  op: EditOp;
  slideId?: string;
  elementKey?: string;
  created?: readonly string[];
}

/** The text in which the user is typing, by keys that hold wherever it goes. Without an element: the slide's notes. */
export interface TypedIn {
  readonly slide: string;
  readonly el?: string | undefined;
  readonly group?: string | undefined;
  readonly row?: number | undefined;
  readonly col?: number | undefined;
}

/** What a peer's ops have meant for what was done here and has no place in the room's order yet. */
export interface MadeRoom {
  /** The transactions that had to be made otherwise, by their places among those that wait. */
  readonly remade?: readonly { readonly at: number; readonly ops: readonly EditOp[] }[];
  /** Where the deck lies as it was, when something that was written here has no place any more. */
  readonly kept?: string;
  /** Something stands twice, or is still there though it was deleted here: others have written in that place too. */
  readonly keepsBoth?: boolean;
  /** Why a step that was taken back here, or made again, is as it was before. */
  readonly notUndone?: "others";
}

/** What tells a deck from others, also from one that looks like it. */
export interface Telling {
  readonly notes: readonly string[];
  /** Of which slides it has, their comments, the numbers of their charts, and their pictures. */
  readonly digest: string;
}

export interface ShownDeck extends Telling {
  readonly slides: readonly SlideRender[];
}

/** What was done in a deck that may have a room before its page came there. */
export interface EarlierSteps {
  readonly steps: readonly (readonly EditOp[])[];
  /** How it was in its file, as it was opened and later, behind so many of the steps; nothing when there are no steps. */
  readonly states: readonly (ShownDeck & { readonly behind: number })[];
  /** What was done before the deck was opened may be unknown to its room too. */
  readonly isAhead: boolean;
}

/** The deck that others have on Drive, without what was done here. */
export interface OthersDeck {
  /** They have written since this one was last in step. */
  readonly isBehind: boolean;
  /** Nothing where nobody knows what was done here. */
  readonly shown?: ShownDeck;
}

export type LandingMode = "append" | "replace_at" | "insert_at" | "replace";

export interface LandedPages extends OpenDeckResult {
  appendedFrom?: number;
  /** Why some pages were not appended. */
  fallbackReason?: string;
  replacedIndex?: number;
  insertedIndex?: number;
}

export interface StyleTemplateInfo {
  name: string;
  topic: string;
  createdAt: string;
}

export interface FontCatalogState {
  family: string;
  script: "latin" | "ja" | "ko" | "sc" | "tc";
  installed: boolean;
  downloading: boolean;
}

/**
 * The page draws the slides itself: a PNG for each, without the "data:" head, and their size. An empty list stands for
 * those that the page has sent ahead.
 */
export interface SlideImages {
  pngsBase64: string[];
  widthPx: number;
  heightPx: number;
}

export type PrintLayout = "full" | "notes" | "handout2" | "handout3" | "handout6";

export interface SlidesPrintRequest extends SlideImages {
  layout?: PrintLayout;
  /** By slide. */
  notes?: string[];
  orientation?: "portrait" | "landscape";
  frame?: boolean;
}

declare module "../define.ts" {
  interface Requests {
    /** A page's first request: its tab's deck, or after a reload the one it had. Null: it has none. */
    "slides:consume-pending-open": (fitWidthPx: number, wish?: DeckWish) => OpenDeckResult | null;
    /** These three replace the page's deck without a question. A file that is no deck fails the request. */
    "slides:open": (fitWidthPx: number) => OpenDeckResult | null;
    "slides:open-path": (path: string, fitWidthPx: number) => OpenDeckResult | null;
    "slides:new-blank": (fitWidthPx: number) => OpenDeckResult;
    "slides:recent": () => string[];
    "slides:get-render-slides": () => SlideRender[] | null;
    /** Those of the deck's slides that have these `durableId`s, in the deck's order. */
    "slides:get-some-slides": (durableIds: string[]) => SlideRender[];

    "slides:is-dirty": () => boolean;
    "slides:save": () => SlidesSaveReply;
    "slides:save-as": (defaultPath?: string) => SlidesSaveReply;
    /** To a chosen place; the name ends in ".pptx". */
    "slides:save-toi": (name: string, destination: SaveTarget) => SlidesSaveReply;
    /** Whether a first save made up the name of this file. */
    "slides:is-untitled": (path: string) => boolean;

    /** Null with nothing to undo, and in the master view. */
    "slides:undo": () => SlideRender[] | StepInRoom | null;
    "slides:redo": () => SlideRender[] | StepInRoom | null;
    /** All edits until the end of the batch are one step. Batches nest. */
    "slides:history-batch-begin": () => boolean;
    /** The id by which the deck before the batch can be restored, once; null when nothing changed. */
    "slides:history-batch-end": () => number | null;
    "slides:ai-snapshot-restore": (id: number) => SlideRender[] | null;

    /** Up to 50 named ops as one step. */
    "slides:apply-txn": (request: {
      ops: readonly EditOp[];
      isolation?: "atomic" | "per_op";
      dryRun?: boolean;
    }) => TxnReply | null;
    "slides:apply-edit-script": (
      script: CanvasEditScript,
    ) => { slide: SlideRender } | { error: string } | null;
    /**
     * A peer's ops: they are not relayed again, and no scenes come with the answer. Null when they are refused. `isApart`:
     * what was done here and has no place yet was done far from them.
     */
    "slides:cowork-ap": (
      ops: readonly EditOp[],
      typedIn?: TypedIn,
      isApart?: boolean,
    ) => (TxnResult & MadeRoom) | null;
    /**
     * What the user has made of a text, or of a slide's notes, until the page knew that somebody had deleted it: for the
     * copy that was kept then. False when there is none.
     */
    "slides:cowork-giu": (typed: readonly EditParagraph[] | string) => boolean;
    /** So many transactions of this page now have their place in the room's order; without a number all of them. */
    "slides:cowork-xong": (count?: number) => boolean;
    "slides:cowork-dau": () => Telling;
    /** To be asked when the page goes in. */
    "slides:cowork-truoc": () => EarlierSteps;
    /** Null while Drive does not tell. */
    "slides:cowork-ban-khac": () => OthersDeck | null;
    /**
     * Takes that deck with the transactions that the room has made `later`, and makes on it what was done here. `known`:
     * the numbers of ops that the room has. Null when it was not asked for before.
     */
    "slides:cowork-theo-ban-khac": (
      known: readonly number[],
      later: readonly (readonly EditOp[])[],
      typedIn?: TypedIn,
    ) => (EarlierSteps & Pick<MadeRoom, "kept" | "keepsBoth">) | null;
    /** All of the deck is in the file on Drive, where a peer has saved it: nothing here is unsaved. */
    "slides:cowork-da-luu": () => boolean;
    /** The deck's room: at `url` when there is one, else on 127.0.0.1 at `port`. */
    "slides:cowork-xin-phien": () =>
      | { ok: true; path: string; phong: string; token: string; url?: string; port?: number }
      | { ok: false; error: string };

    /** Builds one slide from the description of a page on a canvas of 1280 × 720; the marker names it for landing. */
    "slides:local-page-generate": (request: {
      specJson: string;
    }) => { ok: true; marker: string; imageFailures?: string[] } | { ok: false; error: string };
    /** "replace" makes a new deck, which undo takes back. The deck is written to the default folder at once. */
    "slides:land-generated-pages": (
      markers: string[],
      fitWidthPx: number,
      mode: LandingMode,
      index?: number,
      title?: string,
    ) => LandedPages | { error: string };
    "slides:cloud-gen-status": () => { enabled: false };
    "slides:cloud-page-generate": (request?: unknown) => { ok: false; error: string };
    "ai:generate-image": (request?: unknown) => { error: string };
    "ai:analyze-media": (request?: unknown) => { error: string };
    /** Keeps a description of the deck's style beside its file. */
    "ai:save-sidecar": (style: object) => { ok: boolean };
    "ai:save-style-template": (
      name: string,
      template: { styleSkill: unknown; topic?: string; createdAt?: string },
    ) => Outcome;
    "ai:list-style-templates": () => StyleTemplateInfo[];
    "ai:load-style-template": (name: string) => Outcome<{ styleSkill: unknown; topic: string }>;

    /** Empty where no server is named. */
    "slides:font-catalog": () => FontCatalogState[];
    "slides:font-download": (family: string) => Outcome;
    "slides:font-install-local": () => { families: string[] };
    /** The catalogue's families that the deck uses and the computer lacks. */
    "slides:font-missing": () => string[];
    /** The faces that the page must load before it draws. The list grows as scenes are made. */
    "slides:private-font-faces": () => PrivateFontFace[];
    "slides:private-font-data": (id: string) => Uint8Array | null;

    /** Opens the page with the query `mode=audience` on another display, when there is one. */
    "slides:presenter-start": () => { audience: boolean };
    "slides:presenter-swap": () => boolean;
    "slides:presenter-end": () => void;
    /** What the presenter last sent as its state, or null. */
    "slides:audience-ready": () => unknown;
    /** Gives the page the keyboard; on macOS its window also fills the screen. */
    "slides:show-fullscreen": (on: boolean) => void;

    "slides:pick-export-dir": () => string | null;
    /** Sends a picture ahead, by its place among those of the next export: all at once would hold up both sides. */
    "slides:export-slide": (pngBase64: string, index: number) => void;
    "slides:export-images": (request: {
      pngsBase64: string[];
      dir: string;
      /** Without any folder. */
      baseName: string;
    }) => Outcome<{ paths: string[] }>;
    "slides:pick-export-pdf-path": (defaultPath: string) => string | null;
    "slides:export-pdf": (request: SlideImages & { filePath: string }) => Outcome<{ path: string }>;
    "slides:print": (request: SlidesPrintRequest) => Outcome;
  }
  interface Sends {
    /** With true, a deck that has a file is saved at closing without a question. */
    "slides:autosave-pref": (on: boolean) => void;
    /** The host passes these three on unread. */
    "slides:presenter-sync": (state: unknown) => void;
    "slides:presenter-ink": (ink: unknown) => void;
    "slides:audience-nav": (wish: unknown) => void;
  }
  interface Events {
    "slides:history-changed": (state: HistoryState) => void;
    /** After each change of a deck that several pages show, to all of them; and after fonts changed. */
    "slides:deck-changed": (deck: DeckChangedEvent) => void;
    "slides:renamed": (path: string) => void;
    "slides:fonts-changed": () => void;
    /** The ops of each transaction made here. Some hold bytes. */
    "slides:cowork-ops": (ops: AppliedOp[]) => void;
    "slides:show-sync": (state: unknown) => void;
    "slides:show-ink": (ink: unknown) => void;
    "slides:audience-nav": (wish: unknown) => void;
  }
}
