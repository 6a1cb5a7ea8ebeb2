import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import type { Requests } from "../../../bridge/define.ts";
import type { DocsOpenResult } from "../../../bridge/records/docs.ts";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { isZipBytes } from "../../common/archive/zip.ts";
import { confirmRestore, dialogParent, UnsavedWork } from "../../common/documents/index.ts";
import { Failure, failedReply } from "../../common/failures.ts";
import {
  type DecryptReason,
  decryptOfficeFile,
  isCompoundFile,
  isEncryptedOfficeFile,
} from "../../common/office-crypto/index.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { docsText, wordFilter } from "./messages.ts";
import { backupOriginal } from "./originals.ts";
import { recentDocuments, recoveryCopies, views } from "./views.ts";

/** Opens the file that the user picks in this page; one that has a tab already comes forward there. */
export async function openByDialog(page: Page): Promise<DocsOpenResult | null> {
  const dialog = { title: docsText("dlgOpenDoc"), filters: [wordFilter()] };
  const { filePaths } = await showOpenDialogRemembered(dialogParent(page), dialog);
  const [path] = filePaths;
  // Two tabs of one file would write over each other.
  const tabs = views.hooks?.tabs?.();
  const other = tabs?.list().find(tab => tab.filePath === path && tabs.pageOf(tab.id) !== page);
  if (!path || !other) return openDocxForView(page, path);
  tabs?.activate(other.id);
  return null;
}

export async function openDecrypt(
  page: Page,
  path: string,
  password: string,
): Promise<ReturnType<Requests["docs:open-decrypt"]>> {
  const failure = (error: unknown, reason?: DecryptReason) => ({
    ...failedReply(error),
    reason: reason ?? ("error" as const),
  });
  if (typeof path !== "string" || typeof password !== "string" || !password)
    return failure("invalid arguments");
  try {
    const result = await openDocxForView(page, path, password);
    return result ? { ok: true, result } : failure(new Failure("FILE_GONE", "file not found"));
  } catch (error) {
    const { name, reason } = error as Error & { reason?: DecryptReason };
    return failure(error, name === "OfficeDecryptError" ? reason : undefined);
  }
}

/** Reads a DOCX file for a page, which may write to it from then on. Null when it is none; fails when it cannot be read. */
export async function openDocxForView(
  page: Page,
  path: unknown,
  given?: string,
): Promise<DocsOpenResult | null> {
  if (typeof path !== "string" || !/\.docx$/i.test(path) || !existsSync(path)) return null;
  const view = views.of(page);
  const [file, name] = [await readFile(path), basename(path)];
  const encrypted = isEncryptedOfficeFile(file);
  if (isCompoundFile(file) && !encrypted) return refuseLegacy(page);
  const password = encrypted ? (given ?? view.passwords.inForce(path)) : null;
  if (encrypted && !password) return { needsPassword: true, path, name };
  const data = password ? await decryptOfficeFile(file, password) : file;
  view.passwords.remember(path, password);

  const hash = await view.guard.record(path, file);
  await backupOriginal(hash, file);
  // Whoever had unsaved work in this page has been asked, and goes on without it.
  await view.work.givenUp();
  const restored = await promptDocRecovery(page, path, data, password);
  view.work = new UnsavedWork(recoveryCopies, path, { isRestored: restored !== undefined });
  recentDocuments.add(path);
  view.grantedPaths.add(path);
  views.hooks?.fileChanged(page, path);
  return {
    path,
    name,
    hash,
    encrypted,
    data,
    ...(restored && { data: restored, recovered: true }),
  };
}

async function refuseLegacy(page: Page): Promise<null> {
  await platform.dialogs.message(dialogParent(page), {
    kind: "warning",
    message: docsText("legacyDocTitle"),
    detail: docsText("legacyDocBody"),
    buttons: ["OK"],
  });
  return null;
}

/** The recovery copy, when there is one and the user wants it. One that cannot be read is not offered, and stays. */
async function promptDocRecovery(
  page: Page,
  path: string,
  data: Uint8Array,
  password: string | null,
): Promise<Uint8Array | undefined> {
  const copy = await recoveryCopies.toOffer(path, !isZipBytes(data));
  const bytes = copy && (await readCopy(copy, password).catch(() => undefined));
  if (!bytes) return undefined;
  const choice = await confirmRestore(page);
  if (choice === "discard") await recoveryCopies.refuse(path);
  return choice === "restore" ? bytes : undefined;
}

async function readCopy(copy: string, password: string | null): Promise<Uint8Array> {
  const bytes = await readFile(copy);
  return isEncryptedOfficeFile(bytes) ? decryptOfficeFile(bytes, password ?? "") : bytes;
}
