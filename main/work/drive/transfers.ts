import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { Window } from "../../../platform/index.ts";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { sameAccount } from "../../common/session.ts";
import { localName } from "./cached-copies.ts";
import { withDrive } from "./session.ts";
import { driveClientId } from "./sign-in.ts";

function dialogParent(): Window | undefined {
  return platform.windows.focused() ?? platform.windows.all()[0];
}

/** Saves a Drive file where the user says. Gives the path, or null when the user cancels. */
export async function downloadFile(id: string): Promise<string | null> {
  const { file_name, user } = await withDrive(async (client, user) => ({
    ...(await client.openEntity(id, driveClientId(), "read")),
    user,
  }));
  const { filePath } = await platform.dialogs.save(dialogParent(), {
    defaultPath: localName(file_name || id),
  });
  if (!filePath) return null;
  await writeFileAtomic(filePath, await withDrive(client => client.download(id), user), {
    flush: false,
    ownsPieces: true,
  });
  return filePath;
}

/** Lets the user choose files to upload; null when there are none, or when she has left the question to the next user. */
export async function pickFiles() {
  const isHers = sameAccount();
  const { filePaths } = await platform.dialogs.open(dialogParent(), { multiple: true });
  if (!filePaths.length || !isHers()) return null;
  return Promise.all(
    filePaths.map(async path => ({
      ten: basename(path),
      soByte: (await stat(path)).size,
      duongDan: path,
    })),
  );
}
