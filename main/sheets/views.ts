import { join } from "node:path";
import { sheetsBridge } from "../../bridge/sheets.ts";
import { platform } from "../../platform/current.ts";
import type { ChildView } from "../../platform/index.ts";
import type { Handlers } from "../common/channels.ts";
import {
  type DocumentView,
  DocumentViews,
  madeFor,
  type PageReply,
  type RecoveryChoice,
} from "../common/documents/index.ts";
import { SaveTransferStore } from "./save/transfers.ts";
import type { WorkbookSession } from "./sessions/session.ts";

interface SheetsViewState {
  /** Its open workbooks, by the sidecar's id. */
  readonly sessions: Map<string, WorkbookSession>;
  readonly saveTransfers: SaveTransferStore;
  /** What the page's next "workbook:select" opens without a dialog. */
  queuedPath?: string;
  /** Its tab opened without a file, and the page has not asked for one yet. */
  wantsBlank: boolean;
  /** How many unsaved edits the page has last reported. */
  pendingEdits: number;
  /** The offer of a recovery copy, while the page shows it. */
  recoveryPrompt?: PageReply<RecoveryChoice>;
  /** Whether the page has written the recovery copy that a quit has asked for. */
  lastCopy?: PageReply<boolean>;
}

export type SheetsView = DocumentView & SheetsViewState;
export type SheetsChannels = Handlers<SheetsView>;

export const views = new DocumentViews<SheetsViewState>({
  area: "workbook",
  bridge: sheetsBridge,
  unknownView: "Untrusted IPC sender.",
  linkProtocols: [],
});

/** The workbooks in there have been given no name and no place by their user, in whichever run they were made. */
export const untitledFolder = () => join(platform.app.folder("userData"), "sheets-untitled");

/** A view for a tab; without a path it gets a blank workbook. */
export function createSheetsView(path: string | undefined): ChildView {
  const view = views.create(
    {
      sessions: new Map(),
      saveTransfers: new SaveTransferStore(),
      queuedPath: path,
      wantsBlank: path === undefined,
      pendingEdits: 0,
    },
    { mode: "tab", ...madeFor(path) },
  );
  // Warnings and errors are in the tab's own log.
  view.page.consoleLine.on(({ level, text }) => {
    if (level < 2 && !platform.app.packaged) console.error(`[renderer:${level}] ${text}`);
  });
  return view;
}
