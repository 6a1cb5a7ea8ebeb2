/*
 * Brings a model from the user's disk to a page. `importLocalModel` checks the request, shows the
 * dialog and settles the format; `readModel` then has the model examined in a worker while it
 * reads the bytes itself, and joins both by the identity of the files. Refusals come back as
 * replies with `ok: false`, and a canceled dialog counts as success without a model.
 */
import { open } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import { z } from "zod";
import type { ImportedModel, ModelFormat, ThreedOutcome } from "../../../bridge/records/threed.ts";
import type { Page } from "../../../platform/index.ts";
import { dialogParent } from "../../common/documents/index.ts";
import { Failure, type FailureCode, failedReply } from "../../common/failures.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { inWorker } from "../../common/worker.ts";
import { readOpenFile, resolveProjectFile } from "../project/paths.ts";
import { identityOf } from "./identity.ts";
import { MAX_BUNDLE_BYTES } from "./limits.ts";

const IMPORT_MODEL_FORMATS = ["glb", "gltf", "obj", "stl", "ply"] as const;
/**
 * Without `formats` all five are offered. An empty list or an unknown key refuses the request.
 */
const importRequest = z.strictObject({
  formats: z.array(z.enum(IMPORT_MODEL_FORMATS)).min(1).optional(),
});

/**
 * `typeof import` is a type and leaves no import behind: this module gets the signatures of
 * examine.ts without loading its code here.
 */
const run = inWorker<typeof import("./examine.ts")>(new URL("./examine.ts", import.meta.url), {
  memoryMb: 3072,
  timeMs: 120_000,
});

/** The code tells the page why. */
const importFailed = (cause: unknown) => ({
  ...failedReply(cause),
  error: "Model import failed.",
});
const failure = (error: string, code?: FailureCode) =>
  ({ ok: false, error, ...(code && { code }) }) as const;

/** Lets the user choose a model on this computer, and gives it checked, with the files that belong to it. */
export async function importLocalModel(
  page: Page,
  request: unknown,
): Promise<ThreedOutcome<ImportedModel>> {
  const { data } = importRequest.safeParse(request);
  if (!data) return failure("Invalid model import request.");
  const extensions = [...new Set(data.formats ?? IMPORT_MODEL_FORMATS)];
  const dialog = await showOpenDialogRemembered(dialogParent(page), {
    filters: [{ name: "3D Model", extensions }],
  }).catch(importFailed);
  if ("error" in dialog) return dialog;
  const [chosen] = dialog.filePaths;
  if (!chosen) return { ok: true, canceled: true };
  // The filter of a dialog may not bind the user, so the chosen name is compared again, in any
  // case: "Heart.GLB" gives "glb".
  const format = extensions.find(offered => `.${offered}` === extname(chosen).toLowerCase());
  if (!format) return failure("Unsupported model format.", "MODEL_DAMAGED");
  const entry = resolveProjectFile(chosen, `.${format}`);
  return entry ? readModel(entry, format) : failure("Model file is unavailable.", "FILE_GONE");
}

/**
 * The worker checks a model while its bytes are read here too: on their way from the worker they would hold the main
 * loop.
 */
export async function readModel(
  entry: string,
  format: ModelFormat,
): Promise<ThreedOutcome<ImportedModel>> {
  const name = basename(entry);
  // Started before the worker is awaited, so that both go on together. If the check fails first,
  // nobody awaits this promise any more, and its own failure would go unhandled without the empty
  // `catch`. The `await` further down still receives the error.
  const reading = readWhole(entry);
  // What the check finds wrong says more than that the file could not be read.
  reading.catch(() => {});
  try {
    const { vertexCount, files: examined, missing } = await run("examineModel", entry, format);
    const own = await reading;
    const files = await Promise.all(
      examined.map(async ({ path, sha256, identity }) => {
        const file = path === name ? own : await readWhole(join(dirname(entry), path));
        // The first comparison shows that the file opened here is the one that the worker
        // examined, the second that its path still leads to it, unchanged, after the reading.
        // Without both, the worker's `sha256` might not belong to these bytes.
        const isSame = file.identity === identity && (await identityAt(file.path)) === identity;
        if (!isSame) throw new Failure("CHANGED_WHILE_READ", "File changed while reading");
        return { path, bytes: file.bytes, sha256 };
      }),
    );
    const totalBytes = files.reduce((sum, { bytes }) => sum + bytes.length, 0);
    const model = { name, format, entryPoint: name, files, totalBytes, vertexCount };
    return { ok: true, ...model, ...(missing.length > 0 && { missingPictures: missing }) };
  } catch (error) {
    // Errors of this name keep their own message; others get the general one.
    return (error as Error).name === "ModelImportError" ? failedReply(error) : importFailed(error);
  }
}

async function readWhole(path: string) {
  await using file = await open(path);
  // Taken before the bytes: a write during the reading then differs from what `identityAt` finds
  // afterwards.
  const identity = await identityOf(file);
  // The bytes are awaited here because the file closes as soon as the function is left.
  return { path, identity, bytes: await readOpenFile(file, MAX_BUNDLE_BYTES) };
}

async function identityAt(path: string): Promise<string> {
  await using file = await open(path);
  return await identityOf(file);
}
