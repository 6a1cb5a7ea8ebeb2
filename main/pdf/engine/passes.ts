/** The two ways in which edits go through a document, page by page: to be applied, and to be looked for afterwards. */
import type { PdfObstacle } from "../../../bridge/records/pdf.ts";
import { Failure, failedReply } from "../../common/failures.ts";
import { ProtectedPdfError } from "../../common/pdf/index.ts";
import { hasPage, type OpenPage, saveDoc, withDocument, withPage } from "./documents.ts";
import { mixesCodes } from "./mixed-codes.ts";
import type { PdfFile } from "./pdf-file.ts";
import { engine, isEngineDeath } from "./pdfium.ts";
import { drawWholePage } from "./pixels.ts";

interface OnPage {
  readonly pageIndex: number;
}

/** What is wrong on a page of the saved file. */
export interface PdfVerifyIssue extends OnPage {
  readonly reason: string;
}

export interface PagePass<Edit> extends OpenPage {
  readonly edits: readonly Edit[];
  /** Applies an edit. What `work` throws becomes the reason why it is skipped. */
  attempt(edit: Edit, work: () => unknown): Promise<void>;
  skip(edit: Edit, why: PdfObstacle): void;
}

export interface Passed<Edit> {
  /** The very input when nothing was applied. */
  readonly file: PdfFile;
  readonly skipped: { readonly edit: Edit; readonly why: PdfObstacle }[];
}

export function byPage<T extends OnPage>(edits: readonly T[]): Map<number, T[]> {
  return Map.groupBy(edits, edit => edit.pageIndex);
}

/** `onApplied` hears of every edit that went well. */
export function passOver<Edit>(
  open: OpenPage,
  edits: readonly Edit[],
  skip: PagePass<Edit>["skip"],
  onApplied?: () => void,
): PagePass<Edit> {
  const attempt = async (edit: Edit, work: () => unknown) => {
    try {
      await work();
      onApplied?.();
    } catch (error) {
      if (isEngineDeath(error)) throw error;
      const { error: reason, code } = failedReply(error);
      skip(edit, { reason, ...(code && { code }) });
    }
  };
  return { ...open, edits, attempt, skip };
}

/** Changes a page that is only going to be drawn. False when an edit could not be applied. */
export async function tryOn<Edit>(
  open: OpenPage,
  edits: readonly Edit[],
  applyTo: ApplyTo<Edit>,
): Promise<boolean> {
  let isWhole = true;
  const skip = () => {
    isWhole = false;
  };
  if (edits.length) await applyTo(passOver(open, edits, skip));
  return isWhole;
}

/** Lends a file as an open document, to be changed. Fails for one whose protection no save could keep. */
export async function withChangeable<T>(
  file: PdfFile,
  use: (document: number) => Promise<T>,
): Promise<T> {
  return withDocument(file, document => {
    if (engine.EPDF_IsEncrypted(document)) throw new ProtectedPdfError();
    return use(document);
  }).catch(error => {
    throw error.code === "password" ? new ProtectedPdfError() : error;
  });
}

type ApplyTo<Edit> = (pass: PagePass<Edit>) => Promise<void>;

/** Applies edits to the content of their pages. Fails when a page cannot be written as it looks. */
export async function pagePass<Edit extends OnPage>(
  input: PdfFile,
  all: readonly Edit[],
  applyTo: ApplyTo<Edit>,
): Promise<Passed<Edit>> {
  if (!all.length) return { file: input, skipped: [] };
  return withChangeable(input, async document => {
    const { skipped, isChanged } = await editPages(document, all, applyTo);
    return { file: isChanged ? saveDoc(document) : input, skipped };
  });
}

/** The same in a document that is open. */
export async function editPages<Edit extends OnPage>(
  document: number,
  all: readonly Edit[],
  applyTo: ApplyTo<Edit>,
): Promise<Pick<Passed<Edit>, "skipped"> & { isChanged: boolean }> {
  const skipped: Passed<Edit>["skipped"] = [];
  const skip = (edit: Edit, why: PdfObstacle) => void skipped.push({ edit, why });
  const looks: (OnPage & { look: Uint8Array })[] = [];

  const editPage = async (open: OpenPage, pageIndex: number, edits: Edit[]) => {
    let isChanged = false;
    const noteChange = () => {
      isChanged = true;
    };
    await applyTo(passOver(open, edits, skip, noteChange));
    if (!isChanged) return true;
    looks.push({ pageIndex, look: lookOf(open.page) });
    if (engine.FPDFPage_GenerateContent(open.page)) return true;
    throw new Error(`could not regenerate page ${pageIndex + 1}`);
  };

  for (const [index, edits] of byPage(all)) {
    if (!hasPage(document, index))
      for (const edit of edits) skip(edit, { reason: "page does not exist" });
    else if (!(await withPage(document, index, open => editPage(open, index, edits)))) {
      throw new Error(`could not load page ${index + 1}`);
    }
  }
  refuseIssues(
    await checkPages(document, looks, async ({ page }, checks) => {
      const isSame = checks.every(({ look }) => isAlike(look, lookOf(page)));
      const pageIndex = checks[0]?.pageIndex ?? 0;
      return isSame && !(await mixesCodes(document, pageIndex)) ? [] : [changedLook];
    }),
  );
  return { skipped, isChanged: looks.length > 0 };
}

/** The engine writes a changed page anew from what it has understood of it, which is not always everything. */
const changedLook = "other parts of the page would change too";
const lookSide = 500;

const lookOf = (page: number) => drawWholePage(page, lookSide, false).bgra;

/** Rounded coordinates shade the edges of shapes a little differently. */
function isAlike(a: Uint8Array, b: Uint8Array): boolean {
  let differing = 0;
  for (let i = 0; i < a.length; i++) if (Math.abs((a[i] ?? 0) - (b[i] ?? 0)) > 64) differing++;
  return a.length === b.length && differing <= 60;
}

/** Looks at pages as they are read anew; `check` gives the reasons of what fails on one. */
export async function checkPages<Check extends OnPage>(
  document: number,
  all: readonly Check[],
  check: (open: OpenPage, checks: Check[]) => string[] | Promise<string[]>,
): Promise<PdfVerifyIssue[]> {
  const issues: PdfVerifyIssue[] = [];
  for (const [pageIndex, checks] of byPage(all)) {
    const unseen = hasPage(document, pageIndex)
      ? "page unreadable in saved output"
      : "page missing from saved output";
    const reasons = await withPage(document, pageIndex, open => check(open, checks));
    for (const reason of reasons ?? checks.map(() => unseen)) issues.push({ pageIndex, reason });
  }
  return issues;
}

/** Ends a save in which anything was found wrong. */
export function refuseIssues(issues: readonly PdfVerifyIssue[]): void {
  const [first] = issues;
  if (!first) return;
  const pages = [...new Set(issues.map(issue => issue.pageIndex + 1))].sort((a, b) => a - b);
  throw new Failure(
    "PAGES_WOULD_CHANGE",
    `save-verify-failed pages=${pages.join(",")}: ${first.reason}; the file was not written`,
    { about: pages.join(", ") },
  );
}

/** Skips as the page is told of them: by their places in the list that it sent. */
export function skipsByIndex<Edit extends OnPage>(all: readonly Edit[], { skipped }: Passed<Edit>) {
  return skipped.map(({ edit, why }) => ({
    editIndex: all.indexOf(edit),
    pageIndex: edit.pageIndex,
    ...why,
  }));
}
