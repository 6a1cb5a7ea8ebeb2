/*
 * Runs partitions against a small local server and checks the cookie jar by itself against a table
 * of addresses. The server answers with the method, body, cookie and authorization that it
 * received, so a test sees what was really sent after a redirect. One server serves the whole run,
 * while the partitions write to a new temporary folder.
 */
import { mkdtempSync, readdirSync, readFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SecretStore } from "../../index.ts";
import { CookieJar } from "./cookies.ts";
import { ChromiumPartitions } from "./partitions.ts";

/** A site that signs in on a page that only leads on, and shows what it is sent. */
let site: Server;
let address: string;
beforeAll(async () => {
  site = createServer((request, response) => {
    let body = "";
    request.on("data", part => {
      body += part;
    });
    request.on("end", () => {
      if (request.url === "/login") {
        response.writeHead(302, {
          "Set-Cookie": ["sid=s3cret; Path=/; HttpOnly"],
          Location: "/me",
        });
      }
      const { cookie, authorization } = request.headers;
      response.end(JSON.stringify({ method: request.method, body, cookie, authorization }));
    });
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>(resolve => site.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
});
afterAll(() => site.close());

/**
 * Turned around, "s3cret" is stored as "terc3s", enough to tell an encrypted file from a plain
 * one.
 */
const reversed: SecretStore = {
  available: () => true,
  encrypt: text => Buffer.from([...text].reverse().join("")),
  decrypt: bytes => [...Buffer.from(bytes).toString()].reverse().join(""),
};

test("a partition keeps its cookies, over a restart too, apart from others and not in the clear", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-partitions-"));
  // Each call begins with empty memory over the same folder, so whatever a second one knows was
  // read from the disk.
  const start = () => new ChromiumPartitions(folder, "Tavri/1", reversed);
  const ask = async (partitions: ChromiumPartitions, name: string, path: string, init = {}) =>
    (await partitions.byName(name).fetch(address + path, init)).json();

  const first = start();
  const made: string[] = [];
  first.created.on(({ name }) => made.push(name));
  const signIn = { method: "POST", body: "user=an", headers: { Authorization: "Bearer x" } };
  // The 302 turns the POST into a GET without a body. Its cookie goes along on the very next step,
  // and the authorization stays because "/me" has the same origin.
  expect(await ask(first, "persist:a", "/login", signIn)).toEqual({
    method: "GET",
    body: "",
    cookie: "sid=s3cret",
    authorization: "Bearer x",
  });
  expect(await ask(first, "persist:b", "/me")).not.toHaveProperty("cookie");
  expect(made).toEqual(["persist:a", "persist:b"]);
  expect(await ask(start(), "persist:a", "/me")).toHaveProperty("cookie", "sid=s3cret");

  const kept = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(one =>
    one.isFile(),
  );
  // One file for two partitions: "persist:b" was never sent a cookie, so it wrote nothing, and no
  // temporary file is left either.
  expect(kept).toHaveLength(1);
  for (const { parentPath, name } of kept) {
    expect(readFileSync(join(parentPath, name), "utf8")).not.toContain("s3cret");
  }
});

test.each([
  ["its own host alone", "a=1", "https://drive.school.vn/", "a=1"],
  ["no host below it", "a=1", "https://x.drive.school.vn/", ""],
  ["hosts below its domain", "a=1; Domain=.school.vn", "https://mail.school.vn/", "a=1"],
  ["no host that only ends alike", "a=1; Domain=school.vn", "https://preschool.vn/", ""],
  ["nobody, set for another site", "a=1; Domain=bank.vn", "https://bank.vn/", ""],
  ["paths below its own", "a=1; Path=/api", "https://drive.school.vn/api/x", "a=1"],
  ["no path that only begins alike", "a=1; Path=/api", "https://drive.school.vn/apix", ""],
  ["no plain connection, when secure", "a=1; Secure", "http://drive.school.vn/", ""],
  ["nobody, once deleted", "old=; Max-Age=0", "https://drive.school.vn/", ""],
])("a cookie goes to %s", (_name, line, to, expected) => {
  const jar = new CookieJar();
  const from = new URL("https://drive.school.vn/login");
  // A deletion needs something to delete, so "old=1" is set first in that row.
  jar.take(from, line.startsWith("old") ? ["old=1", line] : [line]);
  expect(jar.header(new URL(to))).toBe(expected);
});
