/** The branches of a room. They live on the disk alone; members follow them by what is broadcast. */
import type { WebSocket } from "ws";
import { httpRequest } from "../../../common/http.ts";
import {
  appendMergeRecord,
  createBranch,
  invalidBranchName,
  listBranches,
  setBranchState,
} from "../branch-registry.ts";
import { MAIN_BRANCH } from "../room-files.ts";
import { RoomLog } from "../room-log.ts";
import { type Members, tell } from "./members.ts";
import type { CoworkServerOptions } from "./options.ts";
import type { Said } from "./protocol.ts";

interface Place {
  readonly id: string;
  readonly members: Members;
  readonly options: CoworkServerOptions;
}

const MERGE_NOTICE_MS = 15_000;

/** Begins a branch with a document, at its own version 0. */
export async function forkBranch(
  { id, members, options: { khoLog } }: Place,
  { ten, tai, doc = null }: Omit<Said<"fork">, "t">,
  asker?: WebSocket,
): Promise<void> {
  if (!khoLog) throw new Error("fork cần kho log (khoLog)");
  await createBranch(khoLog, id, ten, tai);
  const log = await RoomLog.mo(khoLog, id, ten);
  // A merged branch of this name has left its commits.
  await log.clear();
  await log.snapshot(doc, 0);
  if (asker) tell(asker, { t: "nhanh-ok", ten, gocTai: tai });
  members.broadcast({ t: "nhanh-moi", ten, gocTai: tai });
}

export async function commitToBranch(
  place: Place,
  { ten, base, steps, cid }: Said<"commit-nhanh">,
  author: WebSocket,
): Promise<void> {
  const folder = folderOf(place);
  if (ten === MAIN_BRANCH) throw invalidBranchName(ten);
  const log = await RoomLog.mo(folder, place.id, ten);
  if (base !== log.version) return tell(author, { t: "nack-nhanh", ten, hienTai: log.version });
  const commit = { v: base + steps.length, cid, steps };
  await log.append(commit);
  place.members.broadcast({ t: "commit-nhanh", ten, ...commit });
}

/** Marks a branch as merged. Bringing its edits into the main branch is the members' work. */
export async function closeBranch(place: Place, { ten }: Said<"dong-nhanh">): Promise<void> {
  const { id, members, options } = place;
  const folder = folderOf(place);
  const branch = (await listBranches(folder, id)).find(each => each.ten === ten);
  if (!branch) throw new Error("nhánh không tồn tại");
  const merge = { nhanh: ten, gocTai: branch.gocTai };
  await setBranchState(folder, id, ten, "da_merge");
  await appendMergeRecord(folder, id, merge);
  if (options.graphitiMergeUrl) {
    const json = { phong: id, ...merge, luc: Date.now(), tong_hop_luc: null };
    httpRequest(options.graphitiMergeUrl, { json, timeoutMs: MERGE_NOTICE_MS }).catch(error =>
      console.warn("[cowork] đẩy Graphiti lỗi:", error),
    );
  }
  members.broadcast({ t: "nhanh-merge", ten });
  options.onMerge?.(id, ten, branch.gocTai);
}

function folderOf({ options }: Place): string {
  if (!options.khoLog) throw new Error("cần kho log");
  return options.khoLog;
}
