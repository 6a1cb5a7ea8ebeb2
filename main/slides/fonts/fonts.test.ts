/*
 * Runs the font channels against a real HTTPS server on localhost, with fonts made from bundled
 * ones under an invented family name. The server, its certificate and the renamed fonts are made
 * once. Before each test a new host gets its own catalog and server address, and `served` and
 * `asked` are reset. Tests change `served` to make a download fail, and read `asked` to see which
 * files were really requested.
 */
import { createHash, generateKeyPairSync, sign, X509Certificate } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setDefaultCACertificates } from "node:tls";
import { afterAll, beforeEach, expect, test } from "vitest";
import { BUNDLED_FONTS } from "../../common/fonts/bundled.ts";
import type { SlideRender } from "../../deck/render/index.ts";
import { addText, nodesOf, onFirst, startHost, type TestHost } from "../testing.ts";
import { userFontDir } from "./catalog.ts";

/** A real font under a name that no computer has. */
const family = "Tavrino";
/**
 * Puts a zero byte between the letters, as in the two-byte strings of a font's name table: "Ca"
 * becomes C, 0, a.
 */
const wide = (name: string) => [...name].join("\0");
/**
 * Latin-1 maps each byte to one character and back, so the binary survives the text replacement.
 * Both names have seven letters; a name of another length would shift the offsets that the font's
 * tables rely on.
 */
const renamed = (style: string) =>
  Buffer.from(
    readFileSync(join(BUNDLED_FONTS, `Carlito-${style}.ttf`), "latin1")
      .replaceAll("Carlito", family)
      .replaceAll(wide("Carlito"), wide(family)),
    "latin1",
  );
/**
 * The order of the keys becomes the order of the catalog's files, and so of the requests that the
 * tests expect.
 */
const fonts = { "Tavrino-regular.ttf": renamed("Regular"), "Tavrino-bold.ttf": renamed("Bold") };

/** A key, and a certificate for "localhost" that is signed with it. */
function selfSigned() {
  // Encodes one DER element: tag, length, body. A body under 128 bytes has a single length byte; a
  // longer one gets 0x81 before it, so the 132 bytes of `signed` begin 30 81 84. This holds up to
  // 255 bytes, which the certificate's 209 stay within. String parts are encoded as UTF-8, so
  // their characters must lie below 0x80 to remain single bytes.
  const der = (tag: number, ...parts: (Buffer | string)[]) => {
    const body = Buffer.concat(parts.map(part => Buffer.from(part)));
    return Buffer.from([tag, ...(body.length < 128 ? [] : [0x81]), body.length, ...body]);
  };
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  const method = der(0x30, der(6, "\x2b\x65\x70"));
  const name = der(0x30, der(0x31, der(0x30, der(6, "\x55\x04\x03"), der(12, "localhost"))));
  const validity = der(0x30, der(0x17, "200101000000Z"), der(0x18, "99991231235959Z"));
  const key = publicKey.export({ type: "spki", format: "der" });
  // The same name stands as issuer and as subject, since the certificate vouches for itself.
  const signed = der(0x30, der(2, "\x01"), method, name, validity, name, key);
  // The zero byte says that the signature's bit string has no unused bits. Ed25519 hashes by
  // itself, hence no digest name for `sign`.
  const cert = der(0x30, signed, method, der(3, "\0", sign(null, signed, privateKey)));
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }),
    cert: String(new X509Certificate(cert)),
  };
}

const identity = selfSigned();
// Replaces the default authorities of this process, so that the download code accepts the server
// without any option of its own.
setDefaultCACertificates([identity.cert]);
let served: Record<string, Buffer | undefined>;
let asked: string[];
/**
 * Each request is noted before the lookup, so failed ones count too. A name without bytes in
 * `served` gets a 404.
 */
const server = createServer(identity, ({ url = "" }, reply) => {
  asked.push(url);
  const body = served[url.replace("/base/", "")];
  reply.writeHead(body ? 200 : 404).end(body);
}).listen(0, "localhost");
// Port 0 lets the system pick a free port, which is known only once the server listens; `base`
// depends on it.
await once(server, "listening");
afterAll(() => void server.close());
const base = `https://localhost:${(server.address() as AddressInfo).port}/base/`;

let host: TestHost;
beforeEach(() => {
  // A packaged host takes the server's address from package.json instead of the environment.
  host = startHost({ packaged: true });
  // A copy, because a test overwrites an entry and `fonts` must stay whole for the next.
  [served, asked] = [{ ...fonts }, []];
  const files = Object.entries(fonts).map(([file, bytes]) => ({
    file,
    sha256: createHash("sha256").update(bytes).digest("hex"),
  }));
  // An empty digest fails the catalog's check, so this family must not show up in any answer.
  const unchecked = { family: "Lato", script: "latin", files: [{ file: "a.ttf", sha256: "" }] };
  install("resources/font-catalog.json", [{ family, script: "latin", files }, unchecked]);
  install("package.json", { dunmoFontCdn: { baseUrl: base } });
});

function install(file: string, content: unknown): void {
  const application = host.platform.app.folder("application");
  mkdirSync(join(application, "resources"), { recursive: true });
  writeFileSync(join(application, file), JSON.stringify(content));
}

async function deckInTheFont() {
  const tab = await host.open();
  const sourceIds = [await addText(tab, "Chữ")];
  await tab.ask("set-element-font", { ...onFirst, sourceIds, fontFamily: family });
  return tab;
}

function familyDrawn(scene: SlideRender | undefined) {
  const [node] = nodesOf(scene);
  return node?.type === "text" && node.text?.lines[0]?.runs[0]?.fontFamily;
}

test("a missing font is offered, downloaded once, and used by every page", async () => {
  const tab = await deckInTheFont();
  expect(familyDrawn((await tab.ask("get-render-slides"))?.[0])).not.toBe(family);
  expect(await tab.ask("font-missing")).toEqual([family]);
  expect(await tab.ask("font-catalog")).toEqual([
    { family, script: "latin", installed: false, downloading: false },
  ]);
  // Two requests at once share one download: both succeed, yet each file is asked for only once.
  expect(await Promise.all([1, 2].map(() => tab.ask("font-download", family)))).toEqual([
    { ok: true },
    { ok: true },
  ]);
  expect(asked).toEqual(Object.keys(fonts).map(file => `/base/${file}`));
  expect(await tab.ask("font-missing")).toEqual([]);
  expect(familyDrawn((await tab.heard("deck-changed"))[0]?.slides[0])).toBe(family);
  // Each of the two requests refreshes the pages when it ends, though the download was shared.
  expect(await host.drive(host.window.page).heard("fonts-changed")).toHaveLength(2);
  const face = (await tab.ask("private-font-faces")).find(one => one.family === family);
  expect((await tab.ask("private-font-data", face?.id ?? ""))?.length).toBeGreaterThan(100_000);
});

// The first case serves no bold file; the second serves the regular font's bytes under the bold
// name, so their digest cannot match.
test.each([
  ["download failed: HTTP 404", undefined],
  ["download failed: checksum mismatch", fonts["Tavrino-regular.ttf"]],
])("%s keeps the sound files, and the next try fetches the rest", async (error, bold) => {
  const tab = await host.open();
  served["Tavrino-bold.ttf"] = bold;
  expect(await tab.ask("font-download", family)).toEqual({ ok: false, error });
  // The regular file comes first in the catalog and was already written when the bold one failed.
  expect(readdirSync(userFontDir())).toEqual(["Tavrino-regular.ttf"]);
  [served, asked] = [fonts, []];
  expect([await tab.ask("font-download", family), asked]).toEqual([
    { ok: true },
    ["/base/Tavrino-bold.ttf"],
  ]);
});

// In turn: no address, no HTTPS, a user name, a query. Each makes the base undefined.
test.each(["", "http://localhost/", "https://me@localhost/", "https://localhost/?a=1"])(
  "nothing is offered with the address %j",
  async baseUrl => {
    install("package.json", { dunmoFontCdn: { baseUrl } });
    const tab = await deckInTheFont();
    expect([await tab.ask("font-catalog"), await tab.ask("font-missing")]).toEqual([[], []]);
    // The family is still in the catalog, so the error concerns the address and not an unknown
    // family.
    expect(await tab.ask("font-download", family)).toEqual({
      ok: false,
      error: "font downloads are unavailable",
    });
  },
);

test("the user's own font files are kept under their family's name, and what is no font is skipped", async () => {
  const tab = await deckInTheFont();
  host.platform.dialogs.choices.push([
    host.file("note.ttf", "text"),
    host.file("a.ttf", fonts["Tavrino-regular.ttf"]),
    host.file("My Bold.OTF", fonts["Tavrino-bold.ttf"]),
  ]);
  expect(await tab.ask("font-install-local")).toEqual({ families: [family] });
  // The stored names come from the font itself, not from "a.ttf" or "My Bold.OTF", and the
  // extension is in lower case. "Tavrino-Bold.otf" sorts first because a hyphen precedes a dot.
  expect([readdirSync(userFontDir()).sort(), await tab.ask("font-missing")]).toEqual([
    ["Tavrino-Bold.otf", "Tavrino.ttf"],
    [],
  ]);
});
