/*
 * Checks what makeFolder answers for a name already taken: a folder is accepted as if new, while a
 * file leads to an error in the user's language.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { fileQuestions } from "./file-questions.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-questions-"));
mkdirSync(join(folder, "Lớp 5A"));
writeFileSync(join(folder, "ghi chú"), "");

test.each([
  ["that is there is entered", "Lớp 5A", join(folder, "Lớp 5A")],
  ["cannot take a file's place", "ghi chú", "Không tạo được thư mục “ghi chú” ở đây."],
])("a new folder %s", async (_, name, answer) => {
  const made = fileQuestions(() => "vi").makeFolder(folder, name);
  // A rejection becomes its message, so both rows compare as plain strings.
  expect(await Promise.resolve(made).catch(error => error.message)).toBe(answer);
});
