/** A line between a client and a local server, for tests: it can be slow, break, and lead to a server that refuses. */
import { once } from "node:events";
import { type AddressInfo, createServer, connect as dial, type Socket } from "node:net";

export interface Line {
  readonly port: number;
  /** How long each piece is on its way. */
  delayMs: number;
  /** Breaks what is open, and lets nothing through until it is mended. */
  cut(): void;
  /** The same, once the server answers with this text. Resolves then. */
  cutAtAnswer(text: string): Promise<void>;
  /** The same, but every call gets this HTTP status for an answer. */
  refuse(status: number): void;
  mend(): void;
  /** Resolves when both ends have closed all that went through it. */
  rest(): Promise<void>;
  close(): Promise<void>;
}

/** `port`: asked at every call, since a server that starts again may get another one. */
export async function startLine(port: () => number): Promise<Line> {
  const open = new Set<Socket>();
  /** In place of the server's; an empty one is none. */
  let answer: string | undefined;
  let lost: { text: string; cut: () => void } | undefined;

  /** Calls are for the server's own address: it refuses all others. */
  const readdressed = (piece: Buffer) =>
    /^[A-Z]+ \//.test(piece.toString("latin1", 0, 10))
      ? Buffer.from(
          piece.toString("latin1").replaceAll(`127.0.0.1:${line.port}`, `127.0.0.1:${port()}`),
          "latin1",
        )
      : piece;

  function carry(from: Socket, to: Socket, isAnswer = false): void {
    open.add(from);
    from.on("data", (piece: Buffer) => {
      if (isAnswer && lost && piece.includes(lost.text)) line.cut();
      else setTimeout(() => to.writable && to.write(readdressed(piece)), line.delayMs);
    });
    from.on("error", () => to.destroy());
    from.on("close", () => {
      open.delete(from);
      // After the last piece, which may still be on its way.
      setTimeout(() => to.end(), line.delayMs);
    });
  }
  const server = createServer(client => {
    client.on("error", () => {}).resume();
    if (answer) client.end(answer);
    else if (answer === "") client.resetAndDestroy();
    else {
      const far = dial(port(), "127.0.0.1");
      carry(client, far);
      carry(far, client, true);
    }
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");

  const line: Line = {
    port: (server.address() as AddressInfo).port,
    delayMs: 0,
    cut() {
      answer = "";
      lost?.cut();
      lost = undefined;
      for (const socket of open) socket.destroy();
    },
    cutAtAnswer: text =>
      new Promise(cut => {
        lost = { text, cut };
      }),
    refuse(status) {
      line.cut();
      answer = `HTTP/1.1 ${status} Refused\r\nContent-Length: 0\r\nConnection: close\r\n\r\n`;
    },
    mend() {
      answer = undefined;
    },
    async rest() {
      await Promise.all([...open].map(socket => once(socket, "close")));
    },
    async close() {
      line.cut();
      server.close();
      await once(server, "close");
    },
  };
  return line;
}
