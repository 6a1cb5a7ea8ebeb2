/** The files that users put on their Drive: one after the other, each in the name of whoever began it, or not at all. */
import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { withFileSource } from "../../common/byte-source.ts";
import { JsonRecord } from "../../common/json-file.ts";
import { currentAccount, sameAccount } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import { inTurn } from "../../common/turns.ts";
import { LeftError } from "./client/errors.ts";
import { freeName, personalTeam } from "./folders.ts";
import { text } from "./notices.ts";
import { withDrive } from "./session.ts";

interface Upload {
  readonly id: string;
  /** Who has begun it. */
  readonly account: string;
  readonly ten: string;
}

const uploads = z.array(z.object({ id: z.string(), account: z.string(), ten: z.string() }));

/** What has not reached Drive, of this run and of earlier ones, unless its user has been told. */
const unfinished = new JsonRecord<readonly Upload[]>(
  () => join(platform.app.folder("userData"), "uploads.json"),
  value => uploads.safeParse(value).data ?? [],
);

/** Those of this run, in their order: the first is being sent. */
const underWay = new Set<Upload>();

/** Those of whoever is signed in: nobody else is asked about them, or told their names. */
function ownUnderWay(): Upload[] {
  const account = currentAccount();
  return [...underWay].filter(upload => upload.account === account);
}

export function isUploading(): boolean {
  return ownUnderWay().length > 0;
}

interface LocalFile {
  readonly chaId: string | null;
  readonly ten: string;
  readonly duongDan: string;
}

/** Puts a file of this computer into the store of whoever is signed in now. `page` hears of the outcome. */
export async function uploadFile(page: Page, file: LocalFile): Promise<void> {
  const isHers = sameAccount();
  const upload = { id: randomUUID(), account: currentAccount() ?? "", ten: file.ten };
  const isWanted = () => isHers() && underWay.has(upload);
  underWay.add(upload);
  note([...unfinished.read(), upload]);
  try {
    await inTurn("drive uploads", async () => {
      if (!isWanted()) throw new LeftError();
      await send(file);
    });
    forget([upload]);
  } catch (error) {
    if (!isWanted() || page.isDestroyed()) throw new LeftError();
    forget([upload]);
    throw error;
  } finally {
    underWay.delete(upload);
  }
}

/** With the pauses between them, a piece bears a line that is gone for twenty seconds. */
const shortBreaks = 6;

async function send({ chaId, ten, duongDan }: LocalFile): Promise<void> {
  // A folder opens like a file and fails only when it is sent, which would look like a broken network.
  if ((await stat(duongDan)).isDirectory()) throw new Error(text("isFolder", { name: ten }));
  await withFileSource(duongDan, source =>
    withDrive(async client => {
      using sending = new DisposableStack();
      await client.uploadNew({
        team: await personalTeam(client),
        parent: chaId ?? undefined,
        file: source,
        fileName: await freeName(client, ten, chaId, sending),
        uuid: randomUUID(),
        options: { retries: shortBreaks },
      });
    }),
  );
}

/** Whether a user who is about to leave may: she is asked about what has not reached Drive. */
export async function mayLeaveUploads(): Promise<boolean> {
  const own = ownUnderWay();
  if (!own.length) return true;
  const pressed = await platform.dialogs.message(shell.mainWindow, {
    kind: "warning",
    message: text("uploadingTitle", { n: own.length }),
    detail: text("uploadingBody", { names: namesOf(own) }),
    buttons: [text("uploadOn"), text("leaveUploads")],
    defaultIndex: 0,
    cancelIndex: 0,
  });
  if (pressed === 0) return !isUploading();
  // The one that is being sent may still arrive.
  for (const upload of ownUnderWay().slice(1)) underWay.delete(upload);
  return true;
}

/** Tells whoever is signed in which of her files did not reach Drive, since she or the application had to leave. */
export function tellOfLeftUploads(): Promise<void> {
  return inTurn("left uploads", async () => {
    const account = currentAccount();
    const ids = new Set(ownUnderWay().map(({ id }) => id));
    const left = unfinished.read().filter(each => each.account === account && !ids.has(each.id));
    if (!left.length) return;
    await platform.dialogs.message(shell.mainWindow, {
      kind: "warning",
      title: text("leftUploadsTitle"),
      message: text("leftUploadsTitle"),
      detail: text("leftUploadsBody", { names: namesOf(left) }),
      buttons: [text("understood")],
      unasked: true,
    });
    forget(left);
  });
}

const mostNames = 10;

function namesOf(files: readonly Upload[]): string {
  const names = files.slice(0, mostNames).map(({ ten }) => `• ${ten}`);
  const more = files.length - names.length;
  return [...names, ...(more > 0 ? [text("moreFiles", { n: more })] : [])].join("\n");
}

function forget(done: readonly Upload[]): void {
  const ids = new Set(done.map(({ id }) => id));
  note(unfinished.read().filter(({ id }) => !ids.has(id)));
}

function note(all: readonly Upload[]): void {
  try {
    unfinished.write(all);
  } catch {
    // On a full disk the files can still go up.
  }
}
