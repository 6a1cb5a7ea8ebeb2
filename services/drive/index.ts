/**
 * The Drive site on this computer: a store for each user and one for each school, with uploads in chunks,
 * locks, versions, shares and a trash.
 */
import { randomUUID } from "node:crypto";
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { pipeline } from "node:stream/promises";
import {
  type LocalAccount,
  listenLocally,
  type RunningService,
  type ServiceSettings,
} from "../service.ts";
import { accessTo, Download, type Methods } from "./call.ts";
import { browse } from "./methods/browse.ts";
import { files } from "./methods/files.ts";
import { sharing } from "./methods/sharing.ts";
import { stock } from "./methods/stock.ts";
import { readForm } from "./multipart.ts";
import { Refusal } from "./refusal.ts";
import { Site, type User } from "./site.ts";

export { Refusal } from "./refusal.ts";

export interface DriveSettings extends ServiceSettings {
  /** Bytes that each store may hold. */
  readonly quota?: number;
}

export interface RunningDrive extends RunningService {
  /** The next call of this method fails: with an error reply, or without a reply before or after its work. */
  disturb(method: string, how: Refusal | "no-reply" | "lost-reply"): void;
  /** What the gateway asks before it lets somebody into a file's room. */
  mayWrite(account: LocalAccount, entity: string): boolean;
  /** Names of the methods called so far, oldest first. */
  readonly calls: string[];
}

/** Ends a call by closing its connection. */
class NoReply extends Error {}

interface Session {
  readonly user: User;
  readonly csrf: string;
}

/**
 * The maps are merged by full method name, so a name that occurred in two of them would be
 * answered by the later one.
 */
const methods: Methods = { ...browse, ...files, ...sharing, ...stock };
const path = "/api/method/";
/** A chunk with its form. */
const largestBody = 16 * 1024 ** 2;
/**
 * Tested against the end of the method name. A method that changes the site must not end in one of
 * these words, or its change is not saved after the call.
 */
const withoutEffect = /\.(home|list|search|shared|recents|favourites|trash|status|version_list)$/;

/**
 * Opens the store and answers calls until the service is closed. Sessions, disturbances and the
 * list of calls live in memory for this one start, so after a restart users have to enter again,
 * while the site is read from the folder.
 */
export async function startDriveServer(settings: DriveSettings): Promise<RunningDrive> {
  const site = await Site.open(settings.folder, settings.quota ?? 15 * 1024 ** 3);
  const sessions = new Map<string, Session>();
  const disturbances = new Map<string, Refusal | "no-reply" | "lost-reply">();
  const calls: string[] = [];

  /** A ticket of the account server opens a session, which rides on a cookie. */
  function enter(url: URL, response: ServerResponse): void {
    const account = settings.accountOf(url.searchParams.get("ve") ?? "");
    if (!account) {
      reply(response, 200, { message: { ok: false, thong_diep: "Vé vào Drive đã hết hạn." } });
      return;
    }
    // The same account can hold several sessions at once, as each entry makes a new id and a new
    // token.
    const session = { user: site.userOf(account), csrf: randomUUID() };
    const id = randomUUID();
    sessions.set(id, session);
    response.setHeader("Set-Cookie", `sid=${id}; Path=/; HttpOnly; SameSite=Lax`);
    reply(response, 200, {
      message: { ok: true, user: session.user.id, csrf_token: session.csrf },
    });
  }

  // Takes a call through fixed steps: note its name, apply a disturbance, let an entry through,
  // check session and token, find the method, read the arguments, run it, save, reply. A refusal
  // thrown at one of these steps ends the call and is turned into a reply by the catch below.
  async function run(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = new URL(request.url ?? "/", "http://drive");
    const name = url.pathname.startsWith(path) ? url.pathname.slice(path.length) : "";
    calls.push(name);
    const disturbance = disturbances.get(name);
    // Removed before it takes effect, so it hits one call and a retry goes through normally.
    disturbances.delete(name);
    if (disturbance === "no-reply") throw new NoReply();
    if (disturbance instanceof Refusal) {
      // The body is read and dropped, so that the client can finish sending and get to the reply.
      request.resume();
      throw disturbance;
    }
    // Has to come before the session check, because this is the call that opens a session.
    if (name === "korvo_drive.api.ve_drive.vao") return enter(url, response);

    const session = sessions.get(
      /(?:^|; )sid=([^;]+)/.exec(request.headers.cookie ?? "")?.[1] ?? "",
    );
    if (!session) throw new Refusal(401, "Phiên Drive đã hết. Hãy vào lại.");
    // The cookie alone is not enough for a call that is not a GET: it must also repeat the token
    // that was handed out on entry.
    if (request.method !== "GET" && request.headers["x-frappe-csrf-token"] !== session.csrf) {
      throw new Refusal(403, "Invalid Request");
    }
    const method = methods[name];
    if (!method) throw new Refusal(404, `There is no method ${name}.`);
    // The body is read after the session and the method are known, so a call without them is
    // refused before its chunk is gathered in memory.
    const answer = await method({
      site,
      user: session.user,
      ...(await readArguments(request, url)),
    });
    if (answer instanceof Download) return sendFile(response, answer.path);
    // Saving comes before the reply, so a save that fails is reported as an error and not as a
    // success.
    if (!withoutEffect.test(name)) await site.save();
    // By now the work is done and saved and just the answer is missing, which is the case where a
    // client repeats a call that has already succeeded.
    if (disturbance === "lost-reply") throw new NoReply();
    reply(response, 200, { message: answer ?? null });
  }

  const service = await listenLocally((request, response) => {
    run(request, response).catch(error => {
      // Once the head of a reply is out, a second one cannot be sent, so cutting the connection is
      // the way left to show the failure.
      if (response.headersSent || error instanceof NoReply) request.socket.destroy();
      else refuse(response, request.url ?? "", error);
    });
  }, settings.port);
  return {
    ...service,
    calls,
    disturb: (method, how) => void disturbances.set(method, how),
    // Looks the rights up afresh on each question, so a share that was changed counts at once. An
    // unknown entity gives false, not an error.
    mayWrite(account, id) {
      const entity = site.entity(id);
      return entity !== undefined && accessTo(site, site.userOf(account), entity).write;
    },
  };
}

/**
 * Arguments from a query or a form are strings, while those from JSON keep their types. Methods
 * that read call.args directly have to cope with both.
 */
async function readArguments(request: IncomingMessage, url: URL) {
  if (request.method === "GET") return { args: Object.fromEntries(url.searchParams) };
  const body = await readBody(request);
  const type = request.headers["content-type"] ?? "";
  if (type.startsWith("multipart/form-data")) {
    const form = readForm(body, type);
    return { args: form.fields, form };
  }
  try {
    // An empty body counts as a call without arguments.
    return { args: JSON.parse(body.toString("utf8") || "{}") as Record<string, unknown> };
  } catch {
    throw new Refusal(400, "The body is not JSON.");
  }
}

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request as AsyncIterable<Buffer>) {
    size += piece.length;
    // Checked before the piece is kept, so what is held in memory stays within the limit. A body
    // of exactly 16 MiB still passes.
    if (size > largestBody) throw new Refusal(413, "Gói gửi lên quá lớn.");
    pieces.push(piece);
  }
  return Buffer.concat(pieces, size);
}

function reply(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(body));
}

async function sendFile(response: ServerResponse, file: string): Promise<void> {
  // A file that cannot be found fails here, while an error reply is still possible. A failure
  // during the streaming below comes after the head and cuts the connection.
  const { size } = await stat(file);
  response.writeHead(200, { "Content-Type": "application/octet-stream", "Content-Length": size });
  await pipeline(createReadStream(file, { highWaterMark: 1 << 20 }), response);
}

/** The maker's module reports its own refusals inside a successful reply, the plain site by status. */
function refuse(response: ServerResponse, url: string, error: unknown): void {
  if (!(error instanceof Refusal)) {
    console.error("[drive]", error);
    reply(response, 500, { exception: String(error) });
    return;
  }
  const { status, message, details } = error;
  // A 409 from this module goes out as status 200 with the 409 inside the message. 401, 413 and
  // everything from 500 up, such as 507 for a full store, keep their own HTTP status.
  const ownModule = url.startsWith(`${path}korvo_drive.`) && ![401, 413].includes(status);
  if (ownModule && status < 500) {
    reply(response, 200, { message: { _error: message, status, ...details } });
  } else {
    reply(response, status, { exception: message, ...details });
  }
}
