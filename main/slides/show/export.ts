/** The pictures that a page made of its slides, as files, as a PDF, or on paper. */
import { access } from "node:fs/promises";
import { basename, join } from "node:path";
import type { Outcome, SlideImages } from "../../../bridge/records/slides.ts";
import { platform } from "../../../platform/current.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import {
  askForPath,
  dialogParent,
  hasExtension,
  showResult,
} from "../../common/documents/index.ts";
import { failedReply } from "../../common/failures.ts";
import { sniffImageExtension } from "../../common/picture-types.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import type { ViewChannels } from "../channels.ts";
import { slidesMessage } from "../messages/index.ts";
import type { SlidesView } from "../views.ts";
import { picturePdf } from "./picture-pdf.ts";
import { buildPrintHtml, paperOf } from "./print-page.ts";

const noMargins = { top: 0, bottom: 0, left: 0, right: 0 };
const untilDrawn =
  "Promise.allSettled([document.fonts.ready, ...[...document.images].map(image => image.decode())]).then(() => true)";

/** When the user chose where a PDF goes. The page draws its slides after that. */
const chosenAt = new Map<string, number>();

/**
 * Pictures reach an export in one of two ways: inside its request, or sent ahead one at a time by
 * `slides:export-slide`. `picturesOf` decides which.
 */
export const exportChannels = {
  async "slides:pick-export-dir"({ page }) {
    const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
      title: slidesMessage("dlgPickExportDir"),
      buttonLabel: slidesMessage("btnExport"),
      select: "folders",
      createFolder: true,
    });
    return filePaths[0] ?? null;
  },

  "slides:export-slide"(view, png, index) {
    // Cutting at `index` drops what an abandoned export left: after 0, 1, 2 and then 0, 1, two
    // pictures remain.
    view.sentAhead = [...(view.sentAhead ?? []).slice(0, index), png];
  },

  "slides:export-images": (view, { dir, baseName, ...request }) =>
    outcomeOf(async () => {
      // This empties what was sent ahead even if a check below fails, so another attempt has to
      // send its pictures again.
      const pngsBase64 = picturesOf(view, request);
      // The name is joined to `dir`, and a separator of either kind could lead out of that folder,
      // as in "../up".
      if (/[/\\]/.test(baseName)) throw new Error(`"${baseName}" is not the name of a file`);
      await access(dir);
      // Names sort in the order of the slides: 99 pictures end at "-99", while 100 begin at
      // "-001".
      const digits = pngsBase64.length >= 100 ? 3 : 2;
      const paths: string[] = [];
      for (const png of pngsBase64) {
        const path = join(dir, `${baseName}-${String(paths.length + 1).padStart(digits, "0")}.png`);
        const picture = Buffer.from(png, "base64");
        // Judged by its bytes before the write, so a picture of another kind leaves no file under
        // a PNG's name.
        if (sniffImageExtension(picture) !== "png") throw new Error("A slide's picture is no PNG");
        await writeFileAtomic(path, picture, { flush: false });
        paths.push(path);
      }
      return { ok: true, paths };
    }),

  async "slides:pick-export-pdf-path"({ page }, defaultPath) {
    const filters = [{ name: "PDF", extensions: ["pdf"] }];
    const title = slidesMessage("dlgExportPdf");
    const path = await askForPath(page, { title, defaultPath, filters });
    // `slides:export-pdf` looks this time up by the path and hands it to `showResult`; a path that
    // was not picked here counts as 0.
    if (path) chosenAt.set(path, Date.now());
    return path ?? null;
  },

  "slides:export-pdf": (view, { widthPx, heightPx, filePath, ...request }) =>
    outcomeOf(async () => {
      const pngsBase64 = picturesOf(view, request);
      // The path comes with the request, not from the dialog, so its ending is checked here before
      // anything is overwritten.
      if (!hasExtension(filePath, "pdf"))
        throw new Error(`"${basename(filePath)}" is not the name of a PDF`);
      const slides = { pngsBase64, widthPx, heightPx };
      const paper = paperOf(slides);
      const pngs = pngsBase64.map(png => Buffer.from(png, "base64"));
      const options = { paper, margins: noMargins, backgrounds: true };
      // `picturePdf` gives nothing for pictures that it cannot embed as they are, and then a
      // hidden page prints them. Only that second way uses `options`.
      const pdf =
        picturePdf(pngs, paper) ??
        (await platform.pages.printHidden(buildPrintHtml(slides), options));
      await writeFileAtomic(filePath, pdf);
      showResult(filePath, chosenAt.get(filePath) ?? 0);
      return { ok: true, path: filePath };
    }),

  "slides:print": (view, request) =>
    outcomeOf(async () => {
      // Built before the hidden page exists: a damaged picture throws here and leaves nothing to
      // close.
      const html = buildPrintHtml({ ...request, pngsBase64: picturesOf(view, request) });
      const sheets = platform.pages.createHidden(dialogParent(view.page));
      try {
        await sheets.loadHtml(html);
        // Printing sooner could give empty sheets. A picture that cannot be decoded does not hold
        // this up, since `allSettled` waits for failures too.
        await sheets.run(untilDrawn);
        const outcome = await sheets.print({ backgrounds: true });
        if (outcome.ok) return { ok: true };
        // A cancelled dialog is told by this exact text, and the reply then carries no `error`.
        const isCancelled = outcome.reason === "Print job canceled";
        return isCancelled ? { ok: false } : { ok: false, error: outcome.reason };
      } finally {
        sheets.close();
      }
    }),
} satisfies ViewChannels;

/**
 * `splice(0)` takes the pictures out of the view, so the next export cannot get them again. With
 * none from either source the list is empty.
 */
function picturesOf(view: SlidesView, { pngsBase64 }: Pick<SlideImages, "pngsBase64">): string[] {
  return pngsBase64.length > 0 ? pngsBase64 : (view.sentAhead?.splice(0) ?? []);
}

/**
 * A failure becomes a reply instead of a rejection. `error` stands after the spread, so the thrown
 * error's text wins over one from `failedReply`.
 */
function outcomeOf<Value>(work: () => Promise<Outcome<Value>>): Promise<Outcome<Value>> {
  return work().catch(error => ({ ...failedReply(error), error: String(error) }));
}
