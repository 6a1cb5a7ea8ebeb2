import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { type WebSocket, WebSocketServer } from "ws";
import type { RoomHistory } from "../../../../bridge/records/cowork-room.ts";
import { errorMessage, tryParseJson } from "../../../common/loose-values.ts";
import { inTurn } from "../../../common/turns.ts";
import { RoomLog } from "../room-log.ts";
import { forkBranch } from "./branches.ts";
import { Members, tell } from "./members.ts";
import type { CoworkServerOptions } from "./options.ts";
import { clientMessage, MAX_FRAME_BYTES, type Said } from "./protocol.ts";
import { Room } from "./room.ts";

const PING_EVERY_MS = 15_000;

/** What a host program knows of a connection by its request. */
interface HostHooks {
  /** Its name, whatever it calls itself. */
  readonly layTen?: (request: IncomingMessage) => string | undefined;
  /** The one room to which it was admitted. */
  readonly layPhong?: (request: IncomingMessage) => string;
}

interface Connection {
  readonly socket: WebSocket;
  readonly name: string | undefined;
  readonly onlyRoom: string | undefined;
  room?: Room;
  answeredPing: boolean;
}

/** The server of co-work rooms. It listens by itself (`start`) or serves the connections of another (`ganKenh`). */
export class CoworkRoomServer {
  readonly #options: CoworkServerOptions;
  readonly #token: string;
  readonly #connections = new Set<Connection>();
  readonly #rooms = new Map<string, Room>();
  #own: WebSocketServer | undefined;
  #heartbeat: NodeJS.Timeout | undefined;

  constructor(options: CoworkServerOptions = {}) {
    this.#options = options;
    this.#token = options.token ?? randomBytes(16).toString("hex");
  }

  /** 0 before it listens. */
  get port(): number {
    return (this.#own?.address() as AddressInfo | null | undefined)?.port ?? 0;
  }

  /** It opens every room. */
  get tokenServer(): string {
    return this.#token;
  }

  /** How many rooms are live. */
  get soPhong(): number {
    return this.#rooms.size;
  }

  async start(): Promise<{ port: number; token: string }> {
    const { host = "127.0.0.1", port = 0 } = this.#options;
    this.#own = new WebSocketServer({ host, port, maxPayload: MAX_FRAME_BYTES });
    await once(this.#own, "listening");
    this.ganKenh(this.#own);
    return { port: this.port, token: this.#token };
  }

  ganKenh(server: WebSocketServer, { layTen, layPhong }: HostHooks = {}): void {
    server.on("connection", (socket, request) =>
      this.#accept({
        socket,
        name: layTen?.(request),
        onlyRoom: layPhong?.(request),
        answeredPing: true,
      }),
    );
    this.#heartbeat = setInterval(() => this.#cutSilent(), PING_EVERY_MS).unref();
  }

  /** Tells everybody, cuts their connections, and resolves when all is stored. */
  async stop(): Promise<void> {
    clearInterval(this.#heartbeat);
    const rooms = [...this.#rooms.values()];
    this.#rooms.clear();
    for (const connection of this.#connections) {
      if (connection.room) tell(connection.socket, { t: "dong-phong" });
      connection.room = undefined;
      connection.socket.terminate();
    }
    this.#own?.close();
    await Promise.all(rooms.map(room => this.#inRoom(room.id, () => room.close())));
  }

  /** The token that opens one room and no other. */
  tokenChoPhong(room: string): string {
    return sha256(`${this.#token}:${room}`).toString("hex").slice(0, 32);
  }

  opens(room: string, token: string): boolean {
    return [this.#token, this.tokenChoPhong(room)].some(right =>
      timingSafeEqual(sha256(right), sha256(token)),
    );
  }

  /** A room's main branch as it is stored; null when there is no store, or it cannot be read. */
  async lichSu(room: string): Promise<RoomHistory | null> {
    const { khoLog } = this.#options;
    if (!khoLog) return null;
    const log = await this.#inRoom(room, () => RoomLog.mo(khoLog, room)).catch(() => undefined);
    return log?.layNguon() ?? null;
  }

  /** Forks a branch for somebody who is not connected. */
  forkNhanh(id: string, ten: string, tai: number, doc: unknown): Promise<void> {
    const members = this.#rooms.get(id)?.members ?? new Members();
    const place = { id, members, options: this.#options };
    return this.#inRoom(id, () => forkBranch(place, { ten, tai, doc }));
  }

  #accept(connection: Connection): void {
    const { socket } = connection;
    this.#connections.add(connection);
    socket.on("message", frame => {
      this.#receive(connection, String(frame)).catch(error =>
        tell(socket, { t: "loi", msg: errorMessage(error) || "lỗi phòng" }),
      );
    });
    socket.on("pong", () => {
      connection.answeredPing = true;
    });
    socket.on("error", () => socket.terminate());
    socket.on("close", () => {
      this.#connections.delete(connection);
      this.#move(connection, undefined);
    });
  }

  async #receive(connection: Connection, frame: string): Promise<void> {
    const value = tryParseJson(frame);
    if (value === undefined) throw new Error("json hỏng");
    const { data: message } = clientMessage.safeParse(value);
    if (!message) throw new Error("gói không hợp lệ");
    if (message.t === "vao") this.#admit(connection, message);
    const { room, socket } = connection;
    if (!room) throw new Error("chưa vào phòng");
    await this.#inRoom(room.id, () => room.handle(socket, message));
  }

  #admit(connection: Connection, join: Said<"vao">): void {
    const { onlyRoom = join.phong } = connection;
    if (onlyRoom !== join.phong || !this.opens(join.phong, join.token))
      throw new Error("token sai");
    join.ten = connection.name ?? join.ten;
    this.#move(connection, this.#rooms.get(join.phong) ?? this.#open(join.phong));
  }

  #open(id: string): Room {
    const room = new Room(id, this.#options);
    this.#rooms.set(id, room);
    void this.#inRoom(id, () => room.load());
    return room;
  }

  /** Takes a connection out of its room, which ends with its last one. */
  #move(connection: Connection, next: Room | undefined): void {
    const { room, socket } = connection;
    connection.room = next;
    if (!room) return;
    void this.#inRoom(room.id, () => room.leave(socket));
    if (this.#connections.values().some(other => other.room === room)) return;
    this.#rooms.delete(room.id);
    void this.#inRoom(room.id, () => room.close());
  }

  /** All work of a room runs in the order of its arrival, also from one life of the room to the next. */
  #inRoom<T>(id: string, work: () => T | Promise<T>): Promise<T> {
    return inTurn(`room ${this.#token} ${id}`, async () => work());
  }

  #cutSilent(): void {
    for (const connection of this.#connections) {
      if (connection.answeredPing) connection.socket.ping();
      else connection.socket.terminate();
      connection.answeredPing = false;
    }
  }
}

const sha256 = (text: string) => createHash("sha256").update(text).digest();
