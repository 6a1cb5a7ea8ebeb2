/*
 * Runs the server on a temporary folder and calls it over HTTP through the app's own client, to
 * check refusals, what outlives a restart and the times shown for the trash. The tests share one
 * server and one store, so bytes uploaded by one count against the quota of the next. With 10
 * bytes for each store, the uploads of lan add up to 4, then 5, then 6.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bytesSource } from "../../main/common/byte-source.ts";
import { createDriveClient, type DriveClient } from "../../main/work/drive/client/index.ts";
import { type RunningDrive, startDriveServer } from "./index.ts";

/**
 * Replaced on a restart. A client keeps the address and session it was made with, so a new one is
 * needed after that.
 */
let site: RunningDrive;
const folder = mkdtempSync(join(tmpdir(), "tavri-site-"));
const start = async () => {
  site = await startDriveServer({
    folder,
    quota: 10,
    // The ticket itself serves as the user's id, and an empty one has no account.
    accountOf: user => (user ? { user, fullName: user, email: user, school: null } : undefined),
  });
};
beforeAll(start);
afterAll(() => site.close());

/**
 * Enters as the user and adds the session's cookie and token to each request. Passing csrf
 * replaces the right token with a wrong one. For an empty user no cookie is set, so the calls that
 * follow have no session.
 */
async function clientOf(user: string, csrf?: string, chunkSize?: number): Promise<DriveClient> {
  const entry = await fetch(`${site.url}/api/method/korvo_drive.api.ve_drive.vao?ve=${user}`);
  const { message } = (await entry.json()) as { message: { csrf_token: string } };
  const headers = {
    Cookie: entry.headers.getSetCookie().join(),
    "X-Frappe-CSRF-Token": csrf ?? message.csrf_token,
  };
  return createDriveClient({
    site: site.url,
    ...(chunkSize ? { chunkSize } : {}),
    // The session headers are spread last, so they win over headers of the same name from the
    // client.
    fetch: (address, init) => fetch(address, { ...init, headers: { ...init.headers, ...headers } }),
  });
}

async function upload(client: DriveClient, size: number): Promise<string> {
  // Uploads go to the first team that home lists, as a file of the given number of zero bytes.
  const [team] = (await client.home()).teams;
  const file = bytesSource(new Uint8Array(size));
  const uuid = crypto.randomUUID();
  const made = await client.uploadNew({ team: team?.name ?? "", file, fileName: "a", uuid });
  return (made as { name: string }).name;
}

test("the site refuses what it has to", async () => {
  const [lan, minh] = [await clientOf("lan"), await clientOf("minh")];
  const file = await upload(lan, 4);
  // The calls are wrapped in functions, so none starts before the loop below. A chunk of 2 ** 25
  // bytes is 32 MiB, twice what a body may have, and 4 + 7 = 11 bytes exceed the quota of 10.
  const refusals = {
    "without a session": [401, async () => (await clientOf("")).home()],
    "from another page": [403, async () => (await clientOf("lan", "x")).home()],
    "of somebody else's file": [403, () => minh.openEntity(file, "b")],
    "of a file that is gone": [404, () => lan.openEntity("none", "b")],
    "with too large a chunk": [
      413,
      async () => upload(await clientOf("lan", undefined, 2 ** 25), 2 ** 25),
    ],
    "beyond the quota": [507, () => upload(lan, 7)],
  } as const;
  // The calls run side by side. One that succeeds against expectation gives undefined as its
  // status, so the comparison names the case that went wrong.
  const statuses = Object.entries(refusals).map(async ([what, [, call]]) => {
    const error = await call().then(
      () => undefined,
      reason => reason as { status: number },
    );
    return [what, error?.status];
  });
  expect(await Promise.all(statuses)).toEqual(
    Object.entries(refusals).map(([what, [status]]) => [what, status]),
  );
});

test("files, versions and stars are there after a restart", async () => {
  const before = await clientOf("lan");
  const file = await upload(before, 1);
  await before.drive.setFavourite([{ name: file, is_favourite: true }]);
  // Closed before the new start, as both servers use the same folder. The star and the version can
  // then come from nowhere but that folder.
  await site.close();
  await start();
  const after = await clientOf("lan");
  expect(await after.request("korvo_drive.api.browse.favourites")).toMatchObject({
    rows: [{ name: file, korvo_version_count: 1 }],
  });
});

test("the trash tells since when a file lies there, not when it was changed", async () => {
  const lan = await clientOf("lan");
  const file = await upload(lan, 1);
  const rowIn = async (list: string) => {
    const { rows } = (await lan.request(`korvo_drive.api.browse.${list}`)) as {
      rows: { name: string; modified: string }[];
    };
    return rows.find(({ name }) => name === file)?.modified ?? "";
  };
  const changed = await rowIn("recents");
  await lan.drive.trash([file]);
  // The times are compared as strings. The row in the trash shows when the file was put there,
  // which has to be later than its upload.
  expect((await rowIn("trash")) > changed).toBe(true);
  // The same call again takes the file out of the trash, which recents needs in order to list it.
  // Its time must be the old one, so neither step may touch the time of change.
  await lan.drive.trash([file]);
  expect(await rowIn("recents")).toBe(changed);
});
