/*
 * Checks the font index, the folding and scoring of names, and the metrics cache against small
 * font files built in memory by testing.ts. Tests of the index write into a fresh temporary folder
 * and hand it to buildFontIndex; the metrics test goes through systemFontIndex, which keeps its
 * first result for the whole run. That is why a font of its own is put into a temporary home
 * directory before any test starts.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { buildFontIndex, fontFolders } from "./build-index.ts";
import { fontVerticalMetrics, setFontMetricsCachePath, systemFontIndex } from "./index.ts";
import { foldFontName, fontStyleTokens, scoreFontStyle } from "./names.ts";
import { collectionHeader, fontFile, table } from "./testing.ts";

/** A font that the user has installed, before the index of this run is made. */
const home = mkdtempSync(join(tmpdir(), "tavri-home-"));
// This must come before fontFolders() is called, since the line below looks for a folder under the
// new home in its answer. If there is none, the font goes into the home itself.
process.env[process.platform === "win32" ? "USERPROFILE" : "HOME"] = home;
const ownFont = join(fontFolders().findLast(path => path.startsWith(home)) ?? home, "test.ttf");
mkdirSync(dirname(ownFont), { recursive: true });
writeFileSync(ownFont, fontFile({ names: { 1: "Tavri Test", 2: "Regular" } }));

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tavri-fonts-"));
});
/**
 * Writes a file below the folder of the current test, makes the folders between, and returns the
 * full path to compare with the entries of the index.
 */
function install(path: string, bytes: Uint8Array): string {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), bytes);
  return join(folder, path);
}
const named = (family: string, style = "Regular") => ({
  names: { 1: family, 2: style, 6: `${family}-${style}`.replaceAll(" ", "") },
});

// Windows lets only developers make links.
test.skipIf(process.platform === "win32")(
  "faces are found by family and PostScript name, whatever the spelling",
  () => {
    const single = install("a/b/one.TTF", fontFile(named("Noto Sans-CJK_SC")));
    const three = install(
      "three.ttc",
      fontFile(named("Trường", "Bold"), named("noto sanscjksc", "Light"), named("Trường")),
    );
    // This one lies a folder deeper than one.TTF and must not be found: "deep" is missing from the
    // expected families.
    install("a/b/c/too-deep.ttf", fontFile(named("Deep")));
    symlinkSync(single, join(folder, "link.otf"));
    symlinkSync("nowhere", join(folder, "broken.otf"));
    // A folder that does not exist must add nothing and must not throw, and neither must the
    // broken link.
    const { byPs, byFamily } = buildFontIndex([folder, join(folder, "missing")]);
    // The offset tells a face in a collection from a single font, which begins at 0. With three
    // faces the header takes 12 + 3 * 4 = 24 bytes, so even the first face has an offset above 0.
    const where = (family: string) =>
      byFamily.get(family)?.map(({ path, offset }) => [path, offset > 0]);
    expect([...byFamily.keys()].sort()).toEqual(["notosanscjksc", "trường"]);
    expect(where("trường")).toEqual([
      [three, true],
      [three, true],
    ]);
    // Three faces fold to this name: one.TTF, the link to it, and the Light face in the
    // collection.
    expect(where("notosanscjksc")).toHaveLength(3);
    expect(byPs.get("trườngbold")).toMatchObject({ path: three, style: "trườngbold" });
  },
);

// Each file fails at another step: 65 is one above the limits of 64 faces and 64 tables, 14 bytes
// end inside the list of face offsets, and the last 4 bytes belong to the name table, which then
// gives a short read.
test.each([
  ["an empty file", Buffer.alloc(0)],
  ["a text", Buffer.from("this is no font at all")],
  [
    "a collection that claims 65 faces",
    Buffer.concat([collectionHeader(65), fontFile(named("A"))]),
  ],
  ["a collection that is cut off", collectionHeader(3).subarray(0, 14)],
  ["a face with no tables", fontFile({ ...named("A"), tableCount: 0 })],
  ["a face that claims 65 tables", fontFile({ ...named("A"), tableCount: 65 })],
  ["a font that is cut off", fontFile(named("A")).subarray(0, -4)],
])("%s is passed over", (_, bytes) => {
  // The good font beside it shows that a damaged file does not end the search.
  install("damaged.ttf", bytes);
  install("good.ttf", fontFile(named("Good")));
  expect([...buildFontIndex([folder]).byFamily.keys()]).toEqual(["good"]);
});

test("with nothing wanted the plainest face wins, else the one that fits", () => {
  const score = (style: string, wanted = "") =>
    scoreFontStyle({ style: foldFontName(style) }, fontStyleTokens(wanted));
  expect([...fontStyleTokens("Semi-Bold Oblique W6")]).toEqual(["semibold", "italic", "w6"]);
  // With nothing wanted, Bold loses 1 as a word not asked for, Regular gains 1 as a plain one, and
  // an empty style stays at 0.
  expect([score("Bold"), score("Regular"), score("")]).toEqual([-1, 1, 0]);
  // Each wanted word that is found counts 4, so two give 8; wanting only bold gives 4 - 1 = 3, as
  // italic is too much.
  expect(score("Bold Italic", "bold italic")).toBe(8);
  expect(score("Bold Italic", "bold")).toBe(3);
});

// Skipped where fc-list cannot be started. The comparison goes one way only: the index may know
// more than the system's list, but not less.
test.skipIf(spawnSync("fc-list").error)("the index agrees with the system's own list", async () => {
  const { byFamily } = await systemFontIndex();
  const format = "%{file}\t%{family}\n";
  // A line holds one file and its family names, parted by commas. Other file types and folders
  // outside fontFolders() are left out, since the index is not asked to have them.
  const missing = execFileSync("fc-list", ["-f", format], { encoding: "utf8" })
    .split("\n")
    .map(line => line.split("\t") as [string, string])
    .filter(([file]) => /\.(ttf|otf|ttc|otc)$/i.test(file))
    .filter(([file]) => fontFolders().some(known => file.startsWith(known)))
    .flatMap(([file, families]) => families.split(",").map(family => [file, family] as const))
    .filter(([file, family]) => !byFamily.get(foldFontName(family))?.some(f => f.path === file));
  expect(missing).toEqual([]);
});

test("metrics are read anew when the font file has changed", async () => {
  const upright = (ascender: number) => ({
    head: table(54, { 18: 1000 }),
    hhea: table(36, { 4: ascender, 6: -200 }),
  });
  // 78 bytes is the least length at which the win values are read; 128 at place 62 is the bit for
  // useTypoMetrics.
  const os2 = table(78, { 62: 128, 68: 750, 70: -250, 72: 10, 74: 900, 76: 300 });
  const cache = join(folder, "font-vertical-metrics.json");
  setFontMetricsCachePath(folder);
  // The path and the offset 0 stay as the index knows them, so the new content is found even if
  // the index was made by an earlier test.
  writeFileSync(ownFont, fontFile({ ...named("Tavri Test"), tables: upright(800) }));
  const first = {
    unitsPerEm: 1000,
    hheaAscender: 800,
    hheaDescender: -200,
    hheaLineGap: 0,
    typoAscender: null,
    typoDescender: null,
    typoLineGap: null,
    winAscent: null,
    winDescent: null,
    useTypoMetrics: false,
  };
  expect(await fontVerticalMetrics("tavri-test")).toEqual(first);
  const stored = JSON.parse(readFileSync(cache, "utf8"));
  expect(stored).toMatchObject({ tavritest: { path: ownFont, offset: 0, m: first } });

  // A value that the font does not have proves that the next answer comes from the stored file.
  // Setting the path again drops the copy in memory, without which the change would go unseen.
  stored.tavritest.m.hheaAscender = 1;
  writeFileSync(cache, JSON.stringify(stored));
  setFontMetricsCachePath(folder);
  expect(await fontVerticalMetrics("Tavri Test")).toMatchObject({ hheaAscender: 1 });

  // The added table makes the file 16 + 78 = 94 bytes longer, so its size differs from the cached
  // one even if the time of change should be the same.
  const tables = { ...upright(700), "OS/2": os2 };
  writeFileSync(ownFont, fontFile({ ...named("Tavri Test"), tables }));
  expect(await fontVerticalMetrics("Tavri Test")).toMatchObject({
    hheaAscender: 700,
    typoDescender: -250,
    winAscent: 900,
    useTypoMetrics: true,
  });
  expect(await fontVerticalMetrics("Not installed")).toBeNull();
});
