/** Which branches a room has, and which of them were merged. The caller orders the writes of one room. */
import { appendFile, mkdir } from "node:fs/promises";
import { setAsideIfDamaged } from "../../common/json-file.ts";
import { endsTorn, toJsonLines } from "../../common/json-lines.ts";
import { recordOf, recordsOf, tryParseJson } from "../../common/loose-values.ts";
import { MAIN_BRANCH, readRoomFile, roomFileStem, writeRoomFileAtomic } from "./room-files.ts";

export interface BranchRecord {
  readonly ten: string;
  /** The version of the main branch at which it was forked. */
  readonly gocTai: number;
  readonly trangThai: "song" | "da_merge";
  readonly luc: number;
}

const BRANCH_NAME_PATTERN = /^[0-9a-z:-]{1,40}$/;

const registryOf = (folder: string, room: string) => `${roomFileStem(folder, room)}.nhanh.json`;

/** In the order of their creation. */
export async function listBranches(folder: string, room: string): Promise<BranchRecord[]> {
  const { cacNhanh } = recordOf(tryParseJson(await readRoomFile(registryOf(folder, room))));
  return recordsOf(cacNhanh) as unknown as BranchRecord[];
}

/** Registers a live branch; it takes the place of a merged one of its name. */
export async function createBranch(
  folder: string,
  room: string,
  ten: string,
  gocTai: number,
): Promise<void> {
  if (!BRANCH_NAME_PATTERN.test(ten) || ten === MAIN_BRANCH) throw invalidBranchName(ten);
  const branches = await listBranches(folder, room);
  if (branches.some(branch => branch.ten === ten && branch.trangThai !== "da_merge")) {
    throw new Error(`nhánh đã tồn tại: ${ten}`);
  }
  const created = { ten, gocTai, trangThai: "song", luc: Date.now() } as const;
  await writeBranches(folder, room, [...branches.filter(branch => branch.ten !== ten), created]);
}

export async function setBranchState(
  folder: string,
  room: string,
  ten: string,
  trangThai: BranchRecord["trangThai"],
): Promise<void> {
  const branches = (await listBranches(folder, room)).map(branch =>
    branch.ten === ten ? { ...branch, trangThai, luc: Date.now() } : branch,
  );
  await writeBranches(folder, room, branches);
}

/** Notes a merge in the queue that waits for whoever sums merges up. */
export async function appendMergeRecord(
  folder: string,
  room: string,
  merge: { readonly nhanh: string; readonly gocTai: number },
): Promise<void> {
  await mkdir(folder, { recursive: true });
  const queue = `${roomFileStem(folder, room)}.merge.jsonl`;
  const mending = endsTorn(await readRoomFile(queue)) ? "\n" : "";
  await appendFile(queue, mending + toJsonLines([{ ...merge, luc: Date.now() }]));
}

export function invalidBranchName(ten: string): Error {
  return new Error(`tên nhánh không hợp lệ: ${ten}`);
}

async function writeBranches(folder: string, room: string, cacNhanh: BranchRecord[]) {
  await setAsideIfDamaged(registryOf(folder, room));
  await writeRoomFileAtomic(registryOf(folder, room), JSON.stringify({ cacNhanh }));
}
