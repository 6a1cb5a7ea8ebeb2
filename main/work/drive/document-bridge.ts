/*
 * Gives the document modules their way to Drive: browse, save new bytes as a file, and register a
 * file as open. A save runs in two stages. Inside one `withDrive` call it finds the folder, team
 * and free name and uploads; after that it opens the entity, writes the local copy and records
 * which version the copy holds. What happens after the upload must never run the upload again.
 * When the caller has given up by the end, both the local copy and the file on Drive are
 * withdrawn.
 */
import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { dirname } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { bytesSource, sha256Of } from "../../common/byte-source.ts";
import type { DriveBridge } from "../../common/drive-bridge.ts";
import { failedReply } from "../../common/failures.ts";
import { isRecord } from "../../common/loose-values.ts";
import { browseDrive } from "./browse.ts";
import { copyPath, rememberInStep } from "./cached-copies.ts";
import { DriveError, OfflineError } from "./client/errors.ts";
import type { DriveClient } from "./client/index.ts";
import { findOrCreateFolder, freeName, personalTeam } from "./folders.ts";
import { keepInStep } from "./in-step.ts";
import { registerOpenFile } from "./open-files.ts";
import { ensureDriveSession, signedInDrive, withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";

/** The folder that new documents go to when nobody chose a place. */
const documentsFolder = "Tài liệu";

/** Drive as the document modules use it. */
export function createDriveBridge(): DriveBridge {
  return {
    san: async () => ({ san: (await ensureDriveSession()).san }),
    duyet: async query => {
      // `tim` comes after the spread, so a search text in the query has no effect here.
      const { hang, duong } = await withDrive(client => browseDrive(client, { ...query, tim: "" }));
      return { hang: hang.map(({ id, ten, loai }) => ({ id, ten, loai })), duong };
    },
    luuBytes: async file => {
      try {
        return { ok: true, ...(await saveNewFile(file)) };
      } catch (error) {
        return failedReply(error);
      }
    },
    // Does nothing when nobody is signed in, as an open file belongs to a user.
    dangKyMo: (path, entity) => {
      const user = signedInDrive()?.session.user;
      if (user) registerOpenFile(path, entity, user);
    },
  };
}

type NewFile = Parameters<DriveBridge["luuBytes"]>[0];

async function saveNewFile({ ten: wanted, bytes, chaId, dacBiet, signal }: NewFile) {
  const source = bytesSource(bytes);
  // Made outside the callback, so that a repeated run of it still sends the same id.
  const uuid = randomUUID();
  // Only up to the accepted upload: repeating it afterwards would make a second file.
  const { reply, user, ten } = await withDrive(async (client, user) => {
    // Disposed when the callback ends. Since the upload is awaited inside the `return`, whatever
    // `freeName` puts on the stack is held until the file exists.
    using saving = new DisposableStack();
    const parent = dacBiet === "tai-lieu" ? await documentsFolderId(client) : chaId;
    const team = await personalTeam(client);
    const ten = await freeName(client, wanted, parent, saving);
    // Last chance to stop without leaving a trace; later a cancellation has to be undone by
    // `withdraw`.
    signal?.throwIfAborted();
    const file = { team, parent: parent ?? undefined, file: source, fileName: ten, uuid };
    return { reply: await client.uploadNew(file), user, ten };
  });
  const entity = entityIdOfUpload(reply);
  if (!entity) throw new DriveError("Drive không trả id tệp", 403);

  // Asks as the same `user` who uploaded. A failure is swallowed because the file exists already:
  // version 1 and a hash of the sent bytes then stand in, and `fileModified` stays unknown.
  const opened = await withDrive(
    client => client.openEntity(entity, driveClientId(), "write"),
    user,
  ).catch(() => undefined);
  const path = copyPath(entity, ten);
  // The content comes before its record, so that no record describes a copy that is not there.
  await writeFileAtomic(path, bytes);
  const fileModified = opened?.file_modified ?? undefined;
  await rememberInStep(path, {
    entity,
    user,
    version: opened?.version_count ?? 1,
    fileModified: fileModified ?? null,
    sha256: opened?.sha256 ?? (await sha256Of(source)),
  });
  await keepInStep(path);
  // `signal` is not handed to the upload, so a cancellation during it is noticed here.
  if (signal?.aborted) {
    await withdraw(path, entity, user);
    signal.throwIfAborted();
  }
  return { path, entity, ...(fileModified === undefined ? {} : { fileModified }) };
}

/** The document has gone on elsewhere: on Drive its first state would pass for it. */
async function withdraw(path: string, entity: string, user: string): Promise<void> {
  await rm(dirname(path), { recursive: true, force: true });
  await withDrive(async client => {
    await client.release(entity, driveClientId());
    await client.drive.trash([entity]);
  }, user);
}

async function documentsFolderId(client: DriveClient): Promise<string> {
  // Kept unless the failure was a lost network, whose own status then replaces it.
  let status = 403;
  const id = await findOrCreateFolder(client, documentsFolder, null).catch(error => {
    // Without a network signing in again would only make the save wait longer.
    if (error instanceof OfflineError) status = error.status;
    return null;
  });
  if (!id) throw new DriveError("Không tạo được thư mục Tài liệu trên Drive", status);
  return id;
}

/**
 * Looks at `name`, then `entity`, then `message.name`, and takes the first text that is not empty.
 */
function entityIdOfUpload(reply: unknown): string | undefined {
  if (!isRecord(reply)) return undefined;
  const inner = isRecord(reply.message) ? reply.message.name : undefined;
  return [reply.name, reply.entity, inner].find(
    (id): id is string => typeof id === "string" && id !== "",
  );
}
