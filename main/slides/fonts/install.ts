import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { familiesInFontFile } from "../../deck/fonts/index.ts";
import { userFontDir } from "./catalog.ts";

const FONT_FILE_MAGICS = ["00010000", "4f54544f", "74746366", "74727565"];

/** The first that a file's name matches gives the ending by which the copy is found. */
const styleSuffixes = [
  [/bold\s*italic/i, "-BoldItalic"],
  [/bold/i, "-Bold"],
  [/italic|oblique/i, "-Italic"],
] as const;

/** Copies font files into the user's folder, and gives their families. What is no font, or cannot be copied, is skipped. */
export async function installLocalFonts(paths: readonly string[]): Promise<string[]> {
  const families: string[] = [];
  for (const path of paths) families.push(...(await install(path).catch(() => [])));
  return [...new Set(families)];
}

async function install(path: string): Promise<string[]> {
  const bytes = await readFile(path);
  const isFont = FONT_FILE_MAGICS.includes(bytes.toString("hex", 0, 4));
  const families = isFont ? familiesInFontFile(path) : [];
  if (!families[0]) return [];
  const name = basename(path);
  const suffix = styleSuffixes.find(([style]) => style.test(name))?.[1] ?? "";
  const extension = /\.(ttc|otc|otf)$/i.exec(name)?.[1]?.toLowerCase() ?? "ttf";
  const copy = `${families[0].replace(/[\\/:]/g, "")}${suffix}.${extension}`;
  await writeFileAtomic(join(userFontDir(), copy), bytes, { whenRefused: "fail" });
  return families;
}
