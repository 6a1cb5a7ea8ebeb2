import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { ChatEvent, ChatRequest } from "../../bridge/records/chat.ts";
import type { MemoryPage } from "../../platform/memory/index.ts";
import type { AccountSession } from "../common/session.ts";

export interface AskedRequest {
  /** "METHOD /path" without the query. */
  readonly name: string;
  readonly headers: Readonly<Record<string, unknown>>;
  // biome-ignore lint/suspicious/noExplicitAny: tests know what was sent
  readonly body: any;
}
/** A value travels as JSON, a number as a status, a function answers by itself. */
export type ScriptedReply = object | number | ((response: ServerResponse) => void);

/** A server on this computer that answers as a test says, and remembers what it was asked. */
export async function scriptedServer(replies: (request: AskedRequest) => ScriptedReply) {
  const requests: AskedRequest[] = [];
  const server = createServer(async (request, response) => {
    const body = JSON.parse((await request.toArray()).join("") || "null");
    const name = `${request.method} ${request.url?.split("?")[0]}`;
    const asked = { name, headers: request.headers, body };
    requests.push(asked);
    const reply = replies(asked);
    if (typeof reply === "function") reply(response);
    else if (typeof reply === "number") response.writeHead(reply).end();
    else response.end(JSON.stringify(reply));
  });
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    asked: (name: string) => requests.filter(request => request.name === name),
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
export type ScriptedServer = Awaited<ReturnType<typeof scriptedServer>>;

export const chatRequest = (message: string, more: Partial<ChatRequest> = {}): ChatRequest => ({
  conversation_id: "c_1",
  message,
  attachments: [],
  model_alias: "pirro",
  scope: { org: true, personal: true, company: true },
  ...more,
});

export const sessionOf = (user: string): AccountSession => ({
  siteUrl: "https://account.korvo.example",
  user,
  fullName: user,
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "",
  kind: "korvo-session",
  accessToken: `token-${user}`,
});

/** The chat's events that a page has been sent, without the turn's id. */
export function eventsOf(page: MemoryPage): Omit<ChatEvent, "requestId">[] {
  return page.sent
    .filter(({ channel }) => channel === "pirro:event")
    .map(({ values }) => values[0] as ChatEvent)
    .map(({ event, data }) => ({ event, data }));
}
