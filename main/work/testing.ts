import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";

export type Scripted = [status: number, body: unknown, headers?: Record<string, string[]>];

/** A server that notes what it is asked and gives the replies it is handed, in turn; then it is silent. */
export async function scriptedServer() {
  const asked: { line: string; headers: IncomingHttpHeaders; body: string }[] = [];
  const replies: Scripted[] = [];
  const server = createServer(async (request, response) => {
    asked.push({
      line: `${request.method} ${request.url}`,
      headers: request.headers,
      body: await text(request),
    });
    const [status, body, headers] = replies.shift() ?? [];
    if (status)
      response
        .writeHead(status, headers)
        .end(typeof body === "string" ? body : JSON.stringify(body));
  });
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { url, asked, replies, close: () => server.close().closeAllConnections() };
}
