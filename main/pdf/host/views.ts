import { existsSync } from "node:fs";
import { pdfBridge } from "../../../bridge/pdf.ts";
import type { ChildView, Page } from "../../../platform/index.ts";
import { DocumentViews, madeFor } from "../../common/documents/index.ts";
import { failedReply } from "../../common/failures.ts";
import { inWorker } from "../../common/worker.ts";
import type { PrivateCopy } from "./private-copy.ts";
import type { Snapshot } from "./snapshot.ts";

interface PdfView {
  /** The file that the page shows. */
  currentPath?: string;
  /** The one other path that it may save to. A new one was free when it was granted, and replaces nothing. */
  saveTarget?: { readonly path: string; isNew: boolean; readonly isStaged: boolean };
  /** What the page knows of its file. */
  snapshot?: Snapshot | undefined;
  /** What the page reads piece by piece. After a save its reader still asks for pieces of the old file. */
  reading?: Snapshot;
  /** What other files are being made of, by their paths. */
  readonly editedCopies: Map<string, PrivateCopy>;
}

export const views = new DocumentViews<PdfView>({
  area: "pdf",
  bridge: pdfBridge,
  unknownView: "pdf: sender is not a registered PDF view",
  linkProtocols: ["http:", "https:", "mailto:"],
});

/** Runs a job. Its one queue keeps the engine's calls apart; a worker that a file has killed is started anew. */
export const work = inWorker<typeof import("../jobs.ts")>(new URL("../jobs.ts", import.meta.url), {
  memoryMb: 4096,
  timeMs: 300_000,
});

export const notGranted = "pdf: path not granted to this view";

export function createPdfTabView(path: string | undefined): ChildView {
  const isThere = path !== undefined && existsSync(path);
  const editedCopies = new Map<string, PrivateCopy>();
  const view = views.create({ editedCopies, ...(isThere && { currentPath: path }) }, madeFor(path));
  const state = views.of(view.page);
  if (isThere) state.grantedPaths.add(path);
  view.page.destroyed.once(() => {
    for (const copy of editedCopies.values()) void copy.remove();
  });
  view.page.loadStarted.on(() => {
    state.dirty = false;
  });
  return view;
}

export function isGranted(page: Page, path: unknown): path is string {
  return typeof path === "string" && views.of(page).grantedPaths.has(path);
}

/** The path, when the page may touch it and the rest of its request is well formed. */
export function granted(page: Page, path: unknown, isWellFormed = true): string {
  if (!isWellFormed || !isGranted(page, path)) throw new Error(notGranted);
  return path;
}

/** The reply of a request whose failure is a record too. */
export async function reply<Done extends object>(handle: () => Promise<Done>) {
  try {
    return { ok: true as const, ...(await handle()) };
  } catch (error) {
    return failedReply(error);
  }
}

export const canceled = { canceled: true } as const;
