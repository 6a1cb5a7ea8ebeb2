/*
 * Saves small PDFs that are built in memory and checks what comes out. Most tests send a source
 * and some edits through `saved`, or through `apply` when the skipped edits matter, then open the
 * bytes again, either as PDF objects or as the engine draws and reads them. Some ask `obstacleTo`,
 * `validateTextEdits` or a preview instead, which answer without a save. Rectangles in edits are
 * in points from the bottom left of the page, while `colourAt` and the clips of previews measure y
 * from the top. The tests share the engine of the module, so its state passes from one to the
 * next.
 */
import { expect, test, vi } from "vitest";
import type {
  PdfDrawing,
  PdfEdits,
  PdfFormValue,
  PdfImageEdit,
  PdfRect,
  PdfTextEdit,
  PdfTextInsert,
} from "../../../bridge/records/pdf.ts";
import {
  decodedStream,
  degrees,
  dictAt,
  loadPdf,
  nameOf,
  numbersAt,
  PDFArray,
  PDFDict,
  PDFName,
  type PDFPage,
  PDFRef,
  PDFStream,
  PDFString,
  pagesOf,
  rgb,
  StandardFonts,
  savePdf,
  textAt,
} from "../../common/pdf/index.ts";
import { withDocument } from "../engine/documents.ts";
import { engine } from "../engine/pdfium.ts";
import { decodePicture } from "../engine/pixels.ts";
import { listPageImages } from "../images/find.ts";
import { renderImagePng, renderPagePreviewPng } from "../images/render.ts";
import { readStaticFormFills } from "../objects/static-fills.ts";
import { pressedButtons } from "../reading/entries.ts";
import {
  annotationsOf,
  colourAt,
  holds,
  inkedPdf,
  pdfOf,
  pngOf,
  protectedPdf,
  subtypeOf,
  textObjectsOf,
  textsOf,
} from "../testing.ts";
import { validateTextEdits } from "../text/edits.ts";
import { verifyTextEdits } from "../text/verify.ts";
import { applyPdfEdits } from "./pipeline.ts";
import { obstacleTo } from "./trial.ts";

// Holds for the whole file and is not undone, so a test that wants to know about a warning has to
// ask this spy.
vi.spyOn(console, "warn").mockImplementation(() => {});

/**
 * The defaults stand before `edits`, so a test can replace them. What is left beside `pieces` has
 * to be lists of skips and nothing else, because one test below flattens all the values of that
 * rest.
 */
const apply = async (bytes: Uint8Array, edits: Partial<PdfEdits>) => {
  const applied = await applyPdfEdits(bytes, { formValues: [], markups: [], ...edits });
  const { pieces, ...skips } = applied;
  return { bytes: Buffer.concat(pieces), ...skips };
};
/**
 * Drops the lists of skips. A test that uses this sees a skipped edit only by its missing effect,
 * so each one has to check the content of the result.
 */
const saved = async (bytes: Uint8Array, edits: Partial<PdfEdits>) =>
  (await apply(bytes, edits)).bytes;
/**
 * A precision of -0.4 allows a difference below 10^0.4 / 2, about 1.26 points: `near(500)` takes
 * 499 and 501 but not 502.
 */
const near = (...values: number[]) => values.map(value => expect.closeTo(value, -0.4));
/**
 * Gives the operators of the normal appearance as text. It works only where `N` is a single
 * stream. A check box or radio button holds a dictionary of states there, so those tests compare
 * the states instead.
 */
const appearanceOf = (annotation: PDFDict | undefined) =>
  String(decodedStream(dictAt(annotation, "AP")?.lookup(nameOf("N"), PDFStream) as PDFStream));
/**
 * The default rectangle fits a line that starts at x 50 on the baseline 500 of the first page, and
 * reaches past the end of `threeWords` near x 127. `more` comes last and can replace any of it.
 */
const edit = (oldText: string, newText: string, more: Partial<PdfTextEdit> = {}): PdfTextEdit => ({
  pageIndex: 0,
  rect: [48, 496, 140, 512],
  fontSize: 12,
  oldText,
  newText,
  ...more,
});

/** One line of three objects, the last of them red. */
const threeWords = await pdfOf(["one"], ([page]) => {
  // None of the three objects contains a blank. The gaps between them are read as blanks, so the
  // line still counts as "one two three".
  page.drawText("two", { x: 75, y: 500 });
  page.drawText("three", { x: 100, y: 500, color: rgb(1, 0, 0) });
});

// With pages 1 and 9 deleted, {0, 2} are left, since 9 does not exist; the order [2, 1, 0] is cut
// down to [2, 0], which gives "c a". The order [2, 2, 0] has three entries but only two different
// ones, so the pages stay as they were. When all are deleted, the first is kept.
test.each<[Partial<PdfEdits>, string]>([
  [{ pageOrder: [2, 0, 1] }, "c a b"],
  [{ pageOrder: [2, 1, 0], deletedPages: [1, 9] }, "c a"],
  [{ pageOrder: [2, 2, 0] }, "a b c"],
  [{ deletedPages: [0, 1, 2] }, "a"],
])("pages: %j", async (edits, order) => {
  expect((await textsOf(await saved(await pdfOf(["a", "b", "c"]), edits))).join(" ")).toBe(order);
});

test("a deleted page leaves nothing: not its text, pictures, fields or tags, nor ways that lead to it", async () => {
  const source = await pdfOf(["kept", "secret"], ([first, second = first], document) => {
    const { context, catalog } = document;
    // The content is only a PDF comment, so the form draws nothing, yet its word can be searched
    // for in the file.
    const form = (text: string) =>
      context.register(context.stream(`% ${text}`, { Subtype: "Form", BBox: [0, 0, 1, 1] }));
    const shared = first.node.normalizedEntries().XObject;
    shared.set(nameOf("A"), form("logo"));
    shared.set(nameOf("B"), form("photo"));
    // Both pages now share one dictionary of resources. It names "photo" for the kept page too, so
    // dropping the second page alone would not remove it: names that the content of the kept page
    // does not use have to go as well.
    second.node.set(nameOf("Resources"), first.node.Resources() as PDFDict);
    // This makes "logo" a form that the kept page really draws, which is why it must survive.
    first.node.addContentStream(context.register(context.stream("/A Do")));
    const field = document.getForm().createTextField("mark");
    field.setText("failed");
    field.addToPage(second);
    // A link on the kept page would keep the deleted one reachable, and with it everything that it
    // holds.
    first.node.addAnnot(
      context.register(context.obj({ Subtype: "Link", Dest: [second.ref, "Fit"] })),
    );
    // The tag is reached from the catalog, through both `K` and `ParentTree`, and not from the
    // page. It holds spoken text of the deleted page and leads back to it through `Pg`.
    const tag = context.register(
      context.obj({ Pg: second.ref, K: 0, ActualText: PDFString.of("spoken") }),
    );
    catalog.set(
      nameOf("StructTreeRoot"),
      context.obj({ K: [tag], ParentTree: { Nums: [0, [tag]] } }),
    );
  });
  const bytes = await saved(source, { deletedPages: [1] });
  // Each word is looked for in the source too. Otherwise a word that `holds` cannot find at all,
  // for instance inside a compressed stream, would pass as removed.
  for (const word of ["secret", "photo", "failed", "spoken", "/Dest"]) {
    expect([word, await holds(source, word), await holds(bytes, word)]).toEqual([
      word,
      true,
      false,
    ]);
  }
  expect(await holds(bytes, "logo")).toBe(true);
});

// The text box is 100 points wide and 10 high. Turned by 90, the right edge of the page is at the
// bottom for the reader, so the underline runs upwards at x 102, close to the right edge at 110.
// Turned by -180, the foot of the text is at the top of the box, hence y 29.2 where the unturned
// page has 20.8.
test.each<[number, "underline" | "strikeout", string]>([
  [0, "underline", "0.8 w\n10 20.8 m 110 20.8 l S"],
  [0, "strikeout", "0.8 w\n10 24.6 m 110 24.6 l S"],
  [90, "underline", "6 w\n102 20 m 102 30 l S"],
  [-180, "underline", "0.8 w\n10 29.2 m 110 29.2 l S"],
])("on a page turned by %i an %s follows the text", async (delta, type, stroke) => {
  const markup = {
    pageIndex: 0,
    type,
    quads: [[10, 30, 110, 30, 10, 20, 110, 20]],
    color: [1, 0, 0] as [1, 0, 0],
  };
  // The second markup names a page that does not exist. It must neither fail the save nor end up
  // on another page, so exactly one annotation is expected.
  const bytes = await saved(await pdfOf([""]), {
    rotations: [{ pageIndex: 0, delta }],
    markups: [markup, { ...markup, pageIndex: 5 }],
  });
  expect((await annotationsOf(bytes)).map(appearanceOf)).toEqual([`1 0 0 RG\n${stroke}`]);
});

test("notes are answered, reworded and deleted with their pop-ups, also when their numbers have changed", async () => {
  const note = (contents: string, more = {}): PdfDrawing => ({
    kind: "note",
    pageIndex: 0,
    at: [100, 500],
    color: [1, 1, 0],
    contents,
    ...more,
  });
  // The note and its pop-up are both in the list of annotations. The delete below names only the
  // note, and the pop-up has to go with it.
  const withPopup = await pdfOf([""], ([page], { context }) => {
    const Popup = context.register(context.obj({ Subtype: "Popup", Rect: [0, 0, 9, 9] }));
    page.node.addAnnot(
      context.register(context.obj({ Subtype: "Text", Rect: [5, 5, 25, 25], Popup })),
    );
    page.node.addAnnot(Popup);
  });
  // Both notes are new in this save and have no object numbers yet, so the answer finds its
  // question by `localId`.
  const first = await saved(withPopup, {
    drawings: [note("Hỏi", { localId: "q" }), note("Đáp", { replyToLocalId: "q" })],
  });
  const rect: PdfRect = [101, 470, 130, 499];
  // The object numbers 999, 0 and 1 are deliberately of no use. The rectangles agree with the
  // saved notes only at the left and top edges: [5, 0, 40, 25] stands for [5, 5, 25, 25], and
  // [101, 470, 130, 499] for [100, 482, 120, 500]. The second delete has the place of the question
  // but another subtype, so it must leave the note alone.
  const second = await saved(first, {
    annotDeletes: [
      { pageIndex: 0, objNum: 999, subtype: "note", rect: [5, 0, 40, 25] },
      { pageIndex: 0, objNum: 1, subtype: "highlight", rect },
    ],
    drawings: [note("Thêm", { author: "Lan", replyToSaved: { objNum: 0, rect, contents: "Hỏi" } })],
    noteEdits: [{ pageIndex: 0, objNum: 0, rect, oldContents: "Hỏi", contents: "Hỏi lại" }],
  });
  const notes = await annotationsOf(second);
  // `IRT` is compared by identity. That works because all the notes come from one loaded document,
  // where looking up a reference gives the same dictionary each time.
  const told = (one: PDFDict) =>
    [
      subtypeOf(one),
      textAt(one, "T"),
      textAt(one, "Contents"),
      dictAt(one, "IRT") === notes[0],
    ].join();
  expect(notes.map(told)).toEqual([
    "Text,Dunmo,Hỏi lại,false",
    "Text,Dunmo,Đáp,true",
    "Text,Lan,Thêm,true",
  ]);
  // `at` is the upper left corner, so a note at [100, 500] reaches down to 482. Rewording it must
  // not take over the rougher rectangle that the edit used to find it.
  expect(numbersAt(notes[0] as PDFDict, "Rect")).toEqual([100, 482, 120, 500]);
  expect(textAt(notes[0] as PDFDict, "M")).toMatch(/^D:\d{14}[+-]\d\d'\d\d'$/);
});

test("a field is drawn in Vietnamese; what no font can draw is left to the reader; a missing field fails", async () => {
  const form = await pdfOf([""], ([page], document) =>
    document.getForm().createTextField("name").addToPage(page),
  );
  const fill = (name: string, value: string) =>
    saved(form, { formValues: [{ kind: "text", name, value }] });
  // Tells whether the field has a drawing, whether readers are asked to draw the fields, and
  // whether a font is embedded. The first two have to be opposites: a field without a drawing that
  // no reader was asked to draw would look empty.
  const outcome = async (bytes: Uint8Array) => [
    (await annotationsOf(bytes))[0]?.has(nameOf("AP")),
    await holds(bytes, "NeedAppearances"),
    await holds(bytes, "FontFile2"),
  ];
  expect(await outcome(await fill("name", "Nguyễn"))).toEqual([true, false, true]);
  // No font has a glyph for this code point. The old drawing has to go as well, or it would go on
  // showing the former value.
  expect(await outcome(await fill("name", "\u{10fffd}"))).toEqual([false, true, false]);
  await expect(fill("other", "x")).rejects.toThrow("no form field");
});

test.each([
  ["the size that it names", 30, 30],
  ["no more than a text for reading when it names none", 0, 12],
])("one word in a field of several lines has %s", async (_, named, drawn) => {
  const form = await pdfOf([""], ([page], document) => {
    const field = document.getForm().createTextField("note");
    field.enableMultiline();
    field.addToPage(page, { width: 300, height: 90 });
    // The default appearance is set on the field and on its widgets, since an entry on a widget
    // comes before the one that it inherits. A size of 0 in it means that the program which draws
    // the field picks one; a box 90 points high would leave room for far more than 12.
    const dicts = [field.acroField, ...field.acroField.getWidgets()];
    for (const { dict } of dicts) dict.set(nameOf("DA"), PDFString.of(`/Helv ${named} Tf 0 g`));
  });
  const bytes = await saved(form, { formValues: [{ kind: "text", name: "note", value: "Good" }] });
  expect(appearanceOf((await annotationsOf(bytes))[0])).toContain(` ${drawn} Tf`);
});

const oldWords = "BT /Helv 9 Tf 2 6 Td (old) Tj ET";
const frame = "1 0 0 RG 5 5 80 9 re S";
/**
 * Bit 25 of the field flags asks for a comb: the box is divided into `MaxLen` equal cells. With a
 * width of 100 and four cells, the dividing lines stand at 25, 50 and 75.
 */
const cells = { Ff: 1 << 24, MaxLen: 4 };

// `<4142>` is "AB" in hexadecimal. In the first case the old words open a `q` that is closed only
// after `EMC`; once they are replaced, that second `Q` has to go too, or it would restore a state
// that was not saved. In the second case the old drawing is put between `q` and `Q`, so that its
// scale of one half does not shrink the new words, which follow outside.
test.each<[string, { drawn?: string; needsLooks?: boolean }, object, RegExp]>([
  [
    "keeps its drawing around the marked words, and restores what was saved among them",
    { drawn: `q ${frame} /Tx BMC q ${oldWords} EMC Q Q` },
    {},
    /^q\n1 0 0 RG\n5 5 80 9 re\nS\n\/Tx BMC\n.*<4142> Tj.*EMC\nQ$/s,
  ],
  [
    "keeps the drawing in which no words are marked",
    { drawn: `0.5 0 0 0.5 0 0 cm ${oldWords} ${frame}` },
    {},
    /^q\n0.5 0 0 0.5 0 0 cm\n1 0 0 RG\n5 5 80 9 re\nS\nQ\n\/Tx BMC\n.*<4142> Tj.*EMC$/s,
  ],
  [
    "stands upright where its drawing has turned the page",
    { drawn: "0 1 -1 0 100 0 cm /Tx BMC EMC" },
    { MK: { R: 90 } },
    /^0 1 -1 0 100 0 cm\n\/Tx BMC\nq\n1 1 18 98 re W n/,
  ],
  [
    "without a drawing gets a border one point wide, with its cells",
    {},
    { ...cells, MK: { BC: [0], BG: [1, 1, 0] } },
    /^q\n1 1 0 rg\n0 0 100 20 re f Q\nq\n0 G\n1 w 0.5 0.5 99 19 re\n25 0.5 m 25 19.5 l\n50 /,
  ],
  [
    "gets the border that readers draw where they draw all fields",
    { drawn: "/Tx BMC EMC", needsLooks: true },
    { MK: { BC: [0] }, Border: [0, 0, 3] },
    /^q\n0 G\n3 w 1.5 1.5 97 17 re\nS Q\n/,
  ],
])("a filled field %s", async (_, { drawn, needsLooks = false }, entries, expected) => {
  const form = await pdfOf([""], ([page], { context, catalog }) => {
    // The box is 100 by 20. In the case that is turned by 90 the words are laid out in 20 by 100,
    // so their clip, one point inside, measures 18 by 98.
    const look = { Type: "XObject", Subtype: "Form", BBox: [0, 0, 100, 20] };
    // Without `drawn` the widget has no appearance at all, and border and background have to be
    // built from `MK`. A stroke lies half on each side of its path, so a border of 1 point is
    // drawn as a rectangle from 0.5, 99 by 19, and one of 3 points from 1.5, 97 by 17.
    const AP = drawn ? { N: context.register(context.stream(drawn, look)) } : undefined;
    const field = { Subtype: "Widget", Rect: [9, 9, 109, 29], FT: "Tx", T: PDFString.of("f") };
    const ref = context.register(context.obj({ ...field, ...entries, ...(AP && { AP }) }));
    page.node.addAnnot(ref);
    const Fields = [ref];
    // With `NeedAppearances` set, readers draw the fields themselves and pass over the stored
    // drawing. So the new one must contain the border that they would have shown, even though the
    // stored one has none.
    catalog.set(nameOf("AcroForm"), context.obj({ Fields, NeedAppearances: needsLooks }));
  });
  const bytes = await saved(form, { formValues: [{ kind: "text", name: "f", value: "AB" }] });
  expect(appearanceOf((await annotationsOf(bytes))[0])).toMatch(expected);
});

test.each([
  ["in the font of the form, whole in its file", "Schoolbook", "Lan", /^Schoolbook$/],
  ["in another when only some letters are there", "ABCDEF+Schoolbook", "Lan", /^Helvetica$/],
  ["in one like it when it lacks a letter", "Courier-Bold", "Lân", /(Courier|Mono).*Bold/],
  ["in a standard font", "Times-Italic", "Lan", /^Times-Italic$/],
])("what is typed into a field is drawn %s", async (_, BaseFont, value, expected) => {
  const form = await pdfOf([""], ([page], document) => {
    const { context } = document;
    // The font file is empty, so only its presence and the name of the font can count here. A
    // prefix of six capitals and a plus sign marks a subset, which is why "ABCDEF+Schoolbook" may
    // not be used for new letters.
    const FontDescriptor = { FontFile2: context.register(context.stream("")) };
    // The 95 widths from code 32 on end at 126. The "â" of "Lân" has the code 226 in
    // WinAnsiEncoding and lies outside them, while "Lan" lies wholly within.
    const font = context.obj({
      ...{ Type: "Font", Subtype: "TrueType", Encoding: "WinAnsiEncoding", FirstChar: 32 },
      ...{ BaseFont, Widths: new Array(95).fill(500) },
      ...(BaseFont.endsWith("Schoolbook") && { FontDescriptor }),
    });
    const { acroForm } = document.getForm();
    acroForm.dict.set(nameOf("DR"), context.obj({ Font: { Own: context.register(font) } }));
    const field = document.getForm().createTextField("name");
    field.addToPage(page);
    field.acroField.setDefaultAppearance("/Own 12 Tf 0 g");
    // With the entry gone from the widgets, the one set on the field just before applies, and with
    // it the font `Own` from the resources of the form.
    for (const { dict } of field.acroField.getWidgets()) dict.delete(nameOf("DA"));
  });
  const bytes = await saved(form, { formValues: [{ kind: "text", name: "name", value }] });
  const [field] = await annotationsOf(bytes);
  const look = dictAt(field, "AP")?.lookup(nameOf("N"), PDFStream).dict;
  // Takes the first font in the resources of the new drawing, so the check relies on the font of
  // the value being listed first there.
  const [font] = dictAt(dictAt(look, "Resources"), "Font")?.values() ?? [];
  const used = look?.context.lookup(font, PDFDict).lookup(nameOf("BaseFont"), PDFName);
  expect(used?.decodeText()).toMatch(expected);
});

test("a password is kept, and drawn as stars, whatever font the other fields need", async () => {
  const form = await pdfOf([""], ([page], document) => {
    const field = document.getForm().createTextField("pin");
    field.enablePassword();
    field.addToPage(page);
    document.getForm().createTextField("name").addToPage(page);
  });
  const fill = async (name: string) => {
    // Both fields are filled in one save. The name decides which fonts are needed: "Lân" asks for
    // another one than "Lan", and the stars must come out right in either case.
    const values = { pin: "1234", name };
    const formValues = Object.entries(values).map(([name, value]) => ({
      ...{ kind: "text", name, value },
    }));
    const bytes = await saved(form, { formValues });
    expect((await loadPdf(bytes)).getForm().getTextField("pin").getText()).toBe("1234");
    return appearanceOf((await annotationsOf(bytes))[0]);
  };
  // Four asterisks in codes of one byte, one for each character of "1234". In the case after it
  // the codes have two bytes, so the pattern asks for one code four times over, whatever its
  // number.
  expect(await fill("Lan")).toContain("<2A2A2A2A> Tj");
  // Glyph 0 is what a font shows for letters that it lacks.
  expect(await fill("Lân")).toMatch(/<(?!0000)(\w{4})\1{3}> Tj/);
});

// Each case gives the buttons expected to be on and their lower edges. Check boxes of one field
// that share a value go on together, though `button` points at only one of them. Of two radio
// buttons with the same value only the one at that place goes on, so the value alone is not enough
// to choose it.
test.each<[string, Partial<PdfFormValue>, string[], ys: number[]]>([
  ["a check box without a look", { kind: "check", name: "bare", value: "Yes" }, ["bare"], [9]],
  [
    "each of two check boxes with one value",
    {
      kind: "check",
      name: "pair",
      value: "Yes",
      button: { pageIndex: 0, rect: [9, 149, 29, 169] },
    },
    ["pair 0", "pair 1"],
    [149, 199],
  ],
  [
    "the second of two radio buttons with one value",
    {
      kind: "radio",
      name: "twins",
      value: "same",
      button: { pageIndex: 0, rect: [9, 99, 29, 119] },
    },
    ["twins 1"],
    [99],
  ],
])("%s can be turned on, and shows it", async (_, value, expected, ys) => {
  const form = await pdfOf([""], ([page], document) => {
    const fields = document.getForm();
    // A border would widen the rectangles of the widgets. With a width of 0 they stay exactly 20
    // by 20, as the places in the table and the last check need.
    const place = { width: 20, height: 20, x: 9, borderWidth: 0 };
    const bare = fields.createCheckBox("bare");
    bare.addToPage(page, { ...place, y: 9 });
    // A check box normally names its "on" state in its appearance. Without one, the save has to
    // create both the look and the name of the state.
    bare.acroField.getWidgets()[0]?.dict.delete(nameOf("AP"));
    const twins = fields.createRadioGroup("twins");
    for (const y of [49, 99]) twins.addOptionToPage("same", page, { ...place, y });
    const pair = fields.createCheckBox("pair");
    for (const y of [149, 199]) pair.addToPage(page, { ...place, y });
  });
  const bytes = await saved(form, {
    formValues: [{ kind: "", name: "", checked: true, ...value }],
  });
  // A widget is on when its current state is the one that it names as "on". Fields with several
  // widgets get the index added, so "twins 1" is the second button of "twins".
  const shown = (await loadPdf(bytes))
    .getForm()
    .getFields()
    .flatMap(field =>
      field.acroField
        .getWidgets()
        .flatMap((widget, i, { length }) =>
          widget.getAppearanceState() === widget.getOnValue()
            ? [length > 1 ? `${field.getName()} ${i}` : field.getName()]
            : [],
        ),
    );
  expect(shown).toEqual(expected);
  // Asks a second reader, which goes by the places on the page and not by the names of the fields.
  expect(await pressedButtons(bytes, 0)).toEqual(ys.map(y => near(9, y, 29, y + 20)));
});

test("of a list all choices are kept, and marked", async () => {
  const form = await pdfOf([""], ([page], document) => {
    const list = document.getForm().createOptionList("days");
    list.addOptions(["Mon", "Tue", "Wed"]);
    list.enableMultiselect();
    list.addToPage(page);
  });
  // `value` has room for one choice only; `chosen` carries them all. A save that looked only at
  // `value` would lose "Wed".
  const formValues = [{ kind: "choice", name: "days", value: "Mon", chosen: ["Mon", "Wed"] }];
  const bytes = await saved(form, { formValues });
  const list = (await loadPdf(bytes)).getForm().getOptionList("days");
  expect(list.getSelected()).toEqual(["Mon", "Wed"]);
  // Counts the fill operators in the drawing: one for each of the two chosen rows, and none for
  // "Tue".
  const marked = appearanceOf((await annotationsOf(bytes))[0]).match(/\bf\b/g);
  expect(marked).toHaveLength(2);
});

test("a field that its form does not list is filled too, and readers are no longer asked to draw it", async () => {
  const form = await pdfOf([""], ([page], document) => {
    const field = document.getForm().createTextField("name");
    field.addToPage(page);
    // A limit of 0 must not cut the value short: "Lê" has two letters and is expected whole.
    field.setMaxLength(0);
    // The form is replaced after the field has been made, so the field can now be reached only
    // through the annotations of its page. Finding it by name after the save shows that it was put
    // on the list.
    document.catalog.set(
      nameOf("AcroForm"),
      document.context.obj({ Fields: [], NeedAppearances: true }),
    );
  });
  const bytes = await saved(form, { formValues: [{ kind: "text", name: "name", value: "Lê" }] });
  expect((await loadPdf(bytes)).getForm().getTextField("name").getText()).toBe("Lê");
  expect(await holds(bytes, "NeedAppearances")).toBe(false);
});

test("what the other fields hold is drawn too where the file left it to its readers, whatever stands among them", async () => {
  const form = await pdfOf([""], ([page], { context, catalog }) => {
    // A look with a marked place but no words in it, as files leave it when they count on readers
    // to draw the value.
    const empty = context.register(context.stream("/Tx BMC EMC", { Subtype: "Form" }));
    const field = (more: object) =>
      context.register(
        context.obj({ Subtype: "Widget", Rect: [9, 9, 99, 29], AP: { N: empty }, ...more }),
      );
    const kept = field({ FT: "Tx", T: PDFString.of("kept"), V: PDFString.of("8A") });
    // The words are there, but in two pieces. The field must still count as drawn, and its look
    // has to come out unchanged.
    const said = context.register(context.stream("/Tx BMC BT 5 7 Td (7) Tj (C) Tj ET EMC"));
    const drawn = field({
      FT: "Tx",
      T: PDFString.of("drawn"),
      V: PDFString.of("7C"),
      AP: { N: said },
    });
    // This widget has no type, and its parent is the tree of pages and not a field. A search for
    // the type up through the parents has to end without an error, and the widget stays as it is.
    const untyped = field({ T: PDFString.of("untyped"), Parent: catalog.get(nameOf("Pages")) });
    for (const one of [kept, field({ FT: "Tx", T: PDFString.of("new") }), drawn, untyped])
      page.node.addAnnot(one);
    // Only "kept" is on the list; "new" and "drawn" are found through the page. As every text
    // field then has its words, the request to readers can be taken out.
    catalog.set(nameOf("AcroForm"), context.obj({ Fields: [kept], NeedAppearances: true }));
  });
  const bytes = await saved(form, { formValues: [{ kind: "text", name: "new", value: "9B" }] });
  const looks = (await annotationsOf(bytes)).map(appearanceOf);
  expect(looks).toEqual([
    expect.stringContaining("<3841> Tj"),
    expect.stringContaining("<3942> Tj"),
    "/Tx BMC BT 5 7 Td (7) Tj (C) Tj ET EMC",
    "/Tx BMC EMC",
  ]);
  expect(await holds(bytes, "NeedAppearances")).toBe(false);
});

test.each<[string, (page: PDFPage) => unknown]>([
  [
    "names its list of pages wrongly",
    ({ node, doc }) => node.set(nameOf("Parent"), doc.context.trailerInfo.Root as PDFRef),
  ],
  [
    "numbers an object as high as can be",
    ({ node, doc: { context } }) => {
      // The highest number that fits a signed integer of 32 bits. The markup needs new objects,
      // and simply counting on from here would give numbers that readers cannot take.
      const last = PDFRef.of(2 ** 31 - 1);
      context.assign(last, node.lookup(nameOf("Contents"), PDFArray));
      node.set(nameOf("Contents"), last);
    },
  ],
])("a page is marked in a file that %s", async (_, spoil) => {
  const source = await pdfOf(["a"], ([page]) => spoil(page));
  const quads = [[10, 30, 110, 30, 10, 20, 110, 20]];
  const markups = [
    { pageIndex: 0, type: "highlight" as const, quads, color: [1, 1, 0] as [1, 1, 0] },
  ];
  const bytes = await saved(source, { markups });
  // On a page 600 points high, 575 from the top is 25 from the bottom, inside the marked band from
  // 20 to 30.
  expect(await colourAt(bytes, 60, 575)).toEqual([255, 255, 0]);
  expect(await textsOf(bytes)).toEqual(["a"]);
});

test("only an edit of the metadata touches them, and fills follow their pages", async () => {
  const fill = (pageIndex: number) => ({
    id: `f${pageIndex}`,
    kind: "text" as const,
    pageIndex,
    rect: [0, 0, 1, 1] as PdfRect,
    text: "Huế",
  });
  // The first page goes, and the fill `f0` with it. `f1` has to be renumbered from page 1 to page
  // 0, and must then also survive the second save, which touches only the metadata.
  const first = await saved(await pdfOf(["a", "b"]), {
    staticFormFills: [fill(0), fill(1)],
    deletedPages: [0],
  });
  expect((await loadPdf(first)).context.trailerInfo.Info).toBeUndefined();
  // Comma, semicolon and full-width semicolon all divide keywords, and the empty ones after the
  // last are dropped. The blank inside "lớp 6" does not divide.
  const second = await loadPdf(await saved(first, { metadata: { keywords: "lớp 6, b；c;;" } }));
  expect(second.getKeywords()).toBe("lớp 6, b, c");
  expect(readStaticFormFills(second)).toEqual([{ ...fill(1), pageIndex: 0 }]);
});

test("a changed word is drawn between the objects that stay, and the old one leaves the file", async () => {
  const bytes = await saved(threeWords, {
    textEdits: [edit("one two three", "one số 2222 three")],
  });
  const [one, changed, three] = await textObjectsOf(bytes);
  expect([one, changed, three].map(object => [object?.text.trim(), object?.index])).toEqual([
    ["one", 0],
    ["số 2222", 1],
    ["three", 2],
  ]);
  // The objects that stay still share their font, while the changed word has one of its own.
  expect(one?.font).toBe(three?.font);
  expect(one?.font).not.toBe(changed?.font);
  // "số 2222" is wider than the 25 points from x 75 to x 100, so "three" has to move to the right.
  // The precision of -0.6 allows just under 2 points around the expected gap of 4.
  expect((three?.bounds[0] ?? 0) - (changed?.bounds[2] ?? 0)).toEqual(expect.closeTo(4, -0.6));
  expect(await holds(bytes, "two")).toBe(false);
});

// The last column tells whether a font gets embedded. "tree" needs only letters that "three"
// already has. The blank does need a font, since the page draws none. The style run covers the
// letters 2 and 3 of "twxo", so "tw" and "xo" become separate objects.
test.each<[string, Partial<PdfTextEdit>, string, boolean]>([
  ["letters that the page has need no font", { newText: "tree" }, "tree", false],
  ["a blank that it has not does", { newText: "t ree" }, "t ree", true],
  ["so does another face", { newText: "two", newBold: true, newFont: "times" }, "two", true],
  [
    "styles cut a text into objects",
    { newText: "twxo", styleRuns: [{ start: 2, end: 4, size: 20 }] },
    "tw xo",
    true,
  ],
])("%s", async (_, more, text, embeds) => {
  const bytes = await saved(threeWords, {
    textEdits: [edit("two", "", { rect: [74, 496, 96, 512], ...more })],
  });
  // Objects are put in drawing order, and the first and last, "one" and "three", are left out.
  // What remains is whatever took the place of "two", in one object or more.
  const shown = (await textObjectsOf(bytes)).toSorted((a, b) => a.index - b.index).slice(1, -1);
  expect([
    shown.map(object => object.text.trim()).join(" "),
    await holds(bytes, "FontFile2"),
  ]).toEqual([text, embeds]);
});

/** Each line in a font that is made of drawings and counts 50 units for a letter of 12 points. */
const drawnFontPdf = (...lines: string[]) =>
  pdfOf([""], ([{ node }], { context }) => {
    // The box is 25 units high. At the size of 0.24 that makes 6 points, although the size itself
    // says nothing about the height of a letter.
    const box = context.register(context.stream("28 0 0 0 28 25 d1 2 0 24 25 re f"));
    const font = node.newFontDictionary(
      "F",
      context.register(
        context.obj({
          ...{ Type: "Font", Subtype: "Type3", FontBBox: [0, 0, 28, 25] },
          ...{ FontMatrix: [1, 0, 0, 1, 0, 0], CharProcs: { a: box, g: box, space: box } },
          ...{ FirstChar: 1, LastChar: 97, Widths: new Array(97).fill(28) },
          Encoding: { Differences: [1, "g", 97, "a"] },
        }),
      ),
    );
    const texts = lines.map(
      (line, i) => `BT ${font} 0.24 Tf 50 ${500 - 20 * i} Td (${line}) Tj ET`,
    );
    node.set(nameOf("Contents"), context.register(context.stream(texts.join("\n"))));
  });

test("a word in a font made of drawings is as high as it was, and stays when it has letters without a name", async () => {
  // The doubled backslash leaves `\001` in the PDF string, which stands for code 1. That line
  // cannot be matched and is skipped, while the edit of the other line still goes through.
  const source = await drawnFontPdf("aaa", "a\\001a");
  const { bytes, skippedTextEdits } = await apply(source, {
    textEdits: [
      edit("aaa", "xxx", { rect: [48, 496, 80, 512] }),
      edit("a a", "xxx", { rect: [48, 476, 80, 492] }),
    ],
  });
  const [first] = await textObjectsOf(bytes);
  // The new "xxx" has to reach from 500 to 506, as the boxes did: 25 units by 0.24.
  expect([first?.text, first?.bounds[1], first?.bounds[3]]).toEqual(["xxx", ...near(500, 506)]);
  expect(skippedTextEdits).toMatchObject([{ oldText: "a a", code: "TEXT_NOT_LOCATED" }]);
});

test("where each glyph is an object, those after a comma keep their font, and no space is left behind", async () => {
  const source = await pdfOf([""], ([page], document) => {
    const bold = document.embedStandardFont(StandardFonts.HelveticaBold);
    // Each glyph stands 8 points after the last, the blank included, and those from index 4 on,
    // "b" and "d", are bold.
    for (const [i, glyph] of [..."Ha, bd"].entries()) {
      page.drawText(glyph, { x: 50 + 8 * i, y: 500, ...(i > 3 && { font: bold }) });
    }
  });
  const objects = await textObjectsOf(
    await saved(source, { textEdits: [edit("Ha, bd", "Hôm, bd")] }),
  );
  const inOrder = objects.toSorted((a, b) => a.index - b.index);
  // Only "a" is replaced, by "ôm". The comma stays its own object and so cuts the line into parts.
  // A leftover object with just a blank would show up here as an empty string.
  expect(inOrder.map(({ text }) => text.trim())).toEqual(["H", "ôm", ",", "b", "d"]);
});

test("what stands between two corrections stays as it is", async () => {
  const source = await pdfOf(["one"], ([page]) => {
    for (const [i, word] of ["middle", "part", "end"].entries())
      page.drawText(word, { x: 75 + 40 * i, y: 500 });
  });
  // One edit covers the whole line, but only its first and last words differ. The words between
  // them must remain the two objects that they were.
  const textEdits = [
    edit("one middle part end", "oné middle part énd", { rect: [48, 496, 190, 512] }),
  ];
  const objects = await textObjectsOf(await saved(source, { textEdits }));
  expect(objects.map(({ text }) => text.trim())).toEqual(["oné", "middle", "part", "énd"]);
});

test("a line whose font is not to be had keeps its measure", async () => {
  const line = "Ke hoach giang day cua to Toan";
  const source = await pdfOf([""], ([page], document) =>
    page.drawText(line, {
      x: 50,
      y: 500,
      font: document.embedStandardFont(StandardFonts.TimesRoman),
    }),
  );
  const [before] = await textObjectsOf(source);
  const textEdits = [edit(line, line.replace("Toan", "Toán"), { rect: [48, 496, 220, 512] })];
  const [after] = await textObjectsOf(await saved(source, { textEdits }));
  expect(after?.text).toContain("Toán");
  // A precision of -1 lets the right edge move by less than 5 points. The line is drawn in a font
  // that stands in for Times, so its width has to be fitted to the old one.
  expect((after?.bounds[2] ?? 0) - (before?.bounds[2] ?? 0)).toBeCloseTo(0, -1);
});

test.each([
  ["Strange", false],
  ["Strange-Bold", true],
])(
  "a corrected line in the font %s, which asks for more ink, is bold: %s",
  async (name, isBold) => {
    const source = await pdfOf([""], ([{ node }], { context }) => {
      // Bit 19 of the flags asks for heavier strokes, which does not mean that the face is bold.
      // Only the name tells that here, so the same flags must lead to a regular font in one case
      // and to a bold one in the other.
      const FontDescriptor = { Type: "FontDescriptor", FontName: name, Flags: 32 | (1 << 18) };
      const font = { Type: "Font", Subtype: "TrueType", BaseFont: name, FontDescriptor };
      const key = node.newFontDictionary("F", context.register(context.obj(font)));
      const content = context.stream(`BT ${key} 12 Tf 50 500 Td (Toan) Tj ET`);
      node.set(nameOf("Contents"), context.register(content));
    });
    const bytes = await saved(source, { textEdits: [edit("Toan", "Toán")] });
    expect(await holds(bytes, "Sans-Bold")).toBe(isBold);
  },
);

test("a word that is put in takes the colour of its neighbour, and a blank between two objects stays one", async () => {
  const source = await pdfOf(["one"], ([page]) =>
    page.drawText(" two three", { x: 70, y: 500, color: rgb(1, 0, 0) }),
  );
  const text = "one two số three";
  const bytes = await saved(source, { textEdits: [edit("one two three", text)] });
  expect((await textObjectsOf(bytes)).map(object => object.text).join("")).toBe(text);
  // The second object starts at x 70 with a blank of about 3.3 points, which puts "two" near 73. A
  // second blank would push it past 75.
  expect((await textObjectsOf(bytes))[1]?.bounds[0]).toBeLessThan(75);
  const [check] = await validateTextEdits(bytes, [edit(text, "x")]);
  // In "one two số three" the letters 8 and 9 are the new word; `end` is exclusive. It has to be
  // red like the words on both sides of it.
  expect(check).toMatchObject({
    colorRuns: expect.arrayContaining([{ start: 8, end: 10, color: [255, 0, 0] }]),
  });
});

test("a preview shows a text edit as a save would, and nothing when it would be skipped", async () => {
  const preview = (bytes: Uint8Array, textEdits: PdfTextEdit[]) =>
    renderPagePreviewPng(bytes, {
      pageIndex: 0,
      excludeRects: [],
      textEdits,
      clip: { x: 40, y: 80, width: 120, height: 30 },
      pxWidth: 120,
      rotate: 0,
    });
  const textEdits = [edit("two", "tree", { rect: [74, 496, 96, 512] })];
  // Both sides are encoded pictures, so the preview and the saved page must agree in every pixel
  // of the clip.
  expect(await preview(threeWords, textEdits)).toBe(
    await preview(await saved(threeWords, { textEdits }), []),
  );
  expect(await preview(threeWords, [edit("none", "x")])).toBeNull();
});

test("a saved file counts only the objects that it still has, and keeps no old copies of them", async () => {
  const source = await pdfOf(["one"], ([page], { context }) =>
    page.node.set(nameOf("Thumb"), context.register(context.stream("last"))),
  );
  const document = await loadPdf(source);
  const [page] = pagesOf(document);
  // The stream that was added last now has no link to it, yet it still counts in the document as
  // loaded.
  page?.node.delete(nameOf("Thumb"));
  // This one is linked from the page but calls itself an object stream. Such streams hold packed
  // copies of objects, so it must be left out all the same.
  const copies = document.context.stream("1 0 (secret)", { Type: "ObjStm" });
  page?.node.set(nameOf("Stray"), document.context.register(copies));
  const text = Buffer.concat(await savePdf(document)).toString("latin1");
  const numbers = [...text.matchAll(/^(\d+) 0 obj/gm)].map(([, number]) => Number(number));
  // `Size` has to be one more than the highest object number in the file. Counting the dropped
  // objects would make it too large.
  expect(text).toContain(`/Size ${Math.max(...numbers) + 1}\n`);
  expect(text).not.toContain("secret");
});

test("a new size means points on the page, however the file scales its text", async () => {
  // Halving the content puts the baseline at 250 and makes the units of the text half a point.
  const scaled = await pdfOf(["x"], ([page]) => page.scaleContent(0.5, 0.5));
  const bytes = await saved(scaled, {
    textEdits: [edit("x", "H\nH", { rect: [24, 248, 30, 256], newFontSize: 20 })],
  });
  // The second line stands 24 points lower, 1.2 times the size of 20. Had the size been taken in
  // the scaled units of the file, the step would be 12 and the second line would stand at 238.
  expect((await textObjectsOf(bytes)).map(({ bounds }) => bounds[1])).toEqual(near(250, 226));
});

test("edits that cannot be applied are skipped, and the others are saved", async () => {
  const insert = {
    pageIndex: 0,
    origin: [200, 100] as [number, number],
    fontSize: 10,
    color: [0, 0, 0] as [0, 0, 0],
  };
  // The first edit has an empty new text but also a move, so it shifts the word and does not
  // delete it. The second covers the same word and therefore loses to it. "hre" is only a part of
  // the object "three", which cannot be torn apart to be moved.
  const { bytes, ...skips } = await apply(threeWords, {
    textEdits: [
      edit("one", "", { rect: [48, 496, 72, 512], translate: [0, 50] }),
      edit("one two three", "x"),
      edit("hre", "", { rect: [104, 500, 120, 508], translate: [1, 1] }),
      edit("none", "x"),
      edit("two", "x", { pageIndex: 1 }),
    ],
    textInserts: [
      { ...insert, text: " " },
      { ...insert, text: "A\n\nB", rotate: 90 },
      { ...insert, text: "\u{10fffd}" },
      { ...insert, text: "مرحبا بكم" },
    ],
    imageEdits: [{ kind: "deleteImage", pageIndex: 0, oldRect: [0, 0, 9, 9] }],
  });
  // Text edits are named by their old text, the others by their index in their own list. That is
  // why 0 appears twice, once for the blank insert and once for the picture.
  expect(
    Object.values(skips).flatMap(list =>
      list.map(skip => `${skip.oldText ?? skip.editIndex}: ${skip.reason}`),
    ),
  ).toEqual([
    "one two three: overlaps another pending text edit",
    "hre: the text block cannot be moved as one unit",
    "none: the edited text could not be located on the page",
    "two: page does not exist",
    "0: empty inserted text",
    "2: the replacement contains characters no available font can draw",
    "3: no available font writes the text as it reads",
    "0: the image could not be located on the page",
  ]);
  const corners = Object.fromEntries(
    (await textObjectsOf(bytes)).map(({ text, bounds }) => [text.trim(), bounds.slice(1, 3)]),
  );
  // Each pair is the bottom and the right edge. "one" has gone up by 50, from 500 to 550. The
  // insert is turned by 90, so its lines follow each other to the right: "B" is two steps of 12
  // after "A", because the empty line between them counts.
  expect(corners).toMatchObject({ one: near(550, 70), A: near(100, 200), B: near(100, 224) });
});

test("a check tells where a text stands and in which colours", async () => {
  // The run from 8 to 13 is the word "three", the only red part. The edit with page -1 gets
  // nothing but its reason and does not stop the check of the other.
  expect(
    await validateTextEdits(threeWords, [
      edit("one two three", "x"),
      edit("x", "x", { pageIndex: -1 }),
    ]),
  ).toEqual([
    {
      reason: null,
      bounds: near(50, 500, 127, 508),
      baseColor: [0, 0, 0],
      colorRuns: expect.arrayContaining([{ start: 8, end: 13, color: [255, 0, 0] }]),
    },
    { reason: "page does not exist" },
  ]);
});

test("a picture is turned, moved with its clip and drawn alone; a preview shows that, or leaves it out", async () => {
  const source = await pdfOf(["text"], async ([page], document) => {
    const name = page.node.newXObject("Image", (await document.embedPng(pngOf(255, 0, 0))).ref);
    // The clip is one point narrower than the picture. If it stayed behind at the old place, the
    // moved picture would not show at all.
    const clipped = `q 100 100 99 50 re W n 100 0 0 50 100 100 cm ${name} Do Q`;
    page.node.addContentStream(document.context.register(document.context.stream(clipped)));
  });
  // About a point off the real place, [100, 100, 200, 150], so the picture has to be found with
  // some tolerance. The target is 50 by 100, since a quarter turn swaps width and height.
  const oldRect: PdfRect = [101, 99, 200, 150];
  const imageEdits: PdfImageEdit[] = [
    {
      kind: "transformImage",
      pageIndex: 0,
      oldRect,
      rect: [300, 300, 350, 400],
      quarterTurns: -1,
      layer: "belowText",
    },
  ];
  const bytes = await saved(source, { imageEdits });
  expect(await listPageImages(bytes)).toEqual([
    { pageIndex: 0, rect: near(300, 300, 350, 400), aboveText: false },
  ]);
  expect(await colourAt(bytes, 325, 250)).toEqual([255, 0, 0]);

  const widthAt = async (scale: number) =>
    (await decodePicture((await renderImagePng(source, 0, oldRect, scale)) ?? "")).width;
  // The picture is 100 points wide: a scale of 3 gives 300 pixels, and a scale of 50 would give
  // 5000 but is held at 2400.
  expect([await widthAt(3), await widthAt(50)]).toEqual([300, 2400]);
  const part = { pageIndex: 0, excludeRects: [], pxWidth: 300, rotate: 0 };
  const clip = { x: 90, y: 190, width: 300, height: 320 };
  expect(await renderPagePreviewPng(source, { ...part, clip, imageEdits })).toBe(
    await renderPagePreviewPng(bytes, { ...part, clip }),
  );
  // The clip, from 460 to 470 below the top, lies wholly inside the picture at its old place.
  const preview = (excludeRects: PdfRect[], pxWidth = 2) =>
    renderPagePreviewPng(source, {
      pageIndex: 0,
      excludeRects,
      clip: { x: 120, y: 460, width: 20, height: 10 },
      pxWidth,
      rotate: 0,
    });
  const blueOf = async (png: string | null) => (await decodePicture(png ?? "")).bgra[0];
  // The first byte of a pixel is blue: 0 on the red picture, 255 on the white page that shows once
  // the picture is left out. A width of 1e9 pixels is refused with null.
  expect([
    await blueOf(await preview([])),
    await blueOf(await preview([oldRect])),
    await preview([], 1e9),
  ]).toEqual([0, 255, null]);
});

test("a signature stands upright on a turned page", async () => {
  const turned = await pdfOf([""], ([page]) => page.setRotation(degrees(90)));
  const bytes = await saved(turned, {
    drawings: [
      {
        kind: "image",
        pageIndex: 0,
        rect: [10, 10, 30, 50],
        image: new Uint8Array(pngOf(0, 0, 0)),
      },
    ],
  });
  // The matrix sends the width of the picture up the page, 40 points, and its height to the left,
  // 20 points. On a page turned by 90, up is to the right for the reader, so the picture looks
  // upright.
  expect(appearanceOf((await annotationsOf(bytes))[0])).toBe("q 0 40 -20 0 20 0 cm /Im0 Do Q");
});

/**
 * `satisfies` checks the fields against the type but lets `origin` stay a pair and `color` a
 * triple, so they still fit when the object is spread into an insert.
 */
const newText = {
  origin: [9, 9],
  text: "new",
  fontSize: 9,
  color: [0, 0, 0],
} satisfies Partial<PdfTextInsert>;

test("where a page's own text cannot change without harm, that is known at once; new things can still be added", async () => {
  const source = await inkedPdf("one");
  const textEdits = [edit("one", "oné")];
  expect(await obstacleTo(threeWords, { textEdits: [edit("one two three", "oné")] })).toBeNull();
  expect(await obstacleTo(source, { textEdits })).toMatchObject({ code: "PAGE_FIXED" });
  const added = (text: string) =>
    obstacleTo(source, { textInserts: [{ ...newText, text, pageIndex: 0 }] });
  expect([await added("Привет"), await added("مرحبا بكم")]).toMatchObject([
    null,
    { code: "NO_FONT" },
  ]);
  // Here the whole save fails, unlike with edits that cannot be placed, which are skipped. The
  // message counts pages from 1.
  await expect(apply(source, { textEdits })).rejects.toThrow(
    "pages=1: other parts of the page would change too",
  );
  const bytes = await saved(source, {
    textInserts: [{ ...newText, pageIndex: 0 }],
    imageEdits: [
      {
        kind: "insertImage",
        pageIndex: 0,
        rect: [300, 400, 350, 450],
        image: new Uint8Array(pngOf(0, 0, 255)),
      },
    ],
  });
  expect(await textsOf(bytes)).toEqual(["one new"]);
  // The first point is in the new picture, 425 above the bottom of the page. The second shows that
  // the ink near the foot of the page is still there.
  expect([await colourAt(bytes, 325, 175), await colourAt(bytes, 200, 598)]).toEqual([
    [0, 0, 255],
    [255, 0, 0],
  ]);
});

// The thing with the higher place is drawn on top. The picture covers the corner of the page where
// the text starts, so their order decides whether the text can be seen.
test.each([
  ["a label on a picture shows", 1, 0, false],
  ["a picture over a text covers it", 0, 1, true],
  ["without places, pictures are on top", undefined, undefined, true],
])("%s", async (_, place, picturePlace, aboveText) => {
  const rect: PdfRect = [0, 0, 50, 50];
  const image = new Uint8Array(pngOf(0, 0, 255));
  const bytes = await saved(await pdfOf([""]), {
    textInserts: [{ ...newText, pageIndex: 0, place }],
    imageEdits: [{ kind: "insertImage", pageIndex: 0, rect, image, place: picturePlace }],
  });
  expect(await listPageImages(bytes)).toMatchObject([{ aboveText }]);
});

test("a word is corrected beside a formula, whose signs its file draws in any order", async () => {
  const formula = await pdfOf(["Find"], ([page]) => {
    // The "^" is drawn first though it stands above "AB", and it lies inside the rectangle of the
    // edit without being part of its old text. Neither that nor the raised "2", which begins just
    // where the rectangle ends, may block the correction.
    for (const [text, x, y = 500, size = 12] of [
      ["^", 85, 506],
      ["AB", 80],
      ["=", 100],
      ["9", 110],
      ["2", 117, 504, 9],
    ] as const)
      page.drawText(text, { x, y, size });
  });
  const rect: PdfRect = [48, 496, 117, 512];
  const textEdits = [edit("Find AB = 9", "Name AB = 9", { rect })];
  expect(await obstacleTo(formula, { textEdits })).toBeNull();
});

test("a word is corrected in the size of its own part of the line", async () => {
  const source = await pdfOf(["= 4. "], ([page]) => {
    page.drawText("Find them all", { x: 75, y: 500, size: 18 });
  });
  const rect: PdfRect = [48, 494, 190, 518];
  const bytes = await saved(source, {
    textEdits: [edit("= 4. Find them all", "= 4. Find Hải", { rect })],
  });
  const [, changed] = await textObjectsOf(bytes);
  expect(changed?.text).toBe("Find Hải");
  // Letters of 12 points, the size of the part before, would stay well below 12.6 points in
  // height.
  expect(changed && changed.bounds[3] - changed.bounds[1]).toBeGreaterThan(0.7 * 18);
});

test("a page stays when its font mixes codes of one byte and of two", async () => {
  const source = await pdfOf(["one"], ([{ node }], { context }) => {
    // One byte for the code 20, two for 0000 to 19ff. The edit is of "one", which uses another
    // font, yet the page as a whole counts as fixed, because changing any of its text means
    // writing its content anew.
    const spaces = "2 begincodespacerange <20> <20> <0000> <19ff> endcodespacerange";
    const DescendantFonts = [{ Type: "Font", Subtype: "CIDFontType2", BaseFont: "F" }];
    const Encoding = context.register(context.stream(spaces));
    const font = { Type: "Font", Subtype: "Type0", BaseFont: "F", Encoding, DescendantFonts };
    const name = node.newFontDictionary("F", context.register(context.obj(font)));
    const line = `BT ${name} 12 Tf 50 400 Td <20> Tj ET`;
    node.addContentStream(context.register(context.stream(line)));
  });
  const obstacle = await obstacleTo(source, { textEdits: [edit("one", "oné")] });
  expect(obstacle).toMatchObject({ code: "PAGE_FIXED" });
});

test("what is added to a page does not show on another that shares its content", async () => {
  const source = await pdfOf(["one", ""], ([first, second], { context }) => {
    const shared = context.register(first.node.Contents() as PDFArray);
    // Both pages point to the same array of content, so adding to it in place would put the new
    // text on both. The first page needs a content of its own before anything is added.
    for (const page of [first, second]) page?.node.set(nameOf("Contents"), shared);
    second?.node.set(nameOf("Resources"), first.node.Resources() as PDFDict);
  });
  const textInserts = [{ ...newText, pageIndex: 0 }];
  expect(await textsOf(await saved(source, { textInserts }))).toEqual(["one new", "one"]);
});

test.each([
  [12, []],
  [60, [{ pageIndex: 0, reason: 'replacement text in another size ("new")' }]],
])(
  "a corrected word that was %i points high is looked for in that size",
  async (fontSize, issues) => {
    const corrected = await pdfOf(["new"]);
    // The check runs on a file that already holds the corrected word, and `document` is the handle
    // that the engine gives for it. The word is 12 points high, so an old size of 60 is reported.
    const look = (document: number) =>
      verifyTextEdits(document, [edit("old", "new", { fontSize })]);
    expect(await withDocument(corrected, look)).toEqual(issues);
  },
);

test("a save fails when a new text cannot be read back", async () => {
  const source = await pdfOf(["a", "b"]);
  // The engine has to be loaded before it can be spied on in the next step.
  await textsOf(source);
  // The first two calls answer 0, which means no text; later ones reach the real function again.
  vi.spyOn(engine, "FPDFTextObj_GetText").mockReturnValueOnce(0).mockReturnValueOnce(0);
  // The text goes on the second page of the source, which the new order puts first. The error says
  // `pages=1`, so it counts in the saved file and not in the source.
  const textInserts = [{ ...newText, pageIndex: 1 }];
  await expect(apply(source, { textInserts, pageOrder: [1, 0] })).rejects.toThrow(
    'save-verify-failed pages=1: replacement text missing from saved output ("new"); the file was not written',
  );
});

test.each(["", "password"])("a file protected with %j is not changed", async password => {
  // One edit is of the page and one of its text, and both must be refused with an error and not
  // merely listed as skipped.
  const source = await protectedPdf(threeWords, password);
  await expect(apply(source, { rotations: [{ pageIndex: 0, delta: 90 }] })).rejects.toThrow(
    "protected",
  );
  await expect(apply(source, { textEdits: [edit("one two three", "x")] })).rejects.toThrow(
    "protected",
  );
});

test("an engine that broke off is not used again", async () => {
  await textsOf(threeWords);
  const broken = engine;
  // An impossible pointer makes the engine read outside its memory and break off, after which its
  // state cannot be relied on.
  await expect(withDocument(threeWords, () => engine.FPDFPage_CountObjects(-16))).rejects.toThrow(
    "out of bounds",
  );
  expect(await textsOf(threeWords)).toEqual(["one two three"]);
  // `engine` is a live binding of its module, so it now names the new instance, while `broken`
  // still holds the old one.
  expect(engine === broken).toBe(false);
});
