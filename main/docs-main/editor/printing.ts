/** A page as it stands, on paper and as PDF. */
import type { DocsFailure, DocsFileResult } from "../../../bridge/records/docs.ts";
import type { Page } from "../../../platform/index.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { askForPath } from "../../common/documents/index.ts";
import { failedReply } from "../../common/failures.ts";
import { isInsideFolder } from "../../common/inside-folder.ts";
import { inWorker } from "../../common/worker.ts";
import { docsText } from "./messages.ts";
import { views } from "./views.ts";

const twipsPerInch = 1440;

const run = inWorker<typeof import("../../common/pdf/index.ts")>(
  new URL("../../common/pdf/index.ts", import.meta.url),
  { memoryMb: 2048, timeMs: 120_000 },
);

/** A print that the user has cancelled is no error. */
export async function print(page: Page): Promise<{ ok: boolean; error?: string }> {
  const outcome = await page.print({ margins: "none" });
  return outcome.ok || /cancel/i.test(outcome.reason)
    ? { ok: outcome.ok }
    : { ok: false, error: outcome.reason };
}

export function exportPdf(
  page: Page,
  document: string,
  width: number,
  height: number,
  target?: string | null,
) {
  return writePdf(page, document, target, () => printToPdf(page, width, height));
}

export function printToBase64(
  page: Page,
  width: number,
  height: number,
): Promise<{ ok: true; base64: string } | DocsFailure> {
  return printToPdf(page, width, height).then(
    pdf => ({ ok: true, base64: Buffer.from(pdf).toString("base64") }),
    failedReply,
  );
}

/** A document whose sections differ in their paper is printed in parts, which are joined here. */
export function saveMergedPdf(
  page: Page,
  document: string,
  parts: string[],
  target?: string | null,
) {
  return writePdf(page, document, target, () =>
    run(
      "joinPdfs",
      parts.map(part => Buffer.from(part, "base64")),
    ),
  );
}

function printToPdf(page: Page, width: number, height: number): Promise<Uint8Array> {
  return page.printToPdf({
    backgrounds: true,
    paper: { width: width / twipsPerInch, height: height / twipsPerInch },
    margins: { top: 0, bottom: 0, left: 0, right: 0 },
  });
}

async function writePdf(
  page: Page,
  document: string,
  target: string | null | undefined,
  make: () => Promise<Uint8Array>,
): Promise<DocsFileResult> {
  const { exportTargets } = views.of(page);
  if (target && !exportTargets.has(target) && !isInTestFolder(target)) {
    return { ok: false, error: "export target is not an authorized path" };
  }
  const dialog = {
    title: docsText("dlgExportPdf"),
    defaultPath: `${String(document).replace(/\.docx$/i, "")}.pdf`,
    filters: [{ name: "PDF", extensions: ["pdf"] }],
  };
  const path = target || (await askForPath(page, dialog));
  if (!path) return { ok: false };
  const askedAt = Date.now();
  exportTargets.add(path);
  try {
    await writeFileAtomic(path, await make());
    await views.reveal(path, askedAt);
    return { ok: true, path };
  } catch (error) {
    return failedReply(error);
  }
}

function isInTestFolder(path: string): boolean {
  const folder = process.env.DUNMO_TEST_EXPORT_DIR;
  return Boolean(folder && isInsideFolder(folder, path));
}
