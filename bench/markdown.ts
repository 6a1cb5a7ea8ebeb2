/*
 * Fills a folder with many notes and pictures and measures saving one long note in it through the
 * module's channels, as its page would. The platform is the one in memory, but the files are real
 * ones in a temporary folder. The first save is not timed, so the figure is for saving the same
 * text again.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { lstat, readdir, rename, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { markdownModule } from "../main/markdown/index.ts";
import { usePlatform } from "../platform/current.ts";
import { type MemoryView, memoryPlatform } from "../platform/memory/index.ts";
import { report, shortest } from "./common/measure.ts";

/**
 * Saving a long document among many others, beside the least that a save must do: write the text and look whether
 * the pictures and the neighbours are still what they were.
 */

const pictureCount = 500;
const neighbourCount = 2000;

const folder = mkdtempSync(join(tmpdir(), "tavri-bench-markdown-"));
const platform = memoryPlatform({ folder });
usePlatform(platform);
markdownModule.configure(
  { file: "" },
  { fileChanged() {}, saved() {}, openFile: async () => false, presenting() {} },
);
markdownModule.register();

const documents = join(folder, "notes");
mkdirSync(documents);
for (let i = 0; i < neighbourCount; i++) {
  writeFileSync(join(documents, `note-${i}.md`), `# ${i}\n\n![](assets/image.png)\n`.repeat(20));
}
const path = join(documents, "long.md");
writeFileSync(path, "");
const { page } = markdownModule.createView(path) as MemoryView;
/**
 * Asks in the name of the long note's page, so a save needs to send just the text and no path.
 */
const ask = <T>(channel: string, value: unknown) => platform.channels.ask<T>(page, channel, value);

const pictures: string[] = [];
for (let i = 0; i < pictureCount; i++) {
  // The fill is taken modulo 256, so the pictures are not all different: number 300 has the bytes
  // of number 44.
  const base64 = Buffer.alloc(20_000, i).toString("base64");
  pictures.push(await ask<string>("markdown:save-image", { ext: "png", base64 }));
}
const words = "Một câu về kế hoạch năm học của tổ toán. ".repeat(100);
// The first picture is only the neighbours'.
const text = pictures.slice(1).map(picture => `${words}\n\n![](${picture})\n\n`);

const save = () => ask("markdown:save", { text: text.join("") });
/**
 * Writes under a temporary name and renames, so that a half-written file does not stand under the
 * final one, then asks for the status of each entry in both folders.
 */
const leastSave = async () => {
  await writeFile(join(documents, "plain.tmp"), text.join(""), { flush: true });
  await rename(join(documents, "plain.tmp"), join(documents, "plain"));
  for (const place of [documents, join(documents, "assets")]) {
    const names = await readdir(place);
    await Promise.all(names.map(name => lstat(join(place, name))));
  }
};

await save();
const again = await shortest(save, leastSave);
report(
  "saving a long document again, against a write and status calls",
  again.ours / again.plain,
  2,
  "×",
);
rmSync(folder, { recursive: true, force: true });
