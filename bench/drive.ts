/*
 * Runs as two processes from one script: started plainly it is the side that measures, and it
 * forks itself with a folder as argument to become the site. The site sends back its address, and
 * `compare` then moves the same content up and down, by the Drive client and by curl, with the
 * same session. Uploads must come before downloads, because `upload` sets the `entity` that both
 * downloads ask for.
 */
import { execFile, fork } from "node:child_process";
import { randomBytes, randomUUID } from "node:crypto";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { writeFileAtomic } from "../main/common/atomic-write.ts";
import { withFileSource } from "../main/common/byte-source.ts";
import { createDriveClient } from "../main/work/drive/client/index.ts";
import { startDriveServer } from "../services/drive/index.ts";
import { report, shortest } from "./common/measure.ts";

/** Half a gigabyte to Drive and back, beside curl doing the same with the same site. */

const chunkSize = 5 * 1024 ** 2;
const chunkCount = 100;
/**
 * 100 pieces of 5 MiB are 524,288,000 bytes.
 */
const size = chunkSize * chunkCount;
const [, script = "", siteFolder] = process.argv;

if (siteFolder) {
  // The site has a process of its own, as it has for curl.
  const account = { user: "lan", fullName: "Lan", email: "lan@truong.example", school: null };
  const site = await startDriveServer({ folder: siteFolder, accountOf: () => account });
  // The channel closes when the parent ends, so the site does not outlive it.
  process.on("disconnect", () => process.exit());
  process.send?.(site.url);
} else {
  const folder = mkdtempSync(join(tmpdir(), "tavri-bench-drive-"));
  const site = fork(script, [join(folder, "site")]);
  const url = await new Promise<string>(resolve => site.once("message", resolve as () => void));
  try {
    await compare(url, folder);
  } finally {
    site.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function compare(url: string, folder: string): Promise<void> {
  const entry = await fetch(`${url}/api/method/korvo_drive.api.ve_drive.vao?ve=-`);
  // Keeps the name and value and cuts off the attributes: `sid=abc; Path=/` becomes `sid=abc`.
  const cookie = entry.headers.getSetCookie()[0]?.split(";")[0] ?? "";
  const { message } = (await entry.json()) as { message: { csrf_token: string } };
  const headers = { Cookie: cookie, "X-Frappe-CSRF-Token": message.csrf_token };
  const client = createDriveClient({
    site: url,
    // The session's headers are spread last, so they win over any of the same name that the client
    // sets.
    fetch: (address, init) => fetch(address, { ...init, headers: { ...init.headers, ...headers } }),
  });
  const team = (await client.home()).teams[0]?.name ?? "";

  const file = join(folder, "video.mp4");
  const parts = Array.from({ length: chunkCount }, (_, i) => join(folder, `part-${i}`));
  // Drawing on `pieces` fills the video and the parts together, so both sides send the same bytes.
  await writeFileAtomic(file, pieces(parts));
  const curl = (args: readonly string[]) => promisify(execFile)("curl", args);
  const silent = [
    "-s",
    "-H",
    `Cookie: ${cookie}`,
    "-H",
    `X-Frappe-CSRF-Token: ${message.csrf_token}`,
  ];

  let entity = "";
  const upload = async () => {
    const reply = await withFileSource(file, source =>
      client.uploadNew({ team, file: source, fileName: "video.mp4", uuid: randomUUID() }),
    );
    entity = (reply as { name: string }).name;
  };
  const uploadByCurl = () => {
    const uuid = randomUUID();
    // One curl process sends the 100 requests; `--next` resets the options, so each part repeats
    // its headers. The empty `Expect:` keeps curl from waiting for a go-ahead before it sends the
    // body. Part 3 starts at byte 15,728,640.
    const chunks = parts.flatMap((part, index) => [
      ...(index ? ["--next"] : []),
      ...silent,
      ...["-H", "Expect:", "-F", `file=@${part};filename=video.mp4`, "-F", `team=${team}`],
      ...["-F", `total_file_size=${size}`, "-F", `uuid=${uuid}`, "-F", `chunk_index=${index}`],
      ...["-F", `total_chunk_count=${chunkCount}`, "-F", `chunk_byte_offset=${index * chunkSize}`],
      `${url}/api/method/drive.api.files.upload_file`,
    ]);
    return curl(chunks);
  };
  const copy = join(folder, "copy");
  const download = async () =>
    writeFileAtomic(copy, await client.download(entity), { flush: false, ownsPieces: true });
  const downloadByCurl = () => {
    const query = new URLSearchParams({ entity_name: entity, token: entity });
    const address = `${url}/api/method/drive.api.files.get_file_content?${query}`;
    return curl([...silent, "-o", copy, address]);
  };
  // Over an earlier copy curl would write in place, into memory that the system has at hand.
  const asNew = (fetch: () => Promise<unknown>) => async () => {
    // Removed before the clock starts; the function returns its own time, so that the removal does
    // not count.
    rmSync(copy, { force: true });
    const start = performance.now();
    await fetch();
    return performance.now() - start;
  };

  const sent = await shortest(upload, uploadByCurl, 5);
  report("uploading 500 MB, against curl", sent.ours / sent.plain, 1.3, "×");
  // `fetch` leaves the memory of all it receives to the garbage collector: it takes 1.1 to 1.3 times as long.
  const fetched = await shortest(asNew(download), asNew(downloadByCurl));
  report("downloading 500 MB, against curl", fetched.ours / fetched.plain, 1.4, "×");
}

/** Random content, each piece also in a file of its own, as curl needs it. */
async function* pieces(parts: readonly string[]): AsyncGenerator<Uint8Array> {
  for (const part of parts) {
    // The part is written before its piece is yielded, so once the video is complete, curl has its
    // files too.
    const piece = randomBytes(chunkSize);
    writeFileSync(part, piece);
    yield piece;
  }
}
