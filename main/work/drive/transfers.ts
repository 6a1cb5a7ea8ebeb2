import { randomUUID } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { Window } from "../../../platform/index.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { withFileSource } from "../../common/byte-source.ts";
import { localName } from "./cached-copies.ts";
import { personalTeam } from "./folders.ts";
import { text } from "./notices.ts";
import { withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";

function dialogParent(): Window | undefined {
  return platform.windows.focused() ?? platform.windows.all()[0];
}

/** Saves a Drive file where the user says. Gives the path, or null when the user cancels. */
export async function downloadFile(id: string): Promise<string | null> {
  const { file_name } = await withDrive(client => client.openEntity(id, driveClientId(), "read"));
  const { filePath } = await platform.dialogs.save(dialogParent(), {
    defaultPath: localName(file_name || id),
  });
  if (!filePath) return null;
  await writeFileAtomic(filePath, await withDrive(client => client.download(id)), {
    flush: false,
    ownsPieces: true,
  });
  return filePath;
}

/** Puts a file of this computer into the user's own store. */
export async function uploadFile(file: { chaId: string | null; ten: string; duongDan: string }) {
  // A folder opens like a file and fails only when it is sent, which would look like a broken network.
  if ((await stat(file.duongDan)).isDirectory())
    throw new Error(text("isFolder", { name: file.ten }));
  await withFileSource(file.duongDan, source =>
    withDrive(async client =>
      client.uploadNew({
        team: await personalTeam(client),
        parent: file.chaId ?? undefined,
        file: source,
        fileName: file.ten,
        uuid: randomUUID(),
      }),
    ),
  );
}

/** Lets the user choose files to upload; null when there are none. */
export async function pickFiles() {
  const { filePaths } = await platform.dialogs.open(dialogParent(), { multiple: true });
  if (!filePaths.length) return null;
  return Promise.all(
    filePaths.map(async path => ({
      ten: basename(path),
      soByte: (await stat(path)).size,
      duongDan: path,
    })),
  );
}
