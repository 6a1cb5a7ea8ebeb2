/** From a PDF to a file of Word, Excel or PowerPoint, through a process of its own. */
import { fork } from "node:child_process";
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import type {
  ConvertMessage,
  ConvertRequest,
  ConvertResult,
  OfficeFormat,
} from "../../../bridge/records/pdf.ts";
import type { Page } from "../../../platform/index.ts";
import { failedReply } from "../../common/failures.ts";
import { stringOf } from "../../common/loose-values.ts";
import { writeUnique } from "../../common/new-file.ts";
import { pdfiumWasmPath } from "../../common/pdfium.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { currentLanguage } from "../../common/translator.ts";
import { outputName } from "../new-files.ts";
import { withSnapshot } from "./snapshots.ts";
import { isGranted, notGranted, views } from "./views.ts";

/**
 * The messages that end a conversion, whether it succeeded or failed.
 */
type Outcome = Exclude<ConvertMessage, { type: "progress" }>;

const convertWorkerPath = fileURLToPath(
  new URL("../../../resources/modules/pdf/convert/worker.ts", import.meta.url),
);

/** The new file lands in the save folder, and opens. */
export async function convertToOffice(
  page: Page,
  request: { path: string; format: OfficeFormat; suggestedName?: string; password?: string },
): Promise<ConvertResult> {
  // A missing request leaves `format` undefined, which the next check refuses.
  const { path, format, suggestedName, password } = request ?? {};
  if (!["docx", "xlsx", "pptx"].includes(format) || !isGranted(page, path)) {
    return { ok: false, error: notGranted };
  }
  // Checked before a name is taken in the save folder, so nothing has to be cleaned up here.
  if (!existsSync(convertWorkerPath)) {
    return { ok: false, error: "pdf: convert worker missing", code: "no-worker" };
  }
  // Read before the long wait, so that `reveal` gets the time of the request and not that of its
  // end.
  const { askedAt } = views.of(page);
  let targetPath: string | undefined;
  try {
    // "Report.PDF" is cut to "Report" before the new ending is added; a name that was nothing but
    // ".pdf" becomes "converted".
    const name = outputName(stringOf(suggestedName).replace(/\.pdf$/i, "") || "converted", format);
    // An empty file keeps the name while the worker runs.
    targetPath = await writeUnique(await resolveDefaultSaveDir(), name, new Uint8Array());
    // The worker is another process and does not share this one's language setting, so it is sent
    // along.
    const into = {
      ...{ format, targetPath, language: currentLanguage() },
      ...(password && { password }),
    };
    const outcome = await withSnapshot(page, path, pdfPath =>
      runConvertWorker(convertWorkerPath, { pdfPath, wasmPath: pdfiumWasmPath(), ...into }),
    );
    // Copying the outcome's fields onto the error carries its code, such as "password", into the
    // reply.
    if (outcome.type === "error") throw Object.assign(new Error(outcome.message), outcome);
    const { type: _, ...converted } = outcome;
    await views.reveal(targetPath, askedAt);
    return { ok: true, savedPath: targetPath, ...converted };
  } catch (error) {
    // Removes the placeholder or a half-written file. The path is still undefined if the failure
    // came before the name was taken.
    if (targetPath) await rm(targetPath, { force: true });
    return failedReply(error);
  }
}

/** The worker's first message that is more than progress; the worker is ended then. Fails when it exits before. */
export function runConvertWorker(file: string, request: ConvertRequest): Promise<Outcome> {
  // Setting `execArgv` also keeps this process's own Node flags from being passed on.
  const worker = fork(file, { execArgv: ["--title=dunmo-pdf-convert"], windowsHide: true });
  return new Promise<Outcome>((resolve, reject) => {
    worker.once("spawn", () => worker.send(request));
    worker.on("message", (message: ConvertMessage | null) => {
      if (message && message.type !== "progress") resolve(message);
    });
    worker.on("error", reject);
    // Also fires after the final kill, but by then the promise is settled and the rejection has no
    // effect.
    worker.once("close", (code, signal) =>
      reject(new Error(`pdf: convert worker exited (${code ?? signal})`)),
    );
  }).finally(() => worker.kill("SIGKILL"));
}
