import { basename, join } from "node:path";
import type { Requests } from "../../../bridge/define.ts";
import type { DocsFailure, DocsSaveResult } from "../../../bridge/records/docs.ts";
import type { Page } from "../../../platform/index.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import {
  askForOwnPath,
  badPlaceText,
  confirmOverwrite,
  dialogParent,
  isInRoom,
  offerToDrive,
  saveToPlace,
} from "../../common/documents/index.ts";
import { type FailedReply, failedReply } from "../../common/failures.ts";
import { writeUnique } from "../../common/new-file.ts";
import { encryptOfficeFile } from "../../common/office-crypto/index.ts";
import {
  isSaveTarget,
  resolveDefaultSaveDir,
  safeFileName,
  uniquePath,
} from "../../common/save-locations.ts";
import { inTurn } from "../../common/turns.ts";
import { docsText, wordFilter } from "./messages.ts";
import { type DocsView, liveView, recentDocuments, views } from "./views.ts";

const notOpened: DocsFailure = { ok: false, error: "save target is not an opened document" };

/** Writes a document over its own file. Saves of one path keep their order, so an older one never lands last. */
export function save(
  page: Page,
  path: string,
  bytes: Uint8Array,
  silent?: boolean,
): Promise<ReturnType<Requests["docs:save"]>> {
  return inTurn(`docs save ${path}`, async () => {
    const view = liveView(page);
    if (!view?.grantedPaths.has(path)) return notOpened;
    const mayOverwrite = () =>
      isInRoom(page) || (silent !== true && confirmOverwrite(dialogParent(page)));
    const leave = await view.guard.mayWrite(path, mayOverwrite).catch(failedReply);
    if (leave !== true) return leave || { ok: false, reason: "external-modified" };
    if (!liveView(page)) return notOpened;
    const saved = await write(page, path, bytes, content => writeAt(path, content));
    return saved.ok ? { ok: true, passwordIntentPending: saved.passwordIntentPending } : saved;
  });
}

export async function saveAs(
  page: Page,
  suggested: string,
  bytes: Uint8Array,
  current?: string | null,
): Promise<DocsSaveResult> {
  if (!liveView(page)) return { ok: false };
  const dialog = {
    title: docsText("dlgSaveAs"),
    defaultPath: String(suggested),
    filters: [wordFilter()],
  };
  const path = await askForOwnPath(page, dialog);
  return path ? write(page, current, bytes, content => writeAt(path, content)) : { ok: false };
}

/** The first save of a new document: on this computer at once, and from there to Drive when that takes it. */
export async function saveNew(
  page: Page,
  name: string,
  bytes: Uint8Array,
): Promise<DocsSaveResult> {
  const bare = basename(join("/", String(name ?? "").replaceAll("\\", "/"))) || "Untitled.docx";
  if (!safeFileName(bare, "docx")) return { ok: false, error: badPlaceText, code: "BAD_PLACE" };
  const saved = await write(page, null, bytes, async (content, view) => {
    using saving = new DisposableStack();
    const free = await uniquePath(await resolveDefaultSaveDir(), bare, saving);
    const path = await writeAt(free, content);
    return offerToDrive(views.drive, view, path);
  });
  if (saved.ok) views.untitled.add(saved.path);
  return saved;
}

export async function saveTo(
  page: Page,
  name: string,
  bytes: Uint8Array,
  place: unknown,
  current?: string | null,
): Promise<DocsSaveResult> {
  if (!safeFileName(name, "docx") || !isSaveTarget(place))
    return { ok: false, error: badPlaceText, code: "BAD_PLACE" };
  return write(page, current, bytes, content =>
    saveToPlace(views.drive, place, name, path => writeFileAtomic(path, content)),
  );
}

/** Keeps unsaved work, under the password that the file on the disk has: a new one may never be saved. */
export async function writeRecovery(
  page: Page,
  path: string,
  bytes: Uint8Array,
): Promise<{ ok: boolean }> {
  const view = liveView(page);
  // One that was on its way while the document was saved elsewhere has nothing to do with the file that was left.
  if (!view || !path || path !== view.work.file) return { ok: false };
  const written = view.work.changed(
    async copy => writeFileAtomic(copy, await contentOf(bytes, view.passwords.inForce(path))),
    view.guard,
  );
  return {
    ok: await written.then(
      () => true,
      () => false,
    ),
  };
}

/** Puts a state of a document that another one is about to replace among the user's documents. */
export async function keepCopy(
  page: Page,
  path: string | null,
  name: string,
  bytes: Uint8Array,
): Promise<{ ok: true; path: string } | FailedReply> {
  const view = liveView(page);
  const fileName = safeFileName(name, "docx");
  if (!view || !fileName) return { ok: false, error: badPlaceText, code: "BAD_PLACE" };
  try {
    const content = await contentOf(bytes, view.passwords.inForce(path));
    const folder = await resolveDefaultSaveDir();
    const kept = await writeUnique(folder, fileName, content);
    return { ok: true, path: kept };
  } catch (error) {
    return failedReply(error);
  }
}

/** What every save does around its own way of storing, which gives the document's path from now on. */
async function write(
  page: Page,
  current: unknown,
  bytes: Uint8Array,
  store: (content: Uint8Array, view: DocsView) => Promise<string>,
): Promise<DocsSaveResult> {
  const view = liveView(page);
  if (!view) return { ok: false };
  const source = typeof current === "string" && view.grantedPaths.has(current) ? current : null;
  const plan = view.passwords.plan(source);
  try {
    const content = await contentOf(bytes, plan.password);
    const path = await store(content, view);
    view.grantedPaths.add(path);
    await view.guard.record(path, content);
    const passwordIntentPending = view.passwords.reconcile(plan, path);
    if (source && source !== path) views.untitled.delete(source);
    await view.work.saved(path);
    recentDocuments.add(path);
    await views.hooks?.saved(page, path);
    return { ok: true, path, passwordIntentPending };
  } catch (error) {
    return failedReply(error);
  }
}

async function contentOf(bytes: Uint8Array, password: string | null): Promise<Uint8Array> {
  if (!(bytes instanceof Uint8Array) || !bytes.length) throw new Error("invalid arguments");
  return password ? encryptOfficeFile(bytes, password) : bytes;
}

async function writeAt(path: string, content: Uint8Array): Promise<string> {
  await writeFileAtomic(path, content);
  return path;
}
