/** What a page shows: its letters, what was typed onto it, and what is drawn. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { sum } from "../../common/values.ts";
import { type OpenPage, withDocument, withPage } from "../engine/documents.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine } from "../engine/pdfium.ts";
import { boundsOf } from "../geometry.ts";
import { type Character, charactersOf, heightOf, placeAfter, sizeOf } from "./characters.ts";
import { type Entry, takeEntries, withForm } from "./entries.ts";
import { withFractions } from "./fractions.ts";
import { withHeights } from "./heights.ts";
import { isSeen, shownArea } from "./sight.ts";
import { type Drawn, drawnOn } from "./strokes.ts";

/** A page as it is shown, or, when its text lies on its side then, as that runs. */
export interface PageContent {
  /** In points. */
  readonly width: number;
  readonly height: number;
  /** By how many quarter turns, to the right, it was turned for that. */
  readonly turned: number;
  /** From a place of the page, as its file has it, to the same place here. */
  readonly placeOf: (x: number, y: number) => readonly [x: number, y: number];
  /** With fractions on one line, and raised and lowered letters written as such. */
  readonly characters: readonly Character[];
  /** How many of them, at the end, were typed or stamped onto the page. */
  readonly typed: number;
  readonly notes: readonly Entry[];
  readonly drawn: Drawn;
}

const forDisplay = 0;
const hasChanged = 1;

export interface OpenPages {
  readonly count: number;
  /** Undefined for a page that cannot be loaded. */
  read(index: number): Promise<PageContent | undefined>;
}

/** Lends the pages of a file. The error for one that wants a password has the code "password". */
export function withPages<T>(
  file: PdfFile,
  password: string | undefined,
  use: (pages: OpenPages) => Promise<T>,
): Promise<T> {
  const read = (document: number) =>
    withForm(document, form =>
      use({
        count: engine.FPDF_GetPageCount(document),
        read: index => readPage(document, index, form),
      }),
    );
  return withDocument(file, read, password);
}

/** Whether pictures cover most of it. */
export function isScan({ width, height, drawn }: PageContent): boolean {
  const areaOf = ([x0, y0, x1, y1]: PdfRect) =>
    Math.min(x1 - x0, width) * Math.min(y1 - y0, height);
  return sum(drawn.pictures.map(areaOf)) > 0.5 * width * height;
}

/** What is read of a form is taken off its page. */
async function readPage(
  document: number,
  index: number,
  form: number,
): Promise<PageContent | undefined> {
  const read = await withPage(document, index, async open => {
    const area = shownArea(open.page);
    const own = await contentOf(open, area);
    const entries = entriesOn(open, form, own, area);
    // Stamps and signatures say what they do only as drawings, which must become a part of the page to be read.
    const isStamped = engine.FPDFPage_Flatten(open.page, forDisplay) === hasChanged;
    return { area, entries, own, isStamped };
  });
  if (!read) return undefined;
  const { area, entries, own, isStamped } = read;
  const page =
    (isStamped && (await withPage(document, index, open => contentOf(open, area, own.turned)))) ||
    own;
  const count = own.characters.length;
  const { letters, across } = withFractions(page.characters.slice(0, count), page.drawn);
  const typed = Map.groupBy(entries, ({ kind }) => kind);
  const characters = withTexts(
    [...withHeights(letters), ...page.characters.slice(count)],
    typed.get("entry") ?? [],
  );
  return {
    ...page,
    drawn: { ...page.drawn, across },
    characters,
    typed: characters.length - letters.length,
    notes: typed.get("note") ?? [],
  };
}

async function contentOf({ page }: OpenPage, area: PdfRect, wanted?: number) {
  const shown = engine.FPDFPage_GetRotation(page);
  const asShown = await charactersOf(page, shown, area);
  const turned = wanted ?? turnsToRead(asShown);
  const quarters = shown + turned;
  const sides = [engine.FPDF_GetPageWidthF(page), engine.FPDF_GetPageHeightF(page)];
  const [width = 0, height = 0] = turned % 2 ? sides.reverse() : sides;
  const characters = turned ? await charactersUpright(page, quarters, area) : asShown;
  const placeOf = placeAfter(quarters);
  return { width, height, turned, placeOf, characters, drawn: drawnOn(page, quarters, area) };
}

/** The engine finds lines and blanks by how the page lies. */
async function charactersUpright(
  page: number,
  quarters: number,
  area: PdfRect,
): Promise<Character[]> {
  const shown = engine.FPDFPage_GetRotation(page);
  engine.FPDFPage_SetRotation(page, quarters % 4);
  try {
    return await charactersOf(page, quarters, area);
  } finally {
    engine.FPDFPage_SetRotation(page, shown);
  }
}

/** The quarter turns after which most of the text runs from left to right. */
function turnsToRead(characters: readonly Character[]): number {
  const counts = [0, 0, 0, 0];
  for (const { angle } of characters) {
    const turns = (angle / 90 + 4) % 4;
    if (turns in counts) counts[turns] = (counts[turns] ?? 0) + 1;
  }
  const most = counts.findIndex(count => count > characters.length / 2);
  return Math.max(0, most);
}

function entriesOn(
  { page }: OpenPage,
  form: number,
  content: Pick<PageContent, "placeOf">,
  area: PdfRect,
): Entry[] {
  return takeEntries(page, form)
    .filter(({ box }) => isSeen(box, area))
    .map(entry => ({ ...entry, box: boxHere(entry.box, content) }));
}

/** A box of the file, as it lies once the page is read. */
export function boxHere(
  [x0, y0, x1, y1]: PdfRect,
  { placeOf }: Pick<PageContent, "placeOf">,
): PdfRect {
  return boundsOf([...placeOf(x0, y0), ...placeOf(x1, y1)]);
}

/** Adds texts that are placed by their boxes, each as one letter on the line beside which it stands. */
export function withTexts(
  characters: readonly Character[],
  texts: readonly (Pick<Character, "text" | "isSign"> & { readonly box: PdfRect })[],
): Character[] {
  const placed = texts.map(({ text, box, isSign }, place): Character => {
    const line = neighbourOf(box, characters);
    const size = line ? sizeOf(line) : Math.min(heightOf(box), usualSize);
    const baseline = line?.baseline ?? box[1] + size / 4;
    return {
      text: text.normalize(),
      index: characters.length + place,
      box: [box[0], baseline - size / 4, box[2], baseline + (3 * size) / 4],
      start: box[0],
      end: box[2],
      baseline,
      angle: 0,
      source: -1 - place,
      isAfterBlank: true,
      isAfterGap: false,
      isBeforeBlank: true,
      isSign,
    };
  });
  return [...characters, ...placed];
}

const usualSize = 12;

/** The nearest letter at the same height. */
function neighbourOf([x0, y0, x1, y1]: PdfRect, characters: readonly Character[]) {
  const middle = (y0 + y1) / 2;
  let [nearest, least] = [undefined as Character | undefined, Number.POSITIVE_INFINITY];
  for (const character of characters) {
    const [left, bottom, right, top] = character.box;
    const distance = Math.max(left - x1, x0 - right, 0);
    if (character.angle || middle < bottom || middle > top || distance >= least) continue;
    [nearest, least] = [character, distance];
  }
  return nearest;
}
