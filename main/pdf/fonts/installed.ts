/** The fonts of this computer with which edited text can be drawn. */
import { closeSync, openSync, readFileSync } from "node:fs";
import { attempt } from "../../common/attempt.ts";
import {
  type FontFaceEntry,
  foldFontName,
  fontStyleTokens,
  readSfntDirectory,
  readSfntTable,
  scoreFontStyle,
  systemFontIndex,
} from "../../common/fonts/index.ts";
import { cmapCovers, coversText } from "./coverage.ts";
import { faceOf } from "./sfnt.ts";

/**
 * Finds fonts on disk and returns their bytes, once they are known to draw a given text. A choice
 * by family goes through a short list of fixed paths; a choice by PostScript name, and the last
 * search through whatever is installed, go through the system font index. Both ways end in a
 * cache: `files` remembers the outcome for a fixed path, `faces` holds a few faces cut from
 * indexed files. The searches check the character map first, so a face that lacks a letter is
 * passed over for the next candidate.
 */
export type StyleKey = "regular" | "bold" | "italic" | "bolditalic";

/** What each family's files are called on macOS, on Windows and on Linux. */
const editFamilies = new Map([
  ["arial", { mac: "Arial", windows: "arial", linux: "LiberationSans" }],
  ["times", { mac: "Times New Roman", windows: "times", linux: "LiberationSerif" }],
  ["courier", { mac: "Courier New", windows: "cour", linux: "LiberationMono" }],
]);
/**
 * On macOS and Windows the ending is joined on directly, so the mac ones carry their own space:
 * "Times New Roman" gives "Times New Roman Bold.ttf" and "times" gives "timesbd.ttf". Linux names
 * get a hyphen in `editFontFile`.
 */
const styleEndings = {
  regular: { mac: "", windows: "", linux: "Regular" },
  bold: { mac: " Bold", windows: "bd", linux: "Bold" },
  italic: { mac: " Italic", windows: "i", linux: "Italic" },
  bolditalic: { mac: " Bold Italic", windows: "bi", linux: "BoldItalic" },
};
const fallbackFiles = [
  "/System/Library/Fonts/Supplemental/Arial Unicode.ttf",
  "C:\\Windows\\Fonts\\arialuni.ttf",
  "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf",
];
/**
 * PostScript name and family, in order of preference. The family matters where the index lacks the
 * name.
 */
const fallbackFaces = [
  ["ArialMT", "Arial"],
  ["SegoeUI", "Segoe UI"],
  ["Helvetica", "Helvetica"],
  ["MicrosoftYaHei", "Microsoft YaHei"],
  ["SimSun", "SimSun"],
  ["PingFangSC-Regular", "PingFang SC"],
  ["HiraginoSans-W3", "Hiragino Sans"],
  ["YuGothic-Regular", "Yu Gothic"],
  ["MSGothic", "MS Gothic"],
  ["MalgunGothic", "Malgun Gothic"],
  ["AppleSDGothicNeo-Regular", "Apple SD Gothic Neo"],
  ["NotoSansCJKsc-Regular", "Noto Sans CJK SC"],
  ["DejaVuSans", "DejaVu Sans"],
  ["LiberationSans-Regular", "Liberation Sans"],
] as const;
/**
 * A face with one of these tables is turned down, even if it has outlines too.
 */
const colourTables = ["sbix", "COLR", "CBDT", "CBLC"];
const longestCmap = 4194304;
/**
 * When one more comes, the whole cache is emptied rather than its oldest entry.
 */
const keptFaces = 4;

/**
 * A path that could not be read is kept as undefined, so it is not tried again while the process
 * runs.
 */
const files = new Map<string, Buffer | undefined>();
const faces = new Map<string, Buffer>();

export function styleKey(bold?: boolean, italic?: boolean): StyleKey {
  if (bold) return italic ? "bolditalic" : "bold";
  return italic ? "italic" : "regular";
}

/** The families that the user can choose on this computer. */
export function listEditFonts(): string[] {
  return [...editFamilies.keys()].filter(family => editFontFile(family));
}

function editFontFile(family: string, style: StyleKey = "regular"): Buffer | undefined {
  const names = editFamilies.get(family);
  if (!names) return undefined;
  const { mac, windows, linux } = styleEndings[style];
  return (
    fontFile(`/System/Library/Fonts/Supplemental/${names.mac}${mac}.ttf`) ??
    fontFile(`C:\\Windows\\Fonts\\${names.windows}${windows}.ttf`) ??
    // Where both editions are installed, only the second has Vietnamese.
    fontFile(`/usr/share/fonts/truetype/liberation2/${names.linux}-${linux}.ttf`) ??
    fontFile(`/usr/share/fonts/truetype/liberation/${names.linux}-${linux}.ttf`)
  );
}

/** The family's face of that style, else its regular one, when it can draw the text. */
export function editFontFor(text: string, family: string, style: StyleKey): Buffer | undefined {
  // The regular face is a second chance: text in a bold that lacks a letter is drawn in regular
  // rather than in another family.
  const candidates = [editFontFile(family, style), editFontFile(family)];
  return candidates.find(file => file && coversText(file, text));
}

export async function canDrawText(text: string, family?: string, bold?: boolean, italic?: boolean) {
  const chosen = editFontFor(text, family ?? "", styleKey(bold, italic));
  return (chosen ?? (await fallbackFontFor(text))) !== undefined;
}

/**
 * The installed face of that PostScript name, else the one of the family whose style is nearest to it. Of several
 * editions of it, one that can draw the text.
 */
export async function faceFromIndex(
  name: string,
  family: string,
  text: string,
): Promise<Buffer | undefined> {
  const { byPs, byFamily } = await systemFontIndex();
  const relatives = (family && byFamily.get(foldFontName(family))) || [];
  // An exact PostScript name wins. Otherwise the style words in the name rank the family's faces.
  const face = byPs.get(foldFontName(name)) ?? bestFirst(relatives, fontStyleTokens(name))[0];
  if (!face) return undefined;
  const editions = [
    face,
    ...[...byFamily.values()].flat().filter(({ style }) => style === face.style),
  ];
  // Without an edition that covers the text the face itself is returned, so a caller that needs
  // coverage must check again, as `fallbackFontFor` does.
  return readFace(editions.find(edition => attempt(() => hasOutlinesFor(edition, text))) ?? face);
}

/** The first face that can draw the text: one of the usual ones, else any. */
export async function fallbackFontFor(text: string): Promise<Buffer | undefined> {
  for (const path of fallbackFiles) {
    const file = fontFile(path);
    if (file && coversText(file, text)) return file;
  }
  for (const [name, family] of fallbackFaces) {
    const face = await faceFromIndex(name, family, text);
    if (face && coversText(face, text)) return face;
  }
  const { byPs, byFamily } = await systemFontIndex();
  const all = [...byPs.values(), ...[...byFamily.values()].flat()];
  // A face can stand in both indexes; keying by offset and path leaves it once.
  for (const entry of bestFirst([...new Map(all.map(face => [keyOf(face), face])).values()])) {
    // The directory and character map are looked at before a whole file is loaded, which matters
    // when going through all that is installed.
    const face = attempt(() => hasOutlinesFor(entry, text)) && readFace(entry);
    if (face) return face;
  }
  return undefined;
}

function bestFirst(list: readonly FontFaceEntry[], wanted = new Set<string>()): FontFaceEntry[] {
  return list.toSorted((a, b) => scoreFontStyle(b, wanted) - scoreFontStyle(a, wanted));
}

function hasOutlinesFor({ path, offset }: FontFaceEntry, text: string): boolean {
  const file = openSync(path, "r");
  try {
    const tables = readSfntDirectory(file, offset);
    if (!tables || colourTables.some(tag => tables.has(tag))) return false;
    if (!tables.has("glyf") && !tables.has("CFF ")) return false;
    const cmap = readSfntTable(file, tables, "cmap", longestCmap);
    return cmap !== null && cmapCovers(cmap, text);
  } finally {
    closeSync(file);
  }
}

function keyOf({ path, offset }: FontFaceEntry): string {
  // The path alone would mix up the faces of a collection, which share one file.
  return `${offset} ${path}`;
}

function readFace(entry: FontFaceEntry): Buffer | undefined {
  const key = keyOf(entry);
  if (faces.has(key)) return faces.get(key);
  const face = attempt(() => faceOf(readFileSync(entry.path), entry.offset));
  // Failures are not stored here, unlike in `files`.
  if (face && faces.size === keptFaces) faces.clear();
  if (face) faces.set(key, face);
  return face;
}

function fontFile(path: string): Buffer | undefined {
  // `has` rather than `get`, since undefined is a stored outcome too.
  if (!files.has(path))
    files.set(
      path,
      attempt(() => readFileSync(path)),
    );
  return files.get(path);
}
