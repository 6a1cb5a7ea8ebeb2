import { parse } from "node:path";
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
  const { hang } = await browseDrive(client, { tab: "kho", thuMucId: parent, tim: "" });
  const found = hang.find(row => row.loai === "thu-muc" && folded(row.ten) === folded(name));
  return found ? found.id : createFolderInPersonal(client, name, parent);
}

/** The names of files that are on their way, after the ids of their folders. */
const promised = new Set<string>();

/**
 * The name for a new file, or with a number the first that nothing in the folder has: of two files called alike, nobody
 * knows which is which. No other file is given it until `saving` is disposed of.
 */
export async function freeName(
  client: DriveClient,
  name: string,
  parent: string | null,
  saving: DisposableStack,
): Promise<string> {
  const { hang } = await browseDrive(client, { tab: "kho", thuMucId: parent, tim: "" });
  const taken = new Set(hang.map(({ ten }) => folded(ten)));
  const { name: stem, ext } = parse(name);
  for (let n = 1; ; n++) {
    const free = n === 1 ? name : `${stem}-${n}${ext}`;
    const place = `${parent}/${folded(free)}`;
    if (taken.has(folded(free)) || promised.has(place)) continue;
    promised.add(saving.adopt(place, () => void promised.delete(place)));
    return free;
  }
}

const folded = (text: string) => text.normalize().trim().toLowerCase();

export async function personalTeam(client: DriveClient): Promise<string> {
  const team = await pickDriveTeam(client, "kho");
  if (!team) throw new DriveError("Tài khoản chưa có kho Drive cá nhân", 403);
  return team;
}
