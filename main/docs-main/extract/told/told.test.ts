/** Pirro is told what a page shows: kinds of file down, sorts of content across. */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { setLanguage } from "../../../common/translator.ts";
import { extractFileText } from "../index.ts";
import { doc } from "./doc.ts";
import { docx } from "./docx.ts";
import { pdf } from "./pdf.ts";
import { plain } from "./plain.ts";
import { ppt } from "./ppt.ts";
import { pptx } from "./pptx.ts";
import { sorts, type ToldFiles } from "./sorts.ts";
import { xls, xlsx } from "./xlsx.ts";

/**
 * The key becomes the file's extension, and so the kind that is tested; csv and txt share the same
 * bytes.
 */
const kinds: Readonly<Record<string, ToldFiles>> = {
  doc,
  docx,
  ppt,
  pptx,
  xlsx,
  xls,
  pdf,
  csv: plain,
  txt: plain,
};

const folder = mkdtempSync(join(tmpdir(), "tavri-told-"));
afterAll(() => rmSync(folder, { recursive: true }));
// Set before the cases run, as the expected "87,5%" has the decimal comma of Vietnamese.
setLanguage("vi");

/**
 * A kind is tested for the sorts it has a file for, so a sort left out there gives no case.
 */
const cases = Object.entries(kinds).flatMap(([kind, files]) =>
  Object.entries(files).map(([sort, make]) => [kind, sort as keyof typeof sorts, make] as const),
);

test.each(cases)("%s: %s", async (kind, sort, make) => {
  const path = join(folder, `${sort}.${kind}`);
  writeFileSync(path, await make());
  const told = await extractFileText(path);
  expect(told).toMatchObject({ ok: true, kind: "text" });
  // The words need only occur somewhere in the text. A result without pieces gives false here,
  // which fails as well.
  expect("pieces" in told && told.pieces.join("")).toContain(sorts[sort]);
});
