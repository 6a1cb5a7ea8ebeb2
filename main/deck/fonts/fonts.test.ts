/*
 * Runs the font code from finding a file to measuring text and handing faces to a page, mostly on
 * real font files copied into temporary folders. Each make-believe computer has its own resolver,
 * list of private faces and metrics, joined as the program joins them, so that what one measures
 * shows up in its own list only. Collections and damaged files are written by a helper, and two
 * tests use plain objects as fonts to get widths that can be worked out by hand.
 */
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { afterAll, describe, expect, test } from "vitest";
import { buildFontIndex } from "../../common/fonts/build-index.ts";
import { BUNDLED_FONTS } from "../../common/fonts/bundled.ts";
import { fontFile, table } from "../../common/fonts/testing.ts";
import { FallbackMetrics, type FontStyle } from "../render/index.ts";
import { FontFileMetrics } from "../render/metrics.ts";
import { ComplexScripts } from "./complex-scripts.ts";
import { extractFontFace, familiesInFontFile, listFontFaces, rankFaces } from "./faces.ts";
import { metricsFace, type ParsedFont } from "./parsed-font.ts";
import { PrivateFaces } from "./private-faces.ts";
import { createFontMetrics } from "./provider.ts";
import { FontResolver } from "./resolver.ts";
import { loadShaper } from "./shaper.ts";

const root = mkdtempSync(join(tmpdir(), "deck-fonts-"));
afterAll(() => rmSync(root, { recursive: true }));

const carlito = (face = "Regular") => join(BUNDLED_FONTS, `Carlito-${face}.ttf`);
const style = (fontFamily: string, more: Partial<FontStyle> = {}) => ({
  fontFamily,
  fontSizePx: 100,
  bold: false,
  italic: false,
  ...more,
});

/** A computer with one real font under these paths; those that end in "bd" hold its bold face. */
function computer(paths: readonly string[], { byName = false } = {}) {
  // Lies under the common root, so the one removal at the end takes it along.
  const home = mkdtempSync(join(root, "home-"));
  for (const path of paths) {
    mkdirSync(dirname(join(home, path)), { recursive: true });
    // Whatever the copy is called, the names inside it remain Carlito's. Results can therefore
    // tell whether a font was found by its file or by its contents.
    copyFileSync(carlito(path.includes("bd.") ? "Bold" : "Regular"), join(home, path));
  }
  const folders = ["system", "user"].map(name => ({
    path: join(home, name),
    isPrivate: name === "user",
    depth: 1,
  }));
  // The index is built after the copies are made, since it can list only what is there by then.
  const resolver = new FontResolver(
    { system: "win32", folders, cloudRoots: [join(home, "cloud")] },
    byName ? buildFontIndex([home]) : undefined,
  );
  const privateFaces = new PrivateFaces();
  return {
    home,
    resolver,
    privateFaces,
    metrics: createFontMetrics(resolver, new ComplexScripts([]), privateFaces),
  };
}

describe("finding a font", () => {
  const files = [
    "arial.ttf",
    "arialbd.ttf",
    "sub/Roboto[wdth,wght].ttf",
    "YuMin.ttf",
    "Courier New.ttf",
    "LiberationSerif-Regular.ttf",
  ];
  const { home, resolver } = computer([
    ...files.map(name => `system/${name}`),
    "user/Arial.ttf",
    "cloud/Segoe UI/1.ttf",
  ]);

  test.each([
    [style("Arial"), "system/arial.ttf", undefined],
    [style("Helvetica", { bold: true }), "system/arialbd.ttf", undefined],
    [style("Roboto", { italic: true }), "system/sub/Roboto[wdth,wght].ttf", undefined],
    [style("segoe-ui"), "cloud/Segoe UI/1.ttf", undefined],
    [style("Times New Roman"), "system/LiberationSerif-Regular.ttf", undefined],
    [style("Courier Prime"), "system/Courier New.ttf", true],
    [style("Some Unicode"), "system/arial.ttf", true],
    [style("Some Sans Serif"), "system/arial.ttf", true],
    [style("Some Mincho"), "system/YuMin.ttf", true],
    [style("Some", { substScript: "ko" }), undefined, undefined],
  ])("%j", (request, path, substituted) => {
    const found = resolver.resolve(request);
    expect([found && relative(home, found.path).replaceAll("\\", "/"), found?.substituted]).toEqual(
      [path, substituted],
    );
  });

  test("by the names inside a file that is called otherwise, once they are known", () => {
    const found = (byName: boolean) =>
      computer(["system/x.ttf", "system/xbd.ttf"], { byName }).resolver.resolve(
        style("Carlito", { bold: true }),
      );
    expect([found(false), found(true)?.path.endsWith("xbd.ttf")]).toEqual([undefined, true]);
  });

  test("a damaged file is passed over", () => {
    const { home, resolver } = computer(["system/Calibri.ttf", "system/Carlito.ttf"]);
    // The name is still right, but the file no longer holds the copied font; Carlito from the same
    // folder has to serve instead.
    writeFileSync(join(home, "system/Calibri.ttf"), fontFile({ names: { 1: "Calibri" } }));
    expect(resolver.resolve(style("Calibri"))?.family).toBe("Carlito");
  });
});

describe("a collection", () => {
  const path = join(root, "many.ttc");
  const tables = { abcd: table(6, { 0: 7 }), GPOS: table(4) };
  writeFileSync(
    path,
    fontFile(
      ...[".Meiryo UI", "Meiryo", "Meiryo UI"].map(name => ({ names: { 1: name }, tables })),
    ),
  );

  test("gives the face with the name that was asked for", () => {
    // Before style counts, "Meiryo UI" scores 4 for the requested key and 2 for the candidate's
    // prefix, "Meiryo" only the 2. The leading dot costs the third face 4, which puts it last
    // although it is first in the file.
    expect(
      rankFaces(listFontFaces(path), "meiryo", style(""), "meiryoui").map(({ display }) => display),
    ).toEqual(["Meiryo UI", "Meiryo", ".Meiryo UI"]);
  });

  test("gives one face as a font of its own, its tables aligned", () => {
    const alone = join(root, "alone.ttf");
    writeFileSync(
      alone,
      extractFontFace({ path, offset: listFontFaces(path)[1]?.offset ?? 0 }, ["GPOS"]),
    );
    const bytes = readFileSync(alone);
    // Without GPOS two tables remain, so the data starts at 12 + 2 * 16 = 44, where the 7 of
    // "abcd" stands. Its 6 bytes are padded to 8, hence the second record, whose offset field is
    // at 12 + 16 + 8 = 36, points to 52.
    expect([
      familiesInFontFile(alone),
      bytes.readUInt16BE(4),
      bytes.readUInt16BE(44),
      bytes.readUInt32BE(36),
    ]).toEqual([["Meiryo"], 2, 7, 52]);
    expect(familiesInFontFile(join(root, "none.ttf"))).toEqual([]);
  });
});

describe("measuring", () => {
  const { metrics } = computer(["system/Carlito.ttf"]);

  test("gives the widths that shaping gives, kerning included", async () => {
    const text = "Tay AVATAR, Yên Bái. Wave";
    const { ems } = (await loadShaper(carlito())).shape(text);
    // The style is 100 pixels high, so one em is 100. Pairs such as "AV" move together, and
    // leaving them out must widen this text by more than 20 pixels.
    expect(metrics.measure(text, style("Calibri"))).toBeCloseTo(ems * 100);
    expect(metrics.measure(text, style("Calibri", { kerning: false }))).toBeGreaterThan(
      ems * 100 + 20,
    );
    expect(metrics.metrics(style("Calibri"))).toEqual({
      ascent: expect.closeTo(95.2, 1),
      descent: expect.closeTo(26.9, 1),
      lineHeight: expect.closeTo(122.07),
    });
  });

  test.each([
    [".VnTime", "Mét ng­êi häc", "Một người học"],
    ["VNI-Times", "Moät ngöôøi hoïc", "Một người học"],
  ])("takes those of %s for what they show, and a page is handed such a font", (...text) => {
    // A computer for each case, because the list of private faces is expected to hold this family
    // alone.
    const { metrics, privateFaces } = computer(["system/Times New Roman.ttf"]);
    const [family, written, shown] = text;
    const look = { kerning: false };
    expect(metrics.measure(written, style(family, look))).toBe(
      metrics.measure(shown, style("Times New Roman", look)),
    );
    expect(metrics.displayFamily(style(family), written)).toBe(family);
    expect(privateFaces.list()).toMatchObject([{ family }]);
  });

  test("takes letters together with their marks", () => {
    const text = "Đường Vị Thuỷ";
    expect(metrics.measure(text.normalize("NFD"), style("Calibri"))).toBe(
      metrics.measure(text, style("Calibri")),
    );
  });

  test("takes a plainer letter for one whose marks the font lacks", () => {
    // Index 0 means a missing glyph, which "ở" gets here. The width is 7 only when the whole text
    // arrives as "Khơi": the hook is dropped, but the horn of "ơ" stays.
    const face = {
      ...{ unitsPerEm: 1, ascender: 1, descender: 0 },
      charToGlyphIndex: (character: string) => "Khơi".indexOf(character) + 1,
      getAdvanceWidth: (text: string) => (text === "Khơi" ? 7 : 0),
    };
    expect(new FontFileMetrics(() => face).measure("Khởi", style("Arial"))).toBe(7);
  });

  test.each([
    ["a字", "Calibri", "Carlito"],
    ["abc", "Nowhere", "Nowhere"],
  ])("%s in %s is estimated, and drawn in %s", (text, family, drawn) => {
    // One character that Carlito lacks is enough to have the whole text estimated, though it is
    // still drawn in Carlito.
    expect(metrics.measure(text, style(family))).toBe(
      new FallbackMetrics().measure(text, style(family)),
    );
    expect(metrics.displayFamily(style(family), text)).toBe(drawn);
  });

  test("a variable font is measured at its bold weight, without pairs", () => {
    const font: ParsedFont = {
      unitsPerEm: 1000,
      ascender: 800,
      descender: -200,
      tables: {
        hvar: {},
        fvar: { axes: [{ tag: "wght", minValue: 100, defaultValue: 400, maxValue: 600 }] },
      },
      variation: { getTransform: (glyph, { wght }) => ({ ...glyph, advanceWidth: wght }) },
      charToGlyph: () => ({ index: 1, advanceWidth: 500 }),
      getKerningValue: () => -50,
    };
    // Regular wants 400, the axis default, so the plain widths and the pair count: 500 + 500 - 50
    // = 950. Bold wants 700, is held to the axis maximum of 600, and gets 600 + 600 = 1200 with no
    // pair. The empty hvar matters: without that table the weight would not be set.
    expect(
      [false, true].map(bold =>
        metricsFace(font, "V", bold).getAdvanceWidth("aa", 1000, { kerning: true }),
      ),
    ).toEqual([950, 1200]);
  });
});

// A font in the system folder is not handed over, unless it is asked for by a weight in its name,
// as "Own W6" is. One in the user folder is, and when its bold file is absent the regular face
// goes out for bold, as the 0 after the bar shows.
test.each([
  [["system/Own.ttf"], style("Own", { bold: true }), []],
  [["user/Own.ttf"], style("Own", { bold: true }), ["Carlito|00"]],
  [["user/Own.ttf", "user/Ownbd.ttf"], style("Own", { bold: true }), ["Carlito|10"]],
  [["system/OwnW6.ttf"], style("Own W6"), ["Carlito W6|00"]],
])("of %j a page that draws %j is handed %j", (files, request, ids) => {
  const { metrics, privateFaces } = computer(files);
  // Measuring is what puts a face on the list.
  metrics.measure("a", request);
  expect(privateFaces.list().map(({ id }) => id)).toEqual(ids);
  for (const id of ids) expect(privateFaces.read(id)?.length).toBeGreaterThan(100_000);
  // Only ids from the list are answered; the path of a font that does exist gives null.
  expect(privateFaces.read(carlito())).toBeNull();
});
