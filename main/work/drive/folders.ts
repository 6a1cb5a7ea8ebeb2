import { isRecord } from "../../common/loose-values.ts";
import { browseDrive, pickDriveTeam } from "./browse.ts";
import { DriveError } from "./client/errors.ts";
import type { DriveClient } from "./client/index.ts";

/** Makes a folder in the user's own store and gives its id, when the site names it. */
export async function createFolderInPersonal(
  client: DriveClient,
  name: string,
  parent: string | null,
): Promise<string | null> {
  const made = await client.drive.createFolder(await personalTeam(client), name, parent);
  return isRecord(made) && made.name ? String(made.name) : null;
}

/** The id of the folder with this name, letter case and Unicode form aside; made when there is none. */
export async function findOrCreateFolder(
  client: DriveClient,
  name: string,
  parent: string | null,
): Promise<string | null> {
  const folded = (text: string) => text.normalize().trim().toLowerCase();
  const { hang } = await browseDrive(client, { tab: "kho", thuMucId: parent, tim: "" });
  const found = hang.find(row => row.loai === "thu-muc" && folded(row.ten) === folded(name));
  return found ? found.id : createFolderInPersonal(client, name, parent);
}

export async function personalTeam(client: DriveClient): Promise<string> {
  const team = await pickDriveTeam(client, "kho");
  if (!team) throw new DriveError("Tài khoản chưa có kho Drive cá nhân", 403);
  return team;
}
