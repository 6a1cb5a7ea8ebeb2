/** Unsaved work that no longer fits its document's file becomes a file of its own among the user's documents. */
import { readFile, stat } from "node:fs/promises";
import { basename, extname } from "node:path";
import { platform } from "../../../platform/current.ts";
import { writeUnique } from "../new-file.ts";
import { resolveDefaultSaveDir } from "../save-locations.ts";
import { shell } from "../shell/state.ts";
import { currentLanguage, makeTranslator } from "../translator.ts";
import { removeCopy } from "./copy-origins.ts";

const translate = makeTranslator({
  en: {
    keptTitle: "Your unsaved work was kept",
    keptBody:
      "“{name}” has been written or removed since Tavri last ended. What you had not saved by {time} is a file of its own now:\n{path}",
    understood: "Got it",
  },
  vi: {
    keptTitle: "Đã giữ phần bạn chưa lưu",
    keptBody:
      "“{name}” đã được ghi lại hoặc không còn ở chỗ cũ từ khi Tavri dừng lần trước. Phần bạn làm đến {time} mà chưa lưu nay là một tệp riêng:\n{path}",
    understood: "Đã hiểu",
  },
  zh: {},
});

const two = (value: number) => String(value).padStart(2, "0");

/** Moves a document's copy there, and tells its user where, without waiting for her. */
export async function keepAside(copy: string, document: string): Promise<void> {
  const { mtime } = await stat(copy);
  const day = [two(mtime.getDate()), two(mtime.getMonth() + 1), mtime.getFullYear()];
  const clock = [two(mtime.getHours()), two(mtime.getMinutes())];
  const name = basename(document);
  const extension = extname(name);
  const stem = name.slice(0, name.length - extension.length);
  // Two files called alike would be told apart by nobody.
  const ownName = `${stem} (${clock.join(".")} ${day.join("-")})${extension}`;
  const path = await writeUnique(await resolveDefaultSaveDir(), ownName, await readFile(copy));
  await removeCopy(copy);
  const say = (key: Parameters<typeof translate>[1], values?: Record<string, string>) =>
    translate(currentLanguage(), key, values);
  void platform.dialogs.message(shell.mainWindow, {
    kind: "info",
    title: say("keptTitle"),
    message: say("keptTitle"),
    detail: say("keptBody", { name, path, time: `${clock.join(":")} ${day.join("/")}` }),
    buttons: [say("understood")],
    unasked: true,
  });
}
