/*
 * Pins down how browse.ts reads the site's times and rows, and which one request a tab leads to.
 * The first tests call the two parsing functions directly with plain values. The last one runs
 * browseDrive against a fake client that writes down each listing, search or method call as text,
 * so no network is needed.
 */
import { expect, test } from "vitest";
import { browseDrive, parseServerTime, toDriveItem } from "./browse.ts";
import type { DriveClient } from "./client/index.ts";

test.each([
  ["2026-05-01 08:30:00", "2026-05-01T08:30:00Z"],
  ["2026-05-01T08:30:00+07:00", "2026-05-01T01:30:00Z"],
])("the site's time %s", (time, utc) => {
  expect(parseServerTime(time)).toBe(Date.parse(utc));
});

// A time that Date.parse turns into NaN ends as 0 through the fallback in parseServerTime.
test("times that cannot be read are 0", () => {
  expect([null, "", "hôm qua"].map(parseServerTime)).toEqual([0, 0, 0]);
});

// Only the fields named here are compared. In the first row the blank title still wins over
// file_name, and trimming it to nothing leads back to the id.
test.each([
  [
    { name: "e1", title: "  ", file_name: "a.md" },
    { ten: "e1", loai: "tep", soBan: 1, kichThuoc: 0 },
  ],
  [
    { name: "e1", file_name: " a.md ", korvo_index_status: "indexed" },
    { ten: "a.md", tongHop: "done" },
  ],
  [
    { name: "e1", is_folder: 1, file_size: 5 },
    { loai: "thu-muc", kichThuoc: null, soBan: null },
  ],
  [{ name: "e1", owner: "lan" }, { quyen: "toan-quyen" }],
  [{ name: "e1", owner: "minh" }, { quyen: null }],
  [{ name: "e1", trashed: 1, modified: "1970-01-01 00:00:01" }, { vaoThungLuc: 1000 }],
])("the row %j", (row, item) => {
  expect(toDriveItem(row, "lan")).toMatchObject(item);
});

const own = { name: "own", personal: 1 };
const school = { name: "school", personal: 0 };

test.each([
  ["kho", null, "", [own, school], 'list {"team":"own"}'],
  ["kho", "f1", "  ", [own], 'list {"team":"own","parent":"f1"}'],
  ["nhom", "f1", " báo cáo ", [own, school], 'search báo cáo {"team":"school"}'],
  ["nhom", null, "", [own], undefined],
  ["gan-day", null, "x", [own, school], 'korvo_drive.api.browse.recents {"team":"school"}'],
  ["thung-rac", null, "", [own], 'korvo_drive.api.browse.trash {"team":"own"}'],
  ["quan-tri", null, "", [own], undefined],
])("tab %s in folder %s searching %j", async (tab, thuMucId, tim, teams, asked) => {
  const calls: string[] = [];
  const note = (name: string) => async (body: object) => {
    calls.push(`${name} ${JSON.stringify(body)}`);
    return [{ name: "e" }];
  };
  const client = {
    home: async () => ({ teams }),
    listFolder: note("list"),
    search: (query: string, extra: object) => note(`search ${query}`)(extra),
    request: (method: string, body: object) => note(method)(body),
  } as unknown as DriveClient;
  const listing = await browseDrive(client, { tab, thuMucId, tim });
  expect(calls).toEqual(asked ? [asked] : []);
  expect(listing.tong).toBe(asked ? 1 : 0);
  if (asked) expect(listing.duong).toEqual(thuMucId ? [{ id: thuMucId, ten: "…" }] : []);
});
