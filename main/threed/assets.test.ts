/*
 * Exercises the verified cache, the asset scheme, catalogue downloads and the organ store on real
 * temporary folders and local servers. The hook gives each test a new root with a cache on it,
 * which a test may replace or patch before it builds on it. The `catalogue` helper starts a server
 * with scripted replies and joins a client, a downloader and an in-memory page to the current
 * cache. Downloads are judged by their answer, by the sizes the server was asked to send, and by
 * what is left on disk or pinned.
 */
import { hash } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, statSync, utimesSync, writeFileSync } from "node:fs";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { OrganProgress } from "../../bridge/records/threed.ts";
import { MemoryPage } from "../../platform/memory/index.ts";
import { startAtlas } from "../../services/models/atlas.ts";
import { startModelCatalogue } from "../../services/models/catalogue.ts";
import { redirectFixedAddresses } from "../common/fixed-addresses.ts";
import { guardAssetStream, serveAsset } from "./asset-scheme.ts";
import { cachedAssetUrl, VerifiedAssetCache } from "./cache/index.ts";
import { CatalogClient } from "./catalog/client.ts";
import { CatalogAssetDownloader } from "./catalog/downloader.ts";
import { createModel3dTransport } from "./catalog/transport.ts";
import { ReferenceOrganStore } from "./organs/store.ts";
import { referenceOrgans } from "./organs/table.ts";

const type = "model/stl";
/**
 * The text is repeated until exactly 300,000 bytes are full. The expectations on `Content-Length`,
 * progress and resumed sizes repeat that number, so they change together.
 */
const model = Buffer.alloc(300_000, "mô hình");
const sha256 = hash("sha256", model);
let root: string;
let cache: VerifiedAssetCache;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "tavri-assets-"));
  cache = new VerifiedAssetCache({ root });
});

test("the cache evicts what was used longest ago, but nothing that is being read or has just arrived", async () => {
  let time = 0;
  // Each look at the clock moves it on by a second, so no two uses share a `lastAccess` and the
  // order of eviction is certain.
  cache = new VerifiedAssetCache({ root, maxBytes: 25_000, now: () => new Date(++time * 1000) });
  const store = async (fill: string, size = 10_000) =>
    (await cache.storeVerifiedBytes(Buffer.alloc(size, fill), type)).hash;
  // Looking must not count as use, or the check itself would change which entry is oldest.
  const held = async (...hashes: string[]) =>
    (await Promise.all(hashes.map(one => cache.get(one, { touch: false })))).map(Boolean);
  // The stores run one after the other, so `a` is older than `b` until the next line touches `a`.
  // When `c` arrives, three files of 10,000 bytes exceed 25,000, and `b` alone has to go.
  const [a, b] = [await store("a"), await store("b")];
  await cache.get(a);
  const c = await store("c");
  expect(await held(a, b, c)).toEqual([true, false, true]);
  cache.pin(a);
  // `d` is larger than the whole limit, yet it stays: its own store pins it while the clean-up
  // runs. `a` is pinned by the test, so `c` is the only one that can be evicted, and the cache
  // remains over its limit.
  expect(await held(a, c, await store("d", 30_000))).toEqual([true, false, true]);
});

test.each([
  ["data of another size", `data/${sha256}`, "short"],
  ["a record that is none", `metadata/${sha256}.json`, "{"],
])("a clean-up removes %s, stray files and downloads given up long ago", async (_, path, text) => {
  await cache.storeVerifiedBytes(model, type);
  // Both names have the form of a hash with the right ending, so they are treated as given-up
  // downloads and judged by age, not as stray names.
  const [old, recent] = [..."ab"].map(digit => `${digit.repeat(64)}.part`);
  for (const name of [path, "data/notes.txt", `staging/${old}`, `staging/${recent}`]) {
    writeFileSync(join(root, name), text);
  }
  // Puts the file one second after the epoch, far beyond the seven days that a partial download is
  // kept. The other one has just been written.
  utimesSync(join(root, `staging/${old}`), 1, 1);
  await cache.reconcile();
  const left = ["data", "metadata", "staging"].flatMap(name => readdirSync(join(root, name)));
  // One broken file takes its partner along: data without a matching record is no entry, nor is a
  // record without its data.
  expect(left).toEqual([recent]);
});

test("models that arrive at once all stay", async () => {
  // Each arrival ends in a clean-up of the shared folders, which may meet another model whose data
  // is there but whose metadata is not. Only the pin held during promotion keeps that model from
  // being removed.
  const entries = await Promise.all(
    [..."abcdefgh"].map(fill => cache.storeVerifiedBytes(Buffer.from(fill), type)),
  );
  for (const entry of entries) expect(await cache.get(entry.hash)).toMatchObject({ byteSize: 1 });
});

test.each([
  ["GET", cachedAssetUrl(sha256), 200],
  ["HEAD", cachedAssetUrl(sha256), 200],
  ["POST", cachedAssetUrl(sha256), 400],
  ["GET", cachedAssetUrl(sha256.toUpperCase()), 400],
  ["GET", cachedAssetUrl("0".repeat(64)), 404],
  ["GET", "threed-asset://hra/../secret", 400],
  ["GET", "threed-asset://hra/heart-male", 404],
])(
  "%s %s answers %i and leaves nothing pinned when it is given up",
  async (method, address, status) => {
    await cache.storeVerifiedBytes(model, type);
    const reply = await serveAsset(cache, root, { method, address });
    expect(reply.status).toBe(status);
    if (status === 200)
      expect(reply.headers).toMatchObject({ "Content-Length": "300000", "Content-Type": type });
    // Only the body of a GET holds a pin. A HEAD also answers 200 but has nothing to read, so
    // nothing would ever release its pin.
    expect(cache.isPinned(sha256)).toBe(status === 200 && method === "GET");
    // Replies without a body have nothing to cancel. For the GET that succeeds, this stands for a
    // reader that gives up before the end.
    await (reply.body as ReadableStream | undefined)?.cancel();
    expect(cache.isPinned(sha256)).toBe(false);
  },
);

test.each([{ idleTimeoutMs: 10 }, { maxLifetimeMs: 10 }])(
  "a stream that outlasts %j fails, and lets go once",
  async limit => {
    let releases = 0;
    // The source neither delivers nor closes, so nothing but the time limit can end the read.
    const reader = guardAssetStream(new ReadableStream(), () => releases++, limit).getReader();
    await expect(reader.read()).rejects.toThrow("Asset stream timed out.");
    // Cancelling a stream that has already failed rejects with the same error, which is dropped
    // here. What matters is that this second ending does not release again.
    await reader.cancel().catch(() => {});
    expect(releases).toBe(1);
  },
);

/** A catalogue of one model, whose replies go as the functions say, one after the other. */
async function catalogue(...replies: ((response: ServerResponse, bytes: Buffer) => void)[]) {
  // The sizes handed to `send`, one for each reply with model bytes. This is the length that was
  // due, even if a scripted reply then writes less.
  const sent: number[] = [];
  const server = await startModelCatalogue({
    accountOf: token =>
      token === "t" ? { user: "lan", fullName: "", email: "", school: null } : undefined,
    models: [{ slug: "a", title: "A", domain: "math", format: "stl", bytes: model }],
    send(response, bytes) {
      sent.push(bytes.length);
      // Scripted replies are used up in order. After the last one the server answers properly, so
      // one script is enough for a failure followed by a success.
      (replies.shift() ?? (() => response.end(bytes)))(response, bytes);
    },
  });
  onTestFinished(server.close);
  const clientOf = (packaged: boolean) =>
    new CatalogClient(
      createModel3dTransport({
        packaged,
        env: { TAVRI_MODEL3D_URL: server.url },
        authorization: () => ({ Authorization: "Bearer t" }),
      }),
    );
  const downloader = new CatalogAssetDownloader(cache, clientOf(false));
  const page = new MemoryPage({});
  return {
    sent,
    clientOf,
    downloader,
    page,
    download: () => downloader.download(page, { requestId: "r", itemId: "1", assetId: "1" }),
  };
}

test("the catalogue is asked in the user's name, which never travels in the clear once installed", async () => {
  const { clientOf } = await catalogue();
  expect(await clientOf(false).list({ q: "a", domain: "math" })).toMatchObject({
    items: [{ title: "A" }],
    nextCursor: null,
  });
  // The catalogue holds a single model, item 1, so 2 is a valid id that leads nowhere.
  expect(await clientOf(false).item({ itemId: "2" })).toEqual({
    ok: false,
    error: "Catalog item is unavailable.",
    code: "CATALOG_ITEM_GONE",
  });
  // This is no decimal id, so it is refused before a request is made, and with another code than
  // an item that is gone.
  expect(await clientOf(false).item({ itemId: "../1" })).toEqual({
    ok: false,
    error: "Invalid catalog request.",
    code: "CATALOG_AWAY",
  });
  // The address and token are the same as before. Only `packaged` differs, and the answer is
  // signed out instead of a list.
  expect(await clientOf(true).list({})).toEqual({
    ok: false,
    error: "Catalog authentication is unavailable.",
    code: "CATALOG_SIGNED_OUT",
  });
});

test("a download goes on where a cut connection left it, and is not made twice", async () => {
  // Filled in by the reply below, as there is no response to destroy until the request has
  // arrived.
  let cut = () => {};
  const { sent, download } = await catalogue((response, bytes) => {
    response.write(bytes.subarray(0, 100_000));
    cut = () => response.destroy();
  });
  const first = download();
  // The path follows from the root and the hash alone, so this is the very file that the running
  // download writes to.
  const staged = await cache.stagingPathFor(sha256);
  // Cutting earlier could lose bytes still on their way, and the size of the second request would
  // then vary from run to run.
  await expect.poll(() => statSync(staged).size).toBe(100_000);
  cut();
  expect(await first).toEqual({
    ok: false,
    error: "Asset download was interrupted.",
    code: "DOWNLOAD_FAILED",
  });
  // The first round fetches the missing rest, and the second finds the entry in the cache.
  for (const _ of "12")
    expect(await download()).toEqual({ ok: true, sha256, verifiedAssetId: sha256 });
  // The first reply was due 300,000 bytes and got 100,000 out, which leaves 200,000 for the
  // second. A third number would mean that the cached model had been fetched again.
  expect(sent).toEqual([300_000, 200_000]);
});

test("a download with one wrong byte is tried once more, then refused", async () => {
  // Clears the byte at index 7 in a copy, so the shared `model` stays intact. The length is still
  // right, which leaves the hash as the only check that can notice.
  const spoil = (response: ServerResponse, bytes: Buffer) =>
    response.end(Buffer.from(bytes).fill(0, 7, 8));
  const { sent, download } = await catalogue(spoil, spoil);
  expect(await download()).toEqual({
    ok: false,
    error: "Asset integrity verification failed.",
    code: "DOWNLOAD_FAILED",
  });
  // A third request would have had a good reply, so the count shows that the downloader stopped
  // after two.
  expect(sent).toHaveLength(2);
  // No data, metadata or partial file of the hash may remain, or a later download would build on
  // the wrong bytes.
  expect(readdirSync(root, { recursive: true }).filter(name => name.includes(sha256))).toEqual([]);
});

test.each(["cancelled", "closed with its page"])(
  "a download that is %s ends at once",
  async how => {
    // Ten bytes are written and the response is never ended, so the download cannot finish by
    // itself.
    const { page, downloader, download } = await catalogue((response, bytes) =>
      response.write(bytes.subarray(0, 10)),
    );
    const running = download();
    // Waiting for the first progress message makes sure that the transfer is under way when it is
    // stopped.
    await expect
      .poll(() => page.sent.flatMap(({ values }) => values))
      .toContainEqual({ requestId: "r", loadedBytes: 10, totalBytes: 300_000 });
    if (how === "cancelled") downloader.cancel(page, "r");
    else page.close();
    expect(await running).toEqual({ ok: true, canceled: true });
    expect(cache.isPinned(sha256)).toBe(false);
  },
);

test("a download that is cancelled while it is verified answers so, and is kept", async () => {
  const { page, downloader, download } = await catalogue();
  // The original is bound before it is replaced. The wrapper then cancels at an exact moment: all
  // bytes have arrived, but none have been verified.
  const promote = cache.promotePartial.bind(cache);
  cache.promotePartial = (...staged) => {
    downloader.cancel(page, "r");
    return promote(...staged);
  };
  expect(await download()).toEqual({ ok: true, canceled: true });
  // Promotion does not look at the signal, so it completes, and the next download of this model
  // finds it in the cache.
  expect(await cache.get(sha256)).not.toBeNull();
});

test("an organ comes from beside the application, else once from a host that is trusted", async () => {
  const atlas = await startAtlas();
  onTestFinished(atlas.close);
  const shipped = join(root, "shipped");
  mkdirSync(shipped);
  writeFileSync(join(shipped, "liver-male.glb"), "glTF");
  const told: OrganProgress["state"][] = [];
  const organs = new ReferenceOrganStore(cache, shipped, ({ state }) => told.push(state));
  const heart = () => organs.ensure({ organId: "heart-male" });

  // Passes on the host alone, where the later call passes the whole `atlas`. The first attempt is
  // meant to fail.
  redirectFixedAddresses({ atlas: { host: atlas.host } });
  expect(await heart()).toEqual({ ok: false, error: "Download failed.", code: "DOWNLOAD_FAILED" });
  redirectFixedAddresses({ atlas });
  expect(await Promise.all([heart(), heart()])).toMatchObject([
    { cached: false },
    { cached: false },
  ]);
  expect(await heart()).toMatchObject({
    cached: true,
    url: expect.stringContaining("threed-asset://cache/"),
  });
  // The two calls made together share one `start`. The other `start` belongs to the attempt that
  // failed.
  expect(told).toEqual(["start", "error", "start", "done", "done"]);
  expect(await organs.ensure({ organId: "liver-male" })).toMatchObject({
    url: "threed-asset://hra/liver-male",
  });
  expect(await organs.ensure({ organId: "wing" })).toEqual({
    ok: false,
    error: "Unknown reference organ.",
  });

  await organs.prefetch({ organIds: ["lung-female", "skin-female"] });
  // The status counts shipped organs as well as downloaded ones, so `liver-male` is listed
  // although it never entered the cache.
  const held = async () => Object.keys((await organs.status()).cached).sort();
  // Prefetching answers with what it has queued, so the arrivals have to be awaited separately.
  await expect.poll(held).toEqual(["heart-male", "liver-male", "lung-female", "skin-female"]);

  for (const { id } of referenceOrgans.filter(
    ({ id }) => id !== "lung-female" && id !== "heart-male",
  )) {
    writeFileSync(join(shipped, `${id}.glb`), "glTF");
  }
  expect(await organs.prefetch({ sex: "male" })).toEqual({ ok: true, queued: [] });
  expect(await organs.prefetch({ sex: "female" })).toEqual({ ok: true, queued: ["lung-female"] });
});
