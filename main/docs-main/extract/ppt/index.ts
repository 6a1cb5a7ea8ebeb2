/**
 * PowerPoint's older, binary format. Saves add to the end of its one stream, so only the directory of the last save
 * tells which records still count.
 */
import { openCompoundFile } from "../../../common/compound-file.ts";
import { fontOfLetters, oldFontsOf } from "../../../common/fonts/vietnamese-fonts.ts";
import { mark } from "../../../common/told/marks.ts";
import { toldLines } from "../../../deck/told/index.ts";
import { slidesAsText, type ToldPage } from "../slides.ts";
import { elementsIn, type SlideParts, textElement } from "./drawing.ts";
import { childrenOf, find, findAll, type PptRecord, recordAt, types } from "./records.ts";
import { type PptText, paragraphsOf, textsIn, textsOf } from "./text.ts";

const ENCRYPTED_MARK = 0xf3d1c4df;
const hiddenFlag = 4;

/** Which of the document's lists. */
const lists = { slides: 0, notes: 2, edgesOfSlides: 3 };

/** What every slide says, in the order in which they are shown. */
export function legacyPptToText(bytes: Buffer): string {
  const [user, stream] = ["Current User", "PowerPoint Document"].map(openCompoundFile(bytes));
  if (!user?.length || !stream?.length) throw damaged();
  // Before PowerPoint 97 it was no record, and told nothing of the last save.
  if (user.readUInt16LE(2) !== types.currentUser) {
    throw new Error("The presentation is older than PowerPoint 97.");
  }
  if (user.readUInt32LE(12) === ENCRYPTED_MARK) {
    throw new Error("The presentation is protected by a password.");
  }
  const { documentId, offsets } = readDirectory(stream, user.readUInt32LE(16));
  const stored = (id: number) => recordAt(stream, offsets.get(id) ?? stream.length);
  const document = stored(documentId);
  const slides = listedIn(document, lists.slides);
  const allTexts = slides.flatMap(({ id, texts }) => [
    ...texts,
    ...findAll(stored(id), types.textBox).flatMap(textsIn),
  ]);
  const fonts = fontsOfLetters(fontsOf(document), allTexts);
  const ofAll = { fonts, formulas: formulasOf(document) };
  const firstNumber = find(document, types.documentInfo)?.body.readUInt16LE(32) ?? 1;
  const notes = new Map(listedIn(document, lists.notes).map(({ slideId, id }) => [slideId, id]));

  const pages = slides.map(({ id, slideId, texts }, i): ToldPage => {
    const slide = stored(id);
    const common = { ...ofAll, filledIn: filledInOn(firstNumber + i) };
    const numbers = outlineNumbers(document, slideId);
    const outline = texts.map(text => ({ ...text, numbers: numbers.get(text.kind) }));
    const notesId = notes.get(find(slide, types.slideInfo)?.body.readUInt32LE(16) ?? 0);
    const flags = find(slide, types.showInfo)?.body.readUInt16LE(10) ?? 0;
    return {
      number: i + 1,
      text: [wordsOf(slide, { ...common, outline }), ...pageEdgesOf(slide, document)]
        .filter(Boolean)
        .join("\n"),
      isHidden: (flags & hiddenFlag) !== 0,
      notes: notesId === undefined ? "" : notesIn(stored(notesId), common),
      comments: findAll(slide, types.comment).map(comment =>
        [0, 1].map(part => stringIn(comment, part)).join(": "),
      ),
    };
  });
  return slidesAsText(pages);
}

/** The edges of a page are told by themselves, and a date of today by no file. */
const filledInOn = (slideNumber: number): ReadonlyMap<number, string> =>
  new Map([
    [types.slideNumber, String(slideNumber)],
    ...[types.date, types.writtenDate].map(type => [type, mark("date")] as const),
    ...[types.dateOfEdge, types.header, types.footer].map(type => [type, ""] as const),
  ]);

function wordsOf(slide: PptRecord, parts: SlideParts): string {
  const shown = new Set(findAll(slide, types.textReference).map(({ body }) => body.readUInt32LE()));
  const others = parts.outline.filter((_, i) => !shown.has(i));
  const drawing = find(slide, types.group);
  return toldLines([
    ...[...others, ...textsIn(slide)].map(text => textElement(text, parts)),
    ...(drawing ? elementsIn(drawing, parts) : []),
  ]);
}

/** The date and the footer that a slide shows: its own, or those of all slides. */
function pageEdgesOf(slide: PptRecord, document: PptRecord): string[] {
  const ofAll = childrenOf(document).find(
    ({ type, instance }) => type === types.pageEdges && instance === lists.edgesOfSlides,
  );
  const edges = find(slide, types.pageEdges) ?? ofAll;
  const flags = (edges && find(edges, types.pageEdgeFlags)?.body.readUInt16LE(2)) ?? 0;
  const [hasOwnDate, hasFooter] = [flags & 4, flags & 0x20];
  return edges
    ? [hasOwnDate && stringIn(edges, 0), hasFooter && stringIn(edges, 2)].filter(
        text => typeof text === "string",
      )
    : [];
}

const stringIn = (record: PptRecord, part: number): string =>
  childrenOf(record)
    .find(({ type, instance }) => type === types.text && instance === part)
    ?.body.toString("utf16le") ?? "";

/** All that the page says beside its slide. A star alone stands for its date, its number or what is on each page. */
function notesIn(page: PptRecord, common: Omit<SlideParts, "outline">): string {
  const texts = findAll(page, types.textBox).flatMap(textsIn);
  const parts = { ...common, outline: [] };
  return toldLines(
    texts.filter(({ text }) => text.trim() !== "*").map(text => textElement(text, parts)),
  );
}

/** The slides or pages of notes in one of the document's lists, each with the texts of its placeholders. */
function listedIn(document: PptRecord, instance: number) {
  const list = childrenOf(document).find(
    record => record.type === types.slideList && record.instance === instance,
  );
  const slides: { id: number; slideId: number; records: PptRecord[] }[] = [];
  for (const record of list ? childrenOf(list) : []) {
    const { type, body } = record;
    if (type !== types.slidePersist) slides.at(-1)?.records.push(record);
    else {
      const slideId = body.length >= 16 ? body.readUInt32LE(12) : -1;
      slides.push({ id: body.readUInt32LE(), slideId, records: [] });
    }
  }
  return slides.map(({ records, ...slide }) => ({ ...slide, texts: textsOf(records) }));
}

/** The numbers of placeholders, by the kind of their text. */
function outlineNumbers(document: PptRecord, slideId: number): Map<number, Buffer> {
  const numbers = new Map<number, Buffer>();
  let kind = -1;
  for (const { type, body } of findAll(document, types.outlineNumbers).flatMap(childrenOf)) {
    if (type === types.outlinePlace)
      kind = body.readUInt32LE() === slideId ? body.readUInt32LE(4) : -1;
    else if (type === types.textNumbers && kind >= 0) numbers.set(kind, body);
  }
  return numbers;
}

function fontsOf(document: PptRecord): Map<number, string> {
  return new Map(
    findAll(document, types.fontName).map(({ instance, body }) => {
      const [name = ""] = body.toString("utf16le", 0, 64).split("\0");
      return [instance, name];
    }),
  );
}

/** Fonts by their numbers, as the letters of some texts are to be read. */
function fontsOfLetters(
  fonts: ReadonlyMap<number, string>,
  texts: readonly PptText[],
): Map<number, string> {
  const runs = texts
    .flatMap(text => paragraphsOf(text, { fonts, filledIn: new Map() }))
    .flatMap(paragraph => paragraph.runs);
  const oldFonts = oldFontsOf(runs.map(({ fontFamily = "", text }) => [fontFamily, text]));
  return new Map(Array.from(fonts, ([id, name]) => [id, fontOfLetters(name, oldFonts)]));
}

function formulasOf(document: PptRecord): Set<number> {
  const isFormula = (object: PptRecord) =>
    findAll(object, types.text).some(({ body }) =>
      /^(Equation|MathType)\b/.test(body.toString("utf16le")),
    );
  return new Set(
    findAll(document, types.object)
      .filter(isFormula)
      .flatMap(object => find(object, types.objectInfo)?.body.readUInt32LE(8) ?? []),
  );
}

/** Where each stored object lies. The saves are walked from the last to the first, and the newest place counts. */
function readDirectory(stream: Buffer, lastEdit: number) {
  const offsets = new Map<number, number>();
  const visited = new Set<number>();
  for (let at = lastEdit; at !== 0 && !visited.has(at); ) {
    visited.add(at);
    const edit = recordAt(stream, at);
    if (edit.type !== types.userEdit) throw damaged();
    const { body } = recordAt(stream, edit.body.readUInt32LE(12));
    for (let i = 0; i < body.length; ) {
      const run = body.readUInt32LE(i);
      const [first, count] = [run & 0xfffff, run >>> 20];
      i += 4;
      for (let id = first; id < first + count; id++, i += 4) {
        if (!offsets.has(id)) offsets.set(id, body.readUInt32LE(i));
      }
    }
    at = edit.body.readUInt32LE(8);
  }
  return { documentId: recordAt(stream, lastEdit).body.readUInt32LE(16), offsets };
}

function damaged(): Error {
  return new Error("The presentation is damaged, or older than PowerPoint 97.");
}
