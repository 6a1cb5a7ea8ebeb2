/** The tools that work on whole pages of the file as it lies on the disk. */
import type { OpenDialog, Page } from "../../../platform/index.ts";
import type { Handlers } from "../../common/channels.ts";
import { dialogParent, showResult } from "../../common/documents/index.ts";
import { numberOr, stringOf } from "../../common/loose-values.ts";
import { writeUnique } from "../../common/new-file.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { inTurn } from "../../common/turns.ts";
import type { Output } from "../jobs.ts";
import { outputName, unfitForNames } from "../new-files.ts";
import { pdfFilters, pdfMessage } from "./messages.ts";
import { noteSaved } from "./read-file.ts";
import { mayRewrite } from "./save.ts";
import { withSnapshot } from "./snapshots.ts";
import { canceled, granted, reply, views, work } from "./views.ts";

/**
 * Tests only that there is a list with something in it; what the entries are is left to the job.
 */
const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0;

/**
 * Each handler checks its request, asks in a dialog if it needs one, and only then starts a job in
 * the worker. Everything runs inside reply, so a thrown check and a failed job both reach the page
 * as a record. The job reads the copy that withSnapshot lends, so page numbers in a request mean
 * the pages that the page has read, even if the file on the disk has changed since.
 */
export const pageToolChannels = {
  // In the file itself.
  "pdf:insert-pdf": (page, request) =>
    reply(async () => {
      // The grant is checked before the dialog, so a refused request asks the user nothing. A
      // missing request has no path and fails here too, which is why the lines below can read its
      // fields without a question mark.
      const path = granted(page, request?.path);
      const [other] = await pick(page, "dlgInsert", { filters: pdfFilters() });
      if (!other) return canceled;
      const after = numberOr(request.afterPageIndex, -1);
      // The turn of the file is taken only after the dialog has closed; an open dialog holds up no
      // other write. The job gets two paths: the copy to read and the real file.
      return rewrite(page, path, known => work("insertPages", known, path, other, after));
    }),
  "pdf:insert-blank-page": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      return rewrite(page, path, known =>
        work("insertBlankPage", known, path, numberOr(request.afterPageIndex, -1)),
      );
    }),
  "pdf:replace-pages": (page, request) =>
    reply(async () => {
      // An empty list of pages fails with the same error as a path that is not granted.
      const path = granted(page, request?.path, isFilled(request?.pages));
      const [other] = await pick(page, "dlgReplace", { filters: pdfFilters() });
      if (!other) return canceled;
      return rewrite(page, path, known => work("replacePages", known, path, other, request.pages));
    }),
  "pdf:set-page-size": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      const { width, height } = request;
      // Number.isFinite converts nothing, so the string "595" is refused as well as NaN, Infinity,
      // zero and negative sides.
      if (![width, height].every(side => Number.isFinite(side) && side > 0)) {
        throw new Error("pdf: invalid page size");
      }
      return rewrite(page, path, known => work("resizePages", known, path, width, height));
    }),
  "pdf:crop-pages": (page, request) =>
    reply(async () => {
      // The order matters: isFilled is false for a missing request, so request.rect is read only
      // when there is a request.
      const path = granted(page, request?.path, isFilled(request?.pages) && !!request.rect);
      return rewrite(page, path, known =>
        work("cropPages", known, path, request.pages, request.rect),
      );
    }),

  // Into a new file of the usual folder.
  "pdf:extract-pages": (page, request) =>
    reply(async () => {
      // An empty list passes this check, unlike in the tools that replace or crop pages.
      const path = granted(page, request?.path, Array.isArray(request?.pages));
      return opened(request, "pages", views.of(page).askedAt, output =>
        withSnapshot(page, path, known => work("extractPages", known, request.pages, output)),
      );
    }),
  "pdf:merge-pdf": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      const others = await pick(page, "dlgMerge", { filters: pdfFilters(), multiple: true });
      if (!others.length) return canceled;
      // The moment is taken after the dialog has closed, so the time spent choosing files does not
      // count. The tools without a dialog pass the view's own askedAt.
      return opened(request, "merged", Date.now(), output =>
        withSnapshot(page, path, known => work("appendPdfs", known, others, output)),
      );
    }),
  "pdf:merge-pages": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      const { perSheet } = request;
      // 2 and 16 pass; 1, 17, 2.5 and the string "4" do not.
      if (!Number.isInteger(perSheet) || perSheet < 2 || perSheet > 16) {
        throw new Error("pdf: pages-per-sheet must be 2-16");
      }
      return opened(request, "merged-pages", views.of(page).askedAt, output =>
        withSnapshot(page, path, known => work("mergePages", known, request, output)),
      );
    }),
  "pdf:split-pages": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      if (![2, 4, 9].includes(request.perPage)) throw new Error("pdf: unsupported split grid");
      return opened(request, "split-pages", views.of(page).askedAt, output =>
        withSnapshot(page, path, known => work("splitPages", known, request.perPage, output)),
      );
    }),

  // Into a folder that the user chooses.
  "pdf:split-pdf": (page, request) =>
    reply(async () => {
      const path = granted(page, request?.path);
      return intoFolder(page, "dlgSplit", stringOf(request.baseName) || "split", output =>
        withSnapshot(page, path, known =>
          work("splitPdf", known, numberOr(request.chunkSize, 1), output),
        ),
      );
    }),
  "pdf:export-images": (page, request) =>
    reply(async () => {
      // No path is checked, because no file of the page is read: the pictures come in the request
      // itself.
      if (!isFilled(request?.images)) throw new Error("pdf: no images");
      const { images, pageNumbers, baseName } = request;
      return intoFolder(
        page,
        "dlgExportImages",
        stringOf(baseName) || "page",
        async ({ folder, name }) => {
          const paths: string[] = [];
          // One picture is written after the other, so the paths keep the order of the pictures
          // and the first path is the one that intoFolder shows.
          for (const [index, png] of images.entries()) {
            // A picture without a page number of its own is counted by its place: two pictures
            // with pageNumbers [5] become p5 and p2.
            const number = numberOr(pageNumbers?.[index], index + 1);
            paths.push(
              await writeUnique(folder, `${name}-p${number}.png`, Buffer.from(png, "base64")),
            );
          }
          return { paths };
        },
      );
    }),
} satisfies Handlers<Page>;

type Title = Parameters<typeof pdfMessage>[0];

async function pick(page: Page, title: Title, dialog: OpenDialog): Promise<string[]> {
  const picked = await showOpenDialogRemembered(dialogParent(page), {
    title: pdfMessage(title),
    ...dialog,
  });
  // A canceled dialog gives an empty list, so callers need just one test, for a missing first path
  // or for no length.
  return picked.canceled ? [] : picked.filePaths;
}

/** The file's turn lasts from reading it to writing it: of two tools, the second sees what the first has done. */
function rewrite<Done>(page: Page, path: string, job: (known: string) => Promise<Done>) {
  return inTurn(path, async () => {
    // A refusal ends the turn before the job has started, so nothing has been written.
    if (!(await mayRewrite(page, path))) return canceled;
    const done = await withSnapshot(page, path, job);
    // Takes a new snapshot while the turn still lasts, so the next tool in line works on the pages
    // as they are now. A job that throws never gets here.
    await noteSaved(page, path);
    // A job that returns nothing still gives an object, which reply can spread beside ok.
    return Object.assign({}, done);
  });
}

/** Makes a file in the usual folder, and opens it. */
async function opened<Made extends { savedPath: string }>(
  request: { suggestedName?: unknown },
  fallback: string,
  askedAt: number,
  make: (output: Output) => Promise<Made>,
): Promise<Made> {
  // An empty or unusable suggestion gives way to the fallback, such as "merged".
  const name = outputName(stringOf(request.suggestedName) || fallback, "pdf");
  const made = await make({ folder: await resolveDefaultSaveDir(), name });
  await views.reveal(made.savedPath, askedAt);
  return made;
}

/**
 * Asks for a folder, lets write fill it, and answers with the folder and the number of files.
 * Other fields of write's result, such as skips, pass through to the page; the paths themselves do
 * not.
 */
async function intoFolder(
  page: Page,
  title: Title,
  baseName: string,
  write: (output: Output) => Promise<{ paths: string[] }>,
) {
  const [folder] = await pick(page, title, { select: "folders", createFolder: true });
  if (!folder) return canceled;
  const askedAt = Date.now();
  const { paths, ...told } = await write({ folder, name: baseName.replace(unfitForNames, "_") });
  // With no file written there is nothing to show, but the reply still names the folder, with a
  // count of 0.
  if (paths[0]) showResult(paths[0], askedAt);
  return { savedDir: folder, count: paths.length, ...told };
}
