/*
 * Drives the PDF module through its message channels, as a page would, on an in-memory platform
 * whose folders hold real files. Before a test the platform is replaced and the module configured
 * and registered on it; `open` then writes a file, creates its view and has the view read it. From
 * there `ask` and `tool` send requests for that view, so a test has to call `open` first. Results
 * are judged from outside: by the reply, by the notices collected in `told`, and by loading the
 * written files again for their text, boxes, colours or raw content.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { ConvertRequest, SavedSignature } from "../../../bridge/records/pdf.ts";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPlatform,
  type MemoryView,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { readZip } from "../../common/archive/zip.ts";
import {
  degrees,
  dictAt,
  entriesAt,
  loadPdf,
  nameOf,
  PDFBool,
  PDFDict,
  PDFHexString,
  PDFStream,
  PDFString,
  pagesOf,
  rgb,
  textAt,
} from "../../common/pdf/index.ts";
import { setLanguage } from "../../common/translator.ts";
import { pdfModule } from "../index.ts";
import { appearance, appendPageAnnotation } from "../objects/annotations.ts";
import { annotationsOf, colourAt, holds, pdfOf, protectedPdf, textsOf } from "../testing.ts";
import { runConvertWorker } from "./convert.ts";
import { ocrPagePng } from "./ocr.ts";

/**
 * The fields of several kinds of reply in one type; a given reply has some of them.
 */
type Reply = { ok: boolean; error: string; path: string; savedPath: string };
const notGranted = "pdf: path not granted to this view";
/**
 * The base of a save request, to which a test adds the edit that it is about.
 */
const noEdits = { formValues: [], markups: [] };
let platform: MemoryPlatform;
let told: string[];
let view: MemoryView;
let path: string;

beforeEach(() => {
  platform = memoryPlatform();
  // Must come before `register`, since `ask` sends to the channels of this platform.
  usePlatform(platform);
  // One test compares a message in Vietnamese word for word.
  setLanguage("vi");
  told = [];
  pdfModule.configure(
    { file: "/pdf/index.html" },
    {
      fileChanged: (_, path) => told.push(`now ${basename(path)}`),
      saved: (_, path) => told.push(`saved ${basename(path)}`),
      // `push` returns the new length, so this notes the name and answers true, as if the file had
      // opened.
      openFile: async path => told.push(`open ${basename(path)}`) > 0,
      presenting: () => {},
    },
  );
  pdfModule.register();
});

/**
 * The mode makes the file executable, which the text recognition test needs for its script. A file
 * of the same name is overwritten.
 */
function write(
  name: string,
  content: Uint8Array | string,
  folder = platform.app.folder("documents"),
): string {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), content, { mode: 0o755 });
  return join(folder, name);
}
/**
 * Reading is part of opening: later edits refer to the pages as they were read here. A second call
 * in a test overwrites a.pdf and moves `view` on to a new view.
 */
async function open(bytes: Uint8Array): Promise<void> {
  path = write("a.pdf", bytes);
  view = pdfModule.createView(path) as MemoryView;
  await ask("read-file", path);
}
const ask = <T = Reply>(channel: string, ...args: unknown[]) =>
  platform.channels.ask<T>(view.page, `pdf:${channel}`, ...args);
/**
 * The request comes last, so a test can put another path in place of the open file's.
 */
const tool = (channel: string, request: object = {}) => ask(channel, { path, ...request });
const snapshots = () => join(platform.app.folder("userData"), "pdf-snapshots");
const textsIn = async (file: string) => (await textsOf(readFileSync(file))).join(" ");
/**
 * One string per page, as x, y, width and height.
 */
const boxesIn = async (file: string) =>
  pagesOf(await loadPdf(readFileSync(file))).map(page => Object.values(page.getCropBox()).join());

test("a page reaches only its own file", async () => {
  await open(await pdfOf(["a"]));
  const foreign = write("foreign.pdf", await pdfOf(["b"]));
  // Channels that read reject, while the tools below answer with `ok: false`.
  for (const channel of ["read-file", "list-page-images", "list-static-form-fills"]) {
    await expect(ask(channel, foreign)).rejects.toThrow(notGranted);
  }
  const reading = { path: foreign, edits: noEdits, from: 0, to: 1 };
  await expect(ask("read-texts", reading)).rejects.toThrow(notGranted);
  // One request with the fields of several tools: the refusal has to come whatever else they would
  // need.
  const request = { path: foreign, pages: [0], rect: {}, format: "docx" };
  const tools =
    "save copy-with-edits extract-pages insert-pdf insert-blank-page split-pdf merge-pdf merge-pages replace-pages set-page-size split-pages crop-pages convert-office";
  for (const channel of tools.split(" "))
    expect(await ask(channel, request)).toEqual({ ok: false, error: notGranted });
  // Here the source is the page's own file, and the target alone is foreign.
  expect((await tool("save", { ...noEdits, targetPath: foreign })).error).toContain(
    "target path not granted",
  );
});

test("a save under a new name replaces nothing, and one to Drive tells of the copy alone", async () => {
  await open(await pdfOf(["a"]));
  // The name was free when it was handed out. The file written next takes it before the save gets
  // there.
  const taken = (await ask("cap-duong-luu", "b.pdf", { loai: "may", may: "desktop" })).path;
  writeFileSync(taken, "somebody was faster");
  expect((await tool("save", { ...noEdits, targetPath: taken })).error).toContain("EEXIST");
  expect(readFileSync(taken, "utf8")).toBe("somebody was faster");

  pdfModule.setDriveBridge({
    // Stands in for Drive by writing the upload to a local file, whose text can then be read.
    san: async () => ({ san: true }),
    duyet: async () => ({ hang: [], duong: [] }),
    luuBytes: async ({ ten, bytes }) => ({
      ok: true,
      path: write(`copy of ${ten}`, bytes),
      entity: "e",
    }),
    dangKyMo: () => {},
  });
  const place = { loai: "drive", thuMucId: null };
  // A name that climbs out of its folder is refused, also for Drive.
  expect((await ask("cap-duong-luu", "../c.pdf", place)).error).toBe(
    "Tên hoặc vị trí không hợp lệ",
  );
  const staged = (await ask("cap-duong-luu", "c.pdf", place)).path;
  expect(await tool("save", { ...noEdits, targetPath: staged })).toEqual({ ok: true });
  const copy = (await ask("day-drive", staged, "c.pdf", place)).path;
  // `told` has a single entry: the save to the staging place announced nothing, the upload did.
  expect([told, await textsIn(copy), await ask("consume-pending")]).toEqual([
    ["saved copy of c.pdf"],
    "a",
    copy,
  ]);
});

test("bad edits, and edits of a protected file, leave it alone", async () => {
  const locked = await protectedPdf(await pdfOf(["a", "b"]), "");
  await open(locked);
  // The bad number is reported before the protection is, which shows that edits are checked first.
  expect(
    (await tool("save", { ...noEdits, rotations: [{ pageIndex: 0, delta: Number.NaN }] })).error,
  ).toContain("invalid edits");
  expect((await tool("save", { ...noEdits, deletedPages: [0] })).error).toContain("protected");
  expect((await tool("extract-pages", { pages: [0] })).error).toContain("protected");
  expect(told).toEqual([]);
  const { path: targetPath } = await ask("cap-duong-luu", "b.pdf", { loai: "may", may: "desktop" });
  // Without edits a protected file may be saved under another name, and the bytes must come out
  // identical.
  await tool("save", { ...noEdits, targetPath });
  for (const file of [path, targetPath]) expect(readFileSync(file).equals(locked)).toBe(true);
});

test("edits and tools work on the pages that the page has read, whatever has become of the file", async () => {
  await open(await pdfOf(["a", "b", "c"]));
  // The same pages in another order, so that a wrong source shows: deleting index 1 here would
  // leave "c b" instead of "a c".
  const theirs = await pdfOf(["c", "a", "b"]);
  writeFileSync(path, theirs);
  // Answers to the question about a file that has changed: 1 cancels the first save, 0 lets the
  // second save and the later replacing go on.
  platform.dialogs.presses.push(1, 0, 0);
  const deleting = { ...noEdits, deletedPages: [1] };
  expect(await tool("save", deleting)).toEqual({ ok: true, canceled: true });
  expect(readFileSync(path).equals(theirs)).toBe(true);
  expect(await textsIn((await tool("extract-pages", { pages: [1] })).savedPath)).toBe("b");
  expect([await tool("save", deleting), await textsIn(path)]).toEqual([{ ok: true }, "a c"]);

  writeFileSync(path, theirs);
  platform.dialogs.choices.push(write("x.pdf", await pdfOf(["x"])));
  // Index 1 is "c" after the save that left "a c", so "x" takes its place.
  expect(await tool("replace-pages", { pages: [1] })).toMatchObject({ ok: true });
  expect(await textsIn(path)).toBe("a x");
  // With the file gone, the save has to write it anew from the snapshot.
  rmSync(path);
  await tool("save", noEdits);
  expect(await textsIn(path)).toBe("a x");
  view.page.close();
  // Polled, because the snapshots are removed after the page has closed, not during the call.
  await expect.poll(() => readdirSync(snapshots())).toEqual([]);
});

test("what is made of unsaved edits leaves the file alone, and no copy of it stays", async () => {
  await open(await pdfOf(["a", "b", "c"]));
  const copyWith = (edits: object) => tool("copy-with-edits", { ...noEdits, ...edits });
  // The copy holds "b c", so its first page is "b" while that of the open file is still "a".
  const copy = (await copyWith({ deletedPages: [0] })).path;
  const { savedPath } = await ask("extract-pages", { path: copy, pages: [0] });
  expect([await textsIn(savedPath), await textsIn(path)]).toEqual(["b", "a b c"]);
  await ask("drop-copy", copy);
  // No image lies in this box. The copy must fail as a whole instead of leaving the edit out.
  const unknown = { kind: "deleteImage", pageIndex: 0, oldRect: [0, 0, 9, 9] };
  expect((await copyWith({ imageEdits: [unknown] })).error).toContain("could not be located");
  // What remains is the snapshot of the open file; the dropped copy and the failed one are gone.
  expect(readdirSync(snapshots())).toHaveLength(1);
  expect((await ask("extract-pages", { path: copy, pages: [0] })).error).toBe(notGranted);
});

test("a page that goes on with what it has read saves its next edits from there", async () => {
  await open(await pdfOf(["a", "b", "c"]));
  expect(await tool("save", { ...noEdits, deletedPages: [0], keepsPages: true })).toEqual({
    ok: true,
  });
  expect(await textsIn(path)).toBe("b c");
  // With `keepsPages` the indexes still count in "a b c". Deleting index 1 therefore removes "b"
  // and brings "a" back, which the first save had left out.
  await tool("save", { ...noEdits, deletedPages: [1] });
  expect(await textsIn(path)).toBe("a c");
  expect(await ask("file-size", path)).toBe(readFileSync(path).length);
});

/** What lies there may be on its way out: a folder that is moved leaves nothing behind, one that is removed may. */
function blockSnapshots(): void {
  renameSync(snapshots(), join(mkdtempSync(`${snapshots()}-`), "old"));
  // A plain file where the folder should be makes copying into it fail.
  writeFileSync(snapshots(), "in the way");
}

test("a file that could not be copied when it was read is copied for its save, unless it has changed", async () => {
  await open(await pdfOf(["a"]));
  blockSnapshots();
  // Reading succeeds although no snapshot could be made. The lack shows at the save below.
  await open(await pdfOf(["b", "c"]));
  expect((await tool("save", noEdits)).ok).toBe(false);
  // With the way clear, the copy is made late, from a file that is still as it was read.
  rmSync(snapshots());
  expect(await tool("save", { ...noEdits, deletedPages: [0] })).toEqual({ ok: true });
  expect(await textsIn(path)).toBe("c");

  blockSnapshots();
  await open(await pdfOf(["d"]));
  rmSync(snapshots());
  writeFileSync(path, "theirs");
  platform.dialogs.presses.push(0);
  // The pages that were read exist nowhere any more, so even the answer to go on cannot save them.
  expect(await tool("save", noEdits)).toMatchObject({ code: "CHANGED_WHILE_READ" });
  expect(readFileSync(path, "utf8")).toBe("theirs");
});

// An undefined name means that the file keeps its own: "a" is its name already, and of the last
// title nothing usable is left. "taken" gets a number because that file exists.
test.each([
  ["  Q3: plan?  ", "Q3 plan.pdf"],
  ["..memo..", "memo.pdf"],
  ["taken", "taken-2.pdf"],
  ["a", undefined],
  [" ./? ", undefined],
])("a blank PDF with the title %j becomes %s, once", async (title, name) => {
  await open(await pdfOf(["a"]));
  write("taken.pdf", "other");
  // Marks the file as one whose name was not chosen by the user, which renaming depends on.
  pdfModule.onUntitledFile?.(path);
  const reply = await ask<{ name?: string; path?: string }>("auto-rename", path, title);
  // The old path still exists exactly when no new name was given.
  expect([reply.name, existsSync(path), told]).toEqual([name, !name, name ? [`now ${name}`] : []]);
  expect(await textsIn(await ask<string>("consume-pending"))).toBe("a");
  expect(await ask("auto-rename", reply.path, "again")).toEqual({ renamed: false });
});

test("two tools at once both have their effect", async () => {
  await open(await pdfOf(["a", "b", "c"]));
  platform.dialogs.choices.push(write("x.pdf", await pdfOf(["x", "y"])));
  // 999 lies past the end and adds the blank page last. Of 2, 1, 1 and 99, the repeated and the
  // missing page drop out, which leaves two to remove. "a b c" plus a blank thus becomes "a x y"
  // plus a blank.
  const replies = await Promise.all([
    tool("insert-blank-page", { afterPageIndex: 999 }),
    tool("replace-pages", { pages: [2, 1, 1, 99] }),
  ]);
  expect(replies).toEqual([{ ok: true }, { ok: true, removed: 2, inserted: 2 }]);
  // "<62>" is the letter b in hexadecimal, as the page's content writes it: a replaced page must
  // not linger in the file.
  expect([await textsIn(path), await holds(readFileSync(path), "<62>")]).toEqual(["a x y ", false]);
  expect(told).toEqual(["saved a.pdf", "saved a.pdf"]);
});

test("copied pages bring their own fields, and nothing of the pages that they link to", async () => {
  await open(
    await pdfOf(["public", "secret"], ([first, second = first], document) => {
      const { context } = document;
      // The link points at the second page, so copying the first one carelessly would carry
      // "secret" along.
      first.node.addAnnot(
        context.register(
          context.obj({ Subtype: "Link", A: { S: "GoTo", D: [second.ref, "Fit"] } }),
        ),
      );
      for (const [name, page] of [
        ["pupil.name", first],
        ["pupil.mark", second],
      ] as const) {
        document.getForm().createTextField(name).addToPage(page);
      }
    }),
  );
  const fieldsIn = async (file: string) =>
    (await loadPdf(readFileSync(file)))
      .getForm()
      .getFields()
      .map(field => field.getName());
  // Page 7 does not exist and is skipped, page 0 is wanted twice, and the folder part of the name
  // is dropped.
  const { savedPath } = await tool("extract-pages", {
    pages: [0, 7, 0],
    suggestedName: "../Q3 report",
  });
  expect([told, await textsIn(savedPath), await fieldsIn(savedPath)]).toEqual([
    ["open Q3 report.pdf"],
    "public public",
    ["pupil.name"],
  ]);
  expect(await holds(readFileSync(savedPath), "secret")).toBe(false);
  platform.dialogs.choices.push([savedPath]);
  // Both files have a "pupil", so the one that is added is renamed at its root and the two stay
  // separate fields.
  expect(await fieldsIn((await tool("merge-pdf")).savedPath)).toEqual([
    "pupil.name",
    "pupil.mark",
    "pupil-2.name",
  ]);
});

test("of joined forms each shows what was typed into it, in fonts of its own, and no reader is asked to draw them", async () => {
  const form = (value: string, BaseFont: string) =>
    pdfOf([""], ([page], document) => {
      const fields = document.getForm();
      const field = fields.createTextField("name");
      field.addToPage(page);
      // Without an appearance the value shows only if something draws it, which the test expects
      // of the joining.
      field.acroField.getWidgets()[0]?.dict.delete(nameOf("AP"));
      field.acroField.setValue(PDFHexString.fromText(value));
      // The forms use the same name, F, for different fonts, so joining has to rename where they
      // clash.
      field.acroField.setDefaultAppearance("/F 9 Tf");
      const { dict } = fields.acroForm;
      dict.set(nameOf("DR"), document.context.obj({ Font: { F: { Type: "Font", BaseFont } } }));
      dict.set(nameOf("NeedAppearances"), PDFBool.True);
    });
  await open(await form("Lân", "Courier"));
  for (const [value, font] of [
    ["Huệ", "Times"],
    ["Mỹ", "Courier"],
  ] as const) {
    platform.dialogs.choices.push(write(`${value}.pdf`, await form(value, font)));
    await tool("insert-pdf", { afterPageIndex: 0 });
  }
  const joined = readFileSync(path);
  const { acroForm } = (await loadPdf(joined)).getForm();
  const fonts = dictAt(dictAt(acroForm.dict, "DR"), "Font");
  const fontOf = ([field]: (typeof all)[number]) => {
    // From "/F 9 Tf" this takes "F", the key under which the form's resources hold the font.
    const [name = ""] = textAt(field.dict, "DA").slice(1).split(" ");
    return String(dictAt(fonts, name)?.get(nameOf("BaseFont")));
  };
  const all = acroForm.getAllFields();
  // Three fields need two fonts: the two forms with Courier share one entry.
  expect([all.map(fontOf), fonts?.keys().length]).toEqual([["/Courier", "/Times", "/Courier"], 2]);
  const isDrawn = async (page: number) => (await annotationsOf(joined, page))[0]?.has(nameOf("AP"));
  expect([await isDrawn(0), await isDrawn(1)]).toEqual([true, true]);
  expect(await holds(joined, "NeedAppearances")).toBe(false);
});

test("a tick box that readers draw keeps its box and its tick on a page that is taken out", async () => {
  await open(
    await pdfOf([""], ([page], { context, catalog }) => {
      // The stream has no BBox, which the copy is expected to add.
      const on = context.register(context.stream("0 0 9 9 re f", { Subtype: "Form" }));
      const box = {
        Subtype: "Widget",
        Rect: [9, 9, 29, 29],
        MK: { BC: [0] },
        FT: "Btn",
        AS: "Yes",
      };
      // Two defective boxes: in the first the state Off is a name instead of a picture, in the
      // second it is absent.
      const Fields = [{ Yes: on, Off: "Off" }, { Yes: on }].map((N, index) =>
        context.register(context.obj({ ...box, T: PDFString.of(`b${index}`), AP: { N } })),
      );
      for (const field of Fields) page.node.addAnnot(field);
      catalog.set(nameOf("AcroForm"), context.obj({ Fields, NeedAppearances: true }));
    }),
  );
  const { savedPath } = await tool("extract-pages", { pages: [0] });
  const pictures = (await annotationsOf(readFileSync(savedPath))).map(box => {
    const looks = dictAt(dictAt(box, "AP"), "N");
    // `lookup` throws when the state is not a stream, so this also fails where a picture is
    // missing.
    const isBoxed = (state: string) =>
      looks?.lookup(nameOf(state), PDFStream).dict.has(nameOf("BBox"));
    return ["Yes", "Off"].map(isBoxed);
  });
  expect(pictures).toEqual([
    [true, true],
    [true, true],
  ]);
});

test("pages leave a form in which a field has letters that no font can draw, and it is told where that shows", async () => {
  await open(
    await pdfOf(["a", "b"], ([first], document) => {
      const field = document.getForm().createTextField("odd");
      field.addToPage(first);
      field.acroField.getWidgets()[0]?.dict.delete(nameOf("AP"));
      // A private-use character, for which the installed fonts are expected to have no glyph.
      field.acroField.setValue(PDFHexString.fromText("\u{10fffd}"));
    }),
  );
  const undrawnFields = ["odd"];
  expect(await tool("extract-pages", { pages: [0] })).toMatchObject({ ok: true, undrawnFields });
  // The second page has no part in the field, so its copy reports nothing.
  expect(await tool("extract-pages", { pages: [1] })).not.toHaveProperty("undrawnFields");
});

test("parts in a folder replace no file", async () => {
  await open(await pdfOf(["a", "b", "c"]));
  const folder = dirname(write("r_-1.pdf", "mine", join(dirname(path), "out")));
  // The first dialog is closed without a choice, the second picks the folder that already has an
  // r_-1.pdf.
  platform.dialogs.choices.push(undefined, folder);
  expect(await tool("split-pdf")).toEqual({ ok: true, canceled: true });
  // 2.5 counts as 2, so three pages make two parts, and the slash in the name becomes an
  // underscore.
  expect(await tool("split-pdf", { chunkSize: 2.5, baseName: "r/" })).toEqual({
    ok: true,
    savedDir: folder,
    count: 2,
  });
  expect(readdirSync(folder).sort()).toEqual(["r_-1-2.pdf", "r_-1.pdf", "r_-2.pdf"]);
  expect(await textsIn(join(folder, "r_-1-2.pdf"))).toBe("a b");
});

// The page is 400 by 600 and shows as 600 by 400 after its quarter turn. In the first case the
// right half of the view is y 300 to 600 of the page, and its top quarter is x 0 to 100; the edge
// at 2 is cut to 1. For a size of 300 by 400 the content is halved to 200 by 300 and centred in a
// box 400 wide, which therefore starts at -100.
test.each<[string, object, string[] | string]>([
  ["crop-pages", { pages: [0], rect: { l: 0.5, t: 0, r: 2, b: 0.25 } }, ["0,300,100,300"]],
  [
    "crop-pages",
    { pages: [0], rect: { l: 0.5, t: 0, r: 0.2, b: 1 } },
    "cropPages: empty crop rect",
  ],
  ["set-page-size", { width: 300, height: 400 }, ["-100,0,400,300"]],
  ["set-page-size", { width: Number.NaN, height: 1 }, "pdf: invalid page size"],
  ["split-pages", { perPage: 2 }, ["0,0,400,300", "0,300,400,300"]],
  ["split-pages", { perPage: 3 }, "pdf: unsupported split grid"],
  ["merge-pages", { perSheet: 2 }, ["0,0,600,400"]],
  ["merge-pages", { perSheet: 17 }, "pdf: pages-per-sheet must be 2-16"],
])("%s %j measures a turned page as it shows", async (channel, request, outcome) => {
  await open(await pdfOf(["a"], ([page]) => page.setRotation(degrees(90))));
  const { error, savedPath = path } = await tool(channel, request);
  // A refusal is compared by its message, a success by the boxes of the new file, or of the open
  // one where the tool changes it in place.
  expect(error ?? (await boxesIn(savedPath))).toEqual(outcome);
});

test("two pages that share what draws them get another size once, and show no more than before", async () => {
  await open(
    await pdfOf(["", ""], ([first, second = first], { context }) => {
      // Reaches 400 points beyond the left edge, where it was not visible.
      const red = context.register(context.stream("1 0 0 rg -400 0 800 600 re f"));
      const contents = context.register(context.obj([red]));
      for (const { node } of [first, second]) node.set(nameOf("Contents"), contents);
    }),
  );
  await tool("set-page-size", { width: 800, height: 300 });
  const file = readFileSync(path);
  // Fitting 600 into 300 halves the page to 200 wide, centred on 800: it covers 300 to 500. At 200
  // the hidden red would show if it were not clipped, and at 370 a page that had been scaled twice
  // would be white.
  expect([await colourAt(file, 200, 200, 1), await colourAt(file, 370, 9, 1)]).toEqual([
    [255, 255, 255],
    [255, 0, 0],
  ]);
});

// "Answer" lies at y 100, below the crop box that starts at 300. It must be gone from the text,
// not merely out of sight.
test.each([
  ["extract-pages", { pages: [0] }],
  ["merge-pages", { perSheet: 2 }],
  ["split-pages", { perPage: 2 }],
])("%s %j leaves behind what was cropped off", async (channel, request) => {
  await open(
    await pdfOf(["Question"], ([page]) => {
      page.drawText("Answer", { x: 50, y: 100 });
      page.setCropBox(0, 300, 400, 300);
    }),
  );
  const { savedPath } = await tool(channel, request);
  expect(await textsIn(savedPath)).not.toContain("Answer");
});

test("what was cut off a page stays away at another size, and so do the stamps there", async () => {
  await open(
    await pdfOf([""], ([page]) => {
      page.drawRectangle({ x: 0, y: 0, width: 400, height: 600, color: rgb(1, 0, 0) });
      const AP = appearance(page, ["0 0 1 rg 0 0 100 100 re f"], { BBox: [0, 0, 100, 100] });
      // The first stamp ends at 200 and is cut off entirely; the second spans 250 to 350, across
      // the edge at 300.
      for (const y of [100, 250])
        appendPageAnnotation(page, { Subtype: "Stamp", Rect: [50, y, 150, y + 100], AP });
      page.drawText("Answer", { x: 50, y: 150 });
      page.drawText("Question", { x: 50, y: 500 });
      // Reaches above the page on purpose: what counts is the part on the page, 300 to 600.
      page.setCropBox(0, 300, 400, 900);
    }),
  );
  await tool("set-page-size", { width: 400, height: 600 });
  const file = readFileSync(path);
  expect([await boxesIn(path), await textsIn(path)]).toEqual([["0,150,400,600"], "Question"]);
  // Heights count from the top of the new box, which ends at 750. So 140 is page height 610, above
  // the old page; 160 is 590, in the red; 410 and 440 are 340 and 310, in the visible part of the
  // stamp; 500 is 250, in the part that was cut off.
  const colours = [140, 160, 410, 440, 500].map(y => colourAt(file, 100, y));
  const [white, red, blue] = [
    [255, 255, 255],
    [255, 0, 0],
    [0, 0, 255],
  ];
  expect(await Promise.all(colours)).toEqual([white, red, blue, blue, white]);
});

test("a copied link still leads to the place that it called by a name", async () => {
  await open(
    await pdfOf(["a", "b"], ([first, second = first], { context, catalog }) => {
      const Names = [PDFString.of("end"), { D: [second.ref, "Fit"] }];
      // The names lie one level down in a tree, so a search of its root alone would not find
      // "end".
      catalog.set(nameOf("Names"), context.obj({ Dests: { Kids: [{ Names }] } }));
      first.node.addAnnot(
        context.register(
          context.obj({ Subtype: "Link", A: { S: "GoTo", D: PDFString.of("end") } }),
        ),
      );
    }),
  );
  const { savedPath } = await tool("extract-pages", { pages: [1, 0] });
  const copy = await loadPdf(readFileSync(savedPath));
  const [end, start] = pagesOf(copy);
  const link = copy.context.lookup(entriesAt(start?.node, "Annots")[0], PDFDict);
  // The link has to lead to the copied page itself, which comes first in the new file because page
  // 1 was asked for first.
  expect(entriesAt(dictAt(link, "A"), "D")[0]).toBe(end?.ref);
});

test("on a sheet the second page stands below the first, with what was typed on it", async () => {
  // At half size in the lower left quarter of the sheet, the centre of this field lands at 100,
  // 500. If the pages ran across instead, it would land at 300, 200.
  const red = { x: 100, y: 100, width: 200, height: 200, backgroundColor: rgb(1, 0, 0) };
  await open(
    await pdfOf(["", ""], ([first, second], document) => {
      const { context } = document;
      if (second) document.getForm().createTextField("f").addToPage(second, red);
      const Contents = PDFString.of("typed");
      first.node.addAnnot(
        context.register(context.obj({ Subtype: "FreeText", Rect: [9, 9, 99, 29], Contents })),
      );
    }),
  );
  const sheet = readFileSync(
    (await tool("merge-pages", { perSheet: 4, direction: "vertical" })).savedPath,
  );
  expect(await holds(sheet, "typed")).toBe(true);
  expect([await colourAt(sheet, 100, 500), await colourAt(sheet, 300, 200)]).toEqual([
    [255, 0, 0],
    [255, 255, 255],
  ]);
});

test("the ten latest signatures are kept, each once, and a damaged file is set aside", async () => {
  await open(await pdfOf([""]));
  // Damaged before its first use, so that the adding below is what comes across it.
  const store = write("pdf-signatures.json", "{oops", platform.app.folder("userData"));
  const add = (width: number) =>
    ask<SavedSignature[]>("add-signature", {
      kind: "strokes",
      width,
      height: 1,
      paths: [[0, 0, 1, 1]],
    });
  // Sent at once, so none may overwrite another's result. The width of -1 is not stored, the
  // second 5 moves to the front, and 1 falls out as the eleventh.
  await Promise.all([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 5, -1].map(add));
  const [, second] = await ask<SavedSignature[]>("list-signatures");
  const left = await ask<SavedSignature[]>("remove-signature", second?.id);
  // The list starts with the newest: 5, 11, 10 and so on. Removing the second entry takes out 11.
  expect(left.map(({ data }) => data.width)).toEqual([5, 10, 9, 8, 7, 6, 4, 3, 2]);
  expect(readFileSync(`${store}.hong`, "utf8")).toBe("{oops");
});

// The first page has a name and a number, the second nothing, which counts as a scan. Word keeps
// the gap as a tab, and Excel gets 8.5 as a number in the second column. PowerPoint counts both
// pages as pictures.
test.each([
  ["docx", "word/document.xml", /Name <\/w:t><w:tab\/>.*<w:drawing>/s, 1],
  ["xlsx", "xl/worksheets/sheet1.xml", /Name.*<c r="B1"><v>8.5<\/v>.*<drawing/s, 1],
  ["pptx", "ppt/slides/slide2.xml", /<p:pic>/, 2],
])(
  "a protected PDF with a scanned page becomes %s with its password",
  async (format, part, content, imagePages) => {
    await open(
      await protectedPdf(
        await pdfOf(["Name", ""], ([page]) => page.drawText("8.5", { x: 200, y: 500 })),
        "mở",
      ),
    );
    const request = { format, suggestedName: "Report.PDF" };
    // The missing password has a code of its own, by which a caller can tell it from other
    // failures.
    expect(await tool("convert-office", request)).toMatchObject({ ok: false, code: "password" });
    const reply = await tool("convert-office", { ...request, password: "mở" });
    expect([reply, told]).toMatchObject([
      { pages: 2, imagePages, scannedDocument: false },
      [`open Report.${format}`],
    ]);
    expect(
      String(Buffer.from((await readZip(readFileSync(reply.savedPath))).get(part) ?? [])),
    ).toMatch(content);
  },
);

test("a convert worker that ends without an answer fails", async () => {
  const worker = write(
    "w.mjs",
    'process.on("message", () => process.send({ type: "progress" }, () => process.exit(3)));',
  );
  await expect(runConvertWorker(worker, {} as ConvertRequest)).rejects.toThrow(
    "pdf: convert worker exited (3)",
  );
});

/**
 * The quotes close and reopen around `$(cat)`, so the shell puts what it reads from standard input
 * into the JSON. The text thus proves that the program was given the decoded image.
 */
const line = '{"t":"\'"$(cat)"\'","c":0.9,"b":[1,2,3,4]}';
test.skipIf(process.platform === "win32").each([
  [
    `printf '\\357\\273\\277{"lines":[${line}]}'`,
    [{ text: "seen", confidence: 0.9, box: [1, 2, 3, 4] }],
  ],
  [`echo '{"lines":[${line}]}'; exit 1`, []],
  ["echo {}", []],
])("recognising text with a program that does %s", async (script, lines) => {
  write("vision-ocr", `#!/bin/sh\n${script}`, join(platform.app.folder("resources"), "ocr"));
  expect(await ocrPagePng(btoa("seen"), "darwin")).toEqual(lines);
  // Null says that there is no recogniser for the system, as opposed to an empty list from one
  // that found nothing.
  expect(await ocrPagePng(btoa("seen"), "linux")).toBeNull();
});
