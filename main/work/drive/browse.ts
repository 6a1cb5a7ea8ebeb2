import type { DriveBrowseQuery, DriveItem, DriveListing } from "../../../bridge/records/work.ts";
import { isRecord, numberOr, recordOf, stringOf } from "../../common/loose-values.ts";
import type { DriveClient } from "./client/index.ts";

/** Tabs whose rows come from a method of their own; "kho" and "nhom" list folders and search. */
const methods: Readonly<Record<string, string>> = {
  "chia-se": "korvo_drive.api.browse.shared",
  "gan-day": "korvo_drive.api.browse.recents",
  "yeu-thich": "korvo_drive.api.browse.favourites",
  "thung-rac": "korvo_drive.api.browse.trash",
};

/** The rows of one tab of the Drive pane, with the rights of `user`. A tab that the site knows nothing of is empty. */
export async function browseDrive(
  client: DriveClient,
  { tab, thuMucId, tim }: DriveBrowseQuery,
  user?: string,
): Promise<DriveListing> {
  const method = methods[tab];
  const isStore = tab === "kho" || tab === "nhom";
  if (!method && !isStore) return { duong: [], hang: [], tong: 0 };
  const team = (await pickDriveTeam(client, tab)) ?? undefined;
  if (isStore && !team) return { duong: [], hang: [], tong: 0 };

  const wanted = tim.trim();
  const reply = method
    ? await (thuMucId ? listAnywhere(client, thuMucId) : client.request(method, { team }))
    : wanted
      ? await client.search(wanted, { team })
      : await client.listFolder({ team, parent: thuMucId || undefined });
  const rows = isRecord(reply) ? reply.rows : reply;
  const hang = Array.isArray(rows) ? rows.filter(isRecord).map(row => toDriveItem(row, user)) : [];
  return { duong: thuMucId ? [{ id: thuMucId, ten: "…" }] : [], hang, tong: hang.length };
}

/** A shared or starred folder may lie in any store. */
async function listAnywhere(client: DriveClient, parent: string): Promise<unknown[]> {
  const { team } = recordOf(await client.drive.entityWithPermissions(parent));
  return client.listFolder({ team, parent });
}

/** The store that a tab works in: the personal one for "kho", a shared one for the others where there is one. */
export async function pickDriveTeam(client: DriveClient, tab: string): Promise<string | null> {
  const { teams } = await client.home();
  const personal = teams.find(team => team.personal === true || team.personal === 1);
  const shared = teams.find(team => team.personal === false || team.personal === 0);
  if (tab === "kho") return personal?.name ?? null;
  if (tab === "nhom") return shared?.name ?? null;
  return (shared ?? personal)?.name ?? null;
}

const textOrNull = (value: unknown) => stringOf(value) || null;

/** A row of the site as the panes and the assistant get it. */
export function toDriveItem(row: Record<string, unknown>, user?: string): DriveItem {
  const id = stringOf(row.name);
  const isFolder = row.is_folder === true || (typeof row.is_folder === "number" && !!row.is_folder);
  const owner = stringOf(row.owner).trim();
  const modified = parseServerTime(stringOf(row.modified));
  return {
    id,
    ten: (stringOf(row.title) || stringOf(row.file_name) || id).trim() || id,
    loai: isFolder ? "thu-muc" : "tep",
    chuSoHuuId: owner,
    chuSoHuu: owner,
    suaLuc: modified,
    kichThuoc: isFolder ? null : numberOr(row.file_size, 0),
    soBan: isFolder ? null : numberOr(row.korvo_version_count, 1),
    yeuThich: !!row.is_favourite,
    nhom: textOrNull(row.team),
    vaoThungLuc: row.trashed ? modified : null,
    khoaBoi: textOrNull(row.korvo_locked_by),
    quyen: owner === user ? "toan-quyen" : null,
    tongHop: isFolder ? null : driveIndexState(row.korvo_index_status),
  };
}

/** Milliseconds since 1970; a time without a zone is UTC, and one that cannot be read is 0. */
export function parseServerTime(time: string | null | undefined): number {
  if (!time) return 0;
  return Date.parse(time.includes("T") ? time : `${time.replace(" ", "T")}Z`) || 0;
}

const indexStates: Readonly<Record<string, DriveItem["tongHop"]>> = {
  pending: "pending",
  done: "done",
  failed: "failed",
  skip: "skip",
  indexed: "done",
  unsupported: "skip",
};

function driveIndexState(status: unknown): DriveItem["tongHop"] {
  return indexStates[stringOf(status)] ?? null;
}
