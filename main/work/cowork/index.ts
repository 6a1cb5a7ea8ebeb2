/**
 * Several people in one document. A file of Drive has its room on the gateway; any other, and any while the gateway
 * is away, has one on this computer. The page speaks with the room itself.
 */

import type { CoworkResult, RoomTicket } from "../../../bridge/records/cowork.ts";
import type { Page } from "../../../platform/index.ts";
import { sha256Of, withFileSource } from "../../common/byte-source.ts";
import { answer, listen } from "../../common/channels.ts";
import { roomIdForPath } from "../../common/cowork-log.ts";
import { watchRooms } from "../../common/documents/index.ts";
import { failedReply, worded } from "../../common/failures.ts";
import { stringOf } from "../../common/loose-values.ts";
import { shell } from "../../common/shell/state.ts";
import {
  driveEntityOfPath,
  earlierFiles,
  hasReplaced,
  isNewest,
  isOnDrive,
  keepInStep,
} from "../drive/index.ts";
import { gatewayHistory, isGatewayRoom } from "./gateway.ts";
import { invite } from "./invite.ts";
import { localCoworkServer, startLocalCoworkServer } from "./local-server.ts";
import { roomToEnter } from "./way-in.ts";

/**
 * Connects the pages' cowork channels to the gateway, the local room server and Drive. The
 * channels about the saved file take its path from the page's tab and not from an argument, so a
 * page asks only about its own document.
 */
export function registerCoworkIpc(): void {
  watchRooms();
  answer("cowork:moi", (_, invitation) =>
    resultOf(invite(stringOf(invitation?.duongDan), stringOf(invitation?.email))),
  );
  answer("cowork:vao-phong", (_, path) => ticketFor(stringOf(path)));
  answer("cowork:ban-luu", page => {
    const path = fileOf(page);
    // Null stands both for a page without a file and for a file that could not be read or hashed.
    return path ? withFileSource(path, sha256Of).catch(() => null) : null;
  });
  answer("cowork:thay-ban-luu", (page, files) => hasReplaced(fileOf(page) ?? "", files));
  answer("cowork:ban-moi-nhat", page => isNewest(fileOf(page) ?? ""));
  answer("cowork:co-tren-drive", (page, files) => isOnDrive(fileOf(page) ?? "", files));
  answer("cowork:ban-truoc", (page, known) => earlierFiles(fileOf(page) ?? "", known));
  listen("cowork:ban-chung", page => {
    const path = fileOf(page);
    // Nobody waits for this one, and a file without a Drive entity is passed over.
    if (path && driveEntityOfPath(path)) void keepInStep(path);
  });
  answer("cowork:lich-su", async (_, room) => {
    if (!stringOf(room)) return null;
    // Rooms the gateway gave in this run are asked there. For the others a local server is used if
    // one was started, but none is started just to read a history.
    if (isGatewayRoom(room)) return gatewayHistory(room);
    return (await localCoworkServer())?.lichSu(room) ?? null;
  });
  answer("cowork:fork-nhanh", async (_, room, branch, version, document) => {
    const server = await localCoworkServer();
    // A local server that was never started gets the same refusal as a wrong argument.
    if (!server || !stringOf(room) || typeof branch !== "string" || typeof version !== "number") {
      return failedReply(worded("tham số sai"));
    }
    return resultOf(server.forkNhanh(room, branch, version, document));
  });
}

/**
 * Finds the tab by the identity of its page. Undefined before there are tabs, for a page that is
 * in none, and for a tab without a file.
 */
function fileOf(page: Page): string | undefined {
  const { tabs } = shell;
  return tabs?.list().find(({ id }) => tabs.pageOf(id) === page)?.filePath;
}

/**
 * Tries the shared room first and falls back to this computer when roomToEnter gives nothing; if
 * it fails instead, the ticket fails too. Port 0 marks a ticket without a local port.
 */
async function ticketFor(path: string): Promise<RoomTicket> {
  if (!path) throw worded("Tệp chưa lưu");
  const entity = driveEntityOfPath(path);
  const shared = entity && (await roomToEnter(entity));
  if (shared) return { port: 0, ...shared };
  const server = await startLocalCoworkServer();
  const phong = roomIdForPath(path);
  return { port: server.port, token: server.tokenChoPhong(phong), phong };
}

/**
 * Turns a failure into a reply, so the page gets `ok: false` with the error instead of a rejected
 * call.
 */
function resultOf(work: Promise<void>): Promise<CoworkResult> {
  return work.then(() => ({ ok: true }), failedReply);
}
