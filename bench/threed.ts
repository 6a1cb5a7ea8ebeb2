import { execFile } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { mkdtemp, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { VerifiedAssetCache } from "../main/threed/cache/index.ts";
import { CatalogClient } from "../main/threed/catalog/client.ts";
import { CatalogAssetDownloader } from "../main/threed/catalog/downloader.ts";
import { createModel3dTransport } from "../main/threed/catalog/transport.ts";
import { readModel } from "../main/threed/import/index.ts";
import { threedModule } from "../main/threed/index.ts";
import { saveProject } from "../main/threed/project/store.ts";
import { usePlatform } from "../platform/current.ts";
import { MemoryPage, type MemoryView, memoryPlatform } from "../platform/memory/index.ts";
import { startModelCatalogue } from "../services/models/catalogue.ts";
import { report, shortest } from "./common/measure.ts";

/** The heaviest model that may be imported, downloaded and saved, beside the system's own tools. */

const MiB = 2 ** 20;
const folder = await realpath(await mkdtemp(join(tmpdir(), "threed-bench-")));
const shell = (line: string) => promisify(execFile)("sh", ["-c", line], { cwd: folder });

async function compare(what: string, ours: () => Promise<unknown>, line: string, limit: number) {
  const succeeding = async () => {
    const outcome = await ours();
    if (!(outcome as { ok: boolean }).ok) throw new Error(JSON.stringify(outcome));
  };
  const best = await shortest(succeeding, () => shell(line), 3);
  report(`${what} (${best.ours.toFixed(0)} ms)`, best.ours / best.plain, limit, "×");
}

async function importing(): Promise<void> {
  const lines = "v 0.123456 1.234567 2.345678\nvn 0.123456 0.234567 0.345678\nf 1//1 2//2 3//3\n";
  const path = join(folder, "a.obj");
  await writeFile(path, Buffer.alloc(255 * MiB, lines));
  await compare(
    "importing 255 MiB, beside sha256sum and grep",
    () => readModel(path, "obj"),
    "sha256sum a.obj && grep -c '^v ' a.obj",
    2,
  );
}

async function downloading(bytes: Buffer): Promise<void> {
  const server = await startModelCatalogue({
    accountOf: () => ({ user: "lan", fullName: "", email: "", school: null }),
    models: [{ slug: "a", title: "A", domain: "math", format: "stl", bytes }],
  });
  const client = new CatalogClient(
    createModel3dTransport({
      packaged: false,
      env: { TAVRI_MODEL3D_URL: server.url },
      authorization: () => ({ Authorization: "Bearer t" }),
    }),
  );
  await compare(
    "downloading 512 MiB, beside curl and sha256sum",
    async () => {
      const cache = new VerifiedAssetCache({ root: await mkdtemp(join(folder, "cache-")) });
      const request = { requestId: "r", itemId: "1", assetId: "1" };
      return new CatalogAssetDownloader(cache, client).download(new MemoryPage({}), request);
    },
    `curl -sf -o b ${server.url}/v1/model3d/items/1/assets/1 && sha256sum b`,
    1.3,
  );
  await server.close();
}

async function saving(bytes: Buffer): Promise<void> {
  usePlatform(memoryPlatform());
  const nothing = () => {};
  threedModule.configure(
    { file: "/3d/index.html" },
    { saved: nothing, fileChanged: nothing, presenting: nothing, openFile: async () => true },
  );
  const path = join(folder, "a.tv3d");
  bytes.write("PK\x03\x04");
  await writeFile(path, bytes);
  const { page } = threedModule.createView(path) as MemoryView;
  await compare(
    "saving 512 MB, beside cp and sync",
    () => saveProject(page, { mode: "save", bytes }),
    "cp a.tv3d c && sync c",
    1.5,
  );
}

try {
  await importing();
  const bytes = randomFillSync(Buffer.allocUnsafe(512 * MiB));
  await downloading(bytes);
  await saving(bytes.subarray(0, 512e6));
} finally {
  await rm(folder, { recursive: true });
}
process.exit();
