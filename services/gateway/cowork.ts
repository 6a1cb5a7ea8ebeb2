/*
 * Lets accounts that may write to the same file of Drive meet in one room. An account first asks
 * for the room over HTTP: the room's id is derived from the file's, the pair is remembered in
 * memory, and a token is handed out. With both, the account can read the history or open the
 * WebSocket. Write access is asked again at each of these steps, so a right that was withdrawn
 * bars the next entry even if the token still opens the room. Invitations are a separate list in a
 * JSON file and grant no access by themselves.
 */
import { createHash, randomUUID } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { WebSocketServer } from "ws";
import { JsonRecord } from "../../main/common/json-file.ts";
import { stringOf } from "../../main/common/loose-values.ts";
import { MAX_FRAME_BYTES } from "../../main/work/cowork/room/protocol.ts";
import { CoworkRoomServer } from "../../main/work/cowork/room/server.ts";
import type { LocalAccount, ServiceSettings, UpgradeListener } from "../service.ts";
import { Refusal, type Route } from "./http.ts";

export interface CoworkSettings extends ServiceSettings {
  /** Whether Drive lets an account write to one of its files. Without it, nobody gets a room. */
  readonly mayWrite?: (account: LocalAccount, entity: string) => boolean;
}

/**
 * At most one is kept for a file and a guest. The guest's name is stored in lower case, which
 * isFor relies on.
 */
interface Invitation {
  readonly id: string;
  readonly entity: string;
  readonly tenTep: string;
  /** Who invited. */
  readonly chu: string;
  /** The guest's address or user name. */
  readonly email: string;
  /**
   * Milliseconds since 1970, by this server's clock.
   */
  readonly taoLuc: number;
}

const MAX_NAME_CHARS = 40;

/** A room for each file of Drive, for those who may write to it; the invitations to them, and their history. */
export function coworkService({ folder, accountOf, mayWrite }: CoworkSettings) {
  const rooms = new CoworkRoomServer({ khoLog: join(folder, "cowork-log") });
  /** The file of each room that was asked for. Tokens end with the run, so this need not outlive it. */
  const entities = new Map<string, string>();
  // Stored JSON that is not an array is read as an empty list.
  const invitations = new JsonRecord<Invitation[]>(
    () => join(folder, "invitations.json"),
    value => (Array.isArray(value) ? value : []),
  );

  // Narrows a value from a request's body to a file id. A value that is no string gets the same
  // 403 as a file that the account may not write to.
  function writable(account: LocalAccount, entity: unknown): string {
    if (typeof entity === "string" && mayWrite?.(account, entity)) return entity;
    throw new Refusal(403, "Bạn không có quyền sửa tệp này.");
  }

  function isAdmitted(account: LocalAccount | undefined, query: URLSearchParams): boolean {
    const room = query.get("phong") ?? "";
    const entity = entities.get(room);
    // The map is filled by the request for a room in this run, so after a restart a client has to
    // ask for its room again before it can connect.
    if (!account || !entity || !rooms.opens(room, query.get("token") ?? "")) return false;
    return mayWrite?.(account, entity) === true;
  }

  const routes: Record<string, Route> = {
    "POST /v1/cowork/phong"({ account, body }) {
      const entity = writable(account, body.entity);
      // The same file gives the same 24 hex digits in every run, so all who ask for it meet in one
      // room.
      const phong = createHash("sha256").update(entity).digest("hex").slice(0, 24);
      entities.set(phong, entity);
      return { phong, token: rooms.tokenChoPhong(phong) };
    },
    async "GET /v1/cowork/lich-su"({ account, query }) {
      if (!isAdmitted(account, query)) throw new Refusal(403, "Bạn không vào được phòng này.");
      const history = await rooms.lichSu(query.get("phong") ?? "");
      if (!history) throw new Refusal(500, "Không đọc được lịch sử của phòng.");
      return history;
    },
    "POST /v1/cowork/moi"({ account, body }) {
      const entity = writable(account, body.entity);
      const email = stringOf(body.email).toLowerCase();
      if (!email) throw new Refusal(422, "Thiếu người được mời.");
      const about = { entity, tenTep: stringOf(body.tenTep), chu: account.fullName, email };
      // Inviting the same guest to the same file again replaces the older entry, with a new id and
      // time: "Lan" and then "lan" leave one invitation.
      const others = invitations.read().filter(old => old.entity !== entity || old.email !== email);
      invitations.write([...others, { id: randomUUID(), ...about, taoLuc: Date.now() }]);
    },
    "GET /v1/cowork/moi": ({ account }) => ({
      moi: invitations.read().filter(invitation => isFor(account, invitation)),
    }),
    "DELETE /v1/cowork/moi"({ account, query }) {
      const all = invitations.read();
      // Only the guest can remove an invitation, not the one who sent it. Someone else's id gets
      // the same 404 as an unknown one.
      const own = all.find(each => each.id === query.get("id") && isFor(account, each));
      if (!own) throw new Refusal(404, "Không có lời mời này.");
      // Comparing by identity works because both lists come from the one read above.
      invitations.write(all.filter(each => each !== own));
    },
  };

  const addressOf = (request: IncomingMessage) => new URL(request.url ?? "/", "http://local");
  // Browsers cannot set an Authorization header on a WebSocket, so the account's token is taken
  // from the query.
  const askerOf = (request: IncomingMessage) =>
    accountOf(addressOf(request).searchParams.get("bearer") ?? "");
  const sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  rooms.ganKenh(sockets, {
    layTen: request => askerOf(request)?.fullName.slice(0, MAX_NAME_CHARS),
    layPhong: request => addressOf(request).searchParams.get("phong") ?? "",
  });

  const upgrade: UpgradeListener = (request, socket, head) => {
    const { pathname, searchParams } = addressOf(request);
    if (pathname === "/v1/cowork/ws" && isAdmitted(askerOf(request), searchParams)) {
      // With noServer, ws does the handshake but leaves it to the caller to announce the
      // connection, hence the emit.
      sockets.handleUpgrade(request, socket, head, ws => sockets.emit("connection", ws, request));
    } else {
      // An upgrade has no response object, so the refusal is written to the socket as raw HTTP.
      // The empty listener keeps a socket error, such as a client already gone, from being thrown
      // as unhandled.
      socket.on("error", () => {}).end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n");
    }
  };
  return { routes, upgrade, stop: () => rooms.stop() };
}

/**
 * Only the account's side is lowered here, since the invitation's was when it was made. An account
 * with an empty email cannot match by it, because an empty guest is refused.
 */
function isFor({ user, email }: LocalAccount, invitation: Invitation): boolean {
  return [user, email].some(name => name.toLowerCase() === invitation.email);
}
