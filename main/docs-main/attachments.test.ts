/*
 * Drives the attachment channels as a page would, over an in-memory platform and real files in the
 * system's temporary folder. Every test starts from a new platform with the channels registered on
 * it and Vietnamese messages, on which the expected texts depend. Each question comes from a
 * window of its own, so no test leans on what an earlier page did.
 */
import { mkdtempSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { agentMembers } from "../../bridge/document-agent.ts";
import { mainBridge } from "../../bridge/main.ts";
import type { AttachmentPick } from "../../bridge/records/documents.ts";
import { usePlatform } from "../../platform/current.ts";
import { type MemoryPlatform, memoryPlatform } from "../../platform/memory/index.ts";
import { setLanguage } from "../common/translator.ts";
import { registerAttachmentChannels } from "./attachments.ts";

const bridge = { kind: "test", members: { ...mainBridge.members, ...agentMembers } };
let platform: MemoryPlatform;
const ask = <T>(channel: string, ...args: unknown[]) =>
  platform.channels.ask<T>(platform.windows.create({ title: "", bridge }).page, channel, ...args);

beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  setLanguage("vi");
  registerAttachmentChannels();
});

test("a pick tells which files were taken and why the others were not", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tavri-attach-"));
  // Truncating to a larger size lengthens the empty file, so one of 50 MB and a byte is made
  // without a buffer of that size.
  const file = (name: string, size = 3) => {
    writeFileSync(join(folder, name), "");
    truncateSync(join(folder, name), size);
    return join(folder, name);
  };
  // One file passes, with its extension in lower case. The others each fail a different check: the
  // extension, the general limit and the picture limit by one byte each, and a file that was never
  // created.
  platform.dialogs.choices.push([
    file("Kế hoạch.DOCX"),
    file("phim.mp4"),
    file("lớn.pdf", 50 * 1024 ** 2 + 1),
    file("ảnh.png", 5 * 1024 ** 2 + 1),
    join(folder, "mất.txt"),
  ]);
  const pick = await ask<AttachmentPick>("files:pick");
  expect(pick.accepted).toEqual([
    { path: join(folder, "Kế hoạch.DOCX"), name: "Kế hoạch.DOCX", ext: "docx", sizeBytes: 3 },
  ]);
  expect(pick.rejected).toEqual([
    "phim.mp4: không hỗ trợ tệp .mp4",
    "lớn.pdf: vượt quá giới hạn 50MB",
    "ảnh.png: ảnh vượt quá giới hạn 5MB",
    "mất.txt: không đọc được",
  ]);
});

test("a pasted picture becomes a file that can be read back", async () => {
  const { accepted } = await ask<AttachmentPick>(
    "files:add-pasted-image",
    new Uint8Array([1, 2]),
    "PNG",
  );
  expect(await ask("files:read-image", accepted[0]?.path)).toEqual({
    ok: true,
    base64: "AQI=",
    mime: "image/png",
  });
  expect(await ask("files:add-pasted-image", new Uint8Array([1]), "../x")).toMatchObject({
    accepted: [],
  });
});

test("a text is read in slices however long it is, and anew when its file has changed", async () => {
  const path = join(mkdtempSync(join(tmpdir(), "tavri-attach-")), "a.txt");
  writeFileSync(path, "a".repeat(50_000));
  const read = (offset: number, length: number) => ask("files:read", path, offset, length);
  const long = { ok: true, name: "a.txt", totalChars: 50_000, offset: 0, text: "a".repeat(48_000) };
  // The offset -5 is raised to 0 and the length 100,000 is cut to 48,000.
  expect(await read(-5, 100_000)).toEqual(long);
  const many = Array.from({ length: 400_000 }, (_, i) => `${i} `).join("");
  writeFileSync(path, many);
  // The text has 2,688,890 characters. The last two offsets give the final 3 characters and an
  // empty text.
  for (const offset of [0, 2 ** 20 - 5, 2 ** 20, 2 ** 21 + 7, many.length - 3, many.length]) {
    const text = many.slice(offset, offset + 48_000);
    expect(await read(offset, 48_000)).toMatchObject({ totalChars: many.length, text });
  }
  writeFileSync(path, "bcd");
  expect(await read(1.5, 0)).toMatchObject({ offset: 1, text: "c" });
  // The new size changes the stamp, so the cached "bcd" is passed over and the limit applies.
  truncateSync(path, 50 * 1024 ** 2 + 1);
  expect(await read(0, 1)).toEqual({ ok: false, error: "Tệp vượt quá giới hạn dung lượng" });
});
