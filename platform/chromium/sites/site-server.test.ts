/*
 * Resets a connection between the server's check of its upgrade and the opening of its channels.
 * The held import of ws keeps that gap open, and the getter of the secret places the reset inside
 * it. A second upgrade then shows that the server still works.
 */
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { request } from "node:http";
import { connect } from "node:net";
import { expect, test, vi } from "vitest";
import { SiteServer } from "./site-server.ts";

/** On a slow disk the first page is there before it. */
const library = vi.hoisted(() => Promise.withResolvers<void>());
vi.mock("ws", async load => {
  await library.promise;
  return load();
});

test("a page that is gone before its channels open ends nothing", async () => {
  const server = new SiteServer();
  await server.start();
  const headers = {
    Host: `127.0.0.1:${server.port}`,
    Origin: `http://127.0.0.1:${server.port}`,
    Connection: "Upgrade",
    Upgrade: "websocket",
    "Sec-WebSocket-Version": 13,
    "Sec-WebSocket-Key": randomBytes(16).toString("base64"),
  };
  const leaving = connect(server.port, "127.0.0.1");
  const left = once(leaving, "close");
  let opened = 0;
  server.add("127.0.0.1", {
    answer: async () => {},
    // The server reads this while it compares the address, after it has found the site and before
    // it waits for the library.
    get secret() {
      leaving.resetAndDestroy();
      return "secret";
    },
    connect: () => opened++,
  });
  const lines = Object.entries(headers).map(([name, value]) => `${name}: ${value}\r\n`);
  leaving.write(`GET /secret HTTP/1.1\r\n${lines.join("")}\r\n`);
  await left;
  // Whoever is heard after the page's end is heard by a server that knows of it.
  const stranger = connect(server.port, "127.0.0.1").end("GET / HTTP/1.1\r\nHost: x\r\n\r\n");
  await once(stranger.resume(), "close");
  library.resolve();

  const asked = request({ port: server.port, path: "/secret", headers }).end();
  await new Promise(done => asked.once("upgrade", (_, socket) => done(socket.destroy())));
  // Both upgrades pass the check, but only the second still has a connection to open.
  expect(opened).toBe(1);
});
