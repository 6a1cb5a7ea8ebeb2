/** Copying and pasting: with formulas and formats inside the workbook, as a table of texts with other programs. */

import { base64Of } from "../../../../main/common/base64.ts";
import { joinDelimited } from "../../../../main/common/delimited.ts";
import { type DecimalMarks, decimalMarksOf } from "../../../../main/common/typed-numbers.ts";
import { isDay } from "../../../../main/workbook/cells/shown.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { pictureCount } from "../../common/copied/content.ts";
import { tellLost } from "../../common/copied/lost.ts";
import { tellNotesLeft, withoutNotes } from "../../common/copied/notes.ts";
import { readWords } from "../../common/copied/read-html.ts";
import { rowsCopied, tableIn } from "../../common/copied-table.ts";
import { notices, textsOf } from "../../common/index.ts";
import { filled } from "../../common/language.ts";
import { withUsualSigns } from "../../common/named-signs.ts";
import { copyDrawing, forgetDrawing, isDrawing, pasteDrawing } from "../drawings/copying.ts";
import { addPicture, selectedVisual } from "../drawings/edits.ts";
import type { Session } from "../session.ts";
import { type CopiedLinks, linksCopied, linksIn, withLinksPasted } from "../workbook/cell-links.ts";
import { rowTexts } from "../workbook/cell-texts.ts";
import { boundedPart, isFilteredOut, loadCells, mapShown } from "../workbook/cells.ts";
import { layoutCopied, withCopiedLayout } from "../workbook/copied-layout.ts";
import { tablesCopied } from "../workbook/copied-tables.ts";
import { followedBlock } from "../workbook/following.ts";
import { isGeneral, mayBeClass } from "../workbook/input.ts";
import { pupilsIn } from "../workbook/lists/copied-list.ts";
import type { Book, Cell, CellRange, Sheet } from "../workbook/model.ts";
import { moveCells } from "../workbook/moving.ts";
import {
  endOf,
  heightOf,
  numbers,
  rangeAt,
  rangeBetween,
  sizeOf,
  startOf,
  widthOf,
} from "../workbook/ranges.ts";
import { restyled, styleAt } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";
import { typedCell } from "../workbook/typed-cell.ts";
import { requireValid } from "../workbook/validation.ts";
import {
  type Block,
  blockOf,
  obstaclesIn,
  putBlock,
  requireWritable,
} from "../workbook/writing.ts";
import { type CopiedCells, carriedCells, cellsBrought } from "./carried-cells.ts";
import { copiedHtml } from "./copied-html.ts";
import { type CellLook, inLook, withLooks } from "./copied-looks.ts";
import { exactNumbersIn } from "./exact-numbers.ts";
import { columnsOf } from "./geometry.ts";

/**
 * Each text stands in Vietnamese and in English. `tellLeft` fills in the count first and the cell
 * second, so both languages must keep that order.
 */
const texts = textsOf({
  tooManyLinks: [
    "Các ô vừa dán không có liên kết: một lần chỉ dán được 500 liên kết.",
    "The pasted cells have no links: only 500 links can be pasted at once.",
  ],
  resultsPasted: [
    "{count} công thức (như ở ô {cell}) đọc trang tính khác, tên hoặc bảng của bảng tính cũ, nên chỉ dán được kết quả.",
    "{count} formulas, as in {cell}, read another sheet, a name or a table of their own workbook: their results are pasted.",
  ],
  tooManyFormulas: [
    "Có quá nhiều ô, nên các công thức được dán thành kết quả. Hãy chép từng phần để giữ công thức.",
    "There are too many cells: the results of their formulas are pasted. Copy them in parts to keep the formulas.",
  ],
  rulesLeft: [
    "Có giới hạn nhập hoặc định dạng có điều kiện không dán được sang bảng tính này.",
    "Some limits or conditional formats could not be pasted into this workbook.",
  ],
  cutStays: [
    "Các ô đã cắt vẫn còn trong bảng tính cũ.",
    "The cells that were cut are still in their own workbook.",
  ],
});

/**
 * Counted after the selection is cut down to the part in use, so selecting a whole sheet does not
 * exceed it by itself.
 */
const MOST_COPIED = 1_000_000;

/**
 * Adds to the cells that travel in the HTML what has a meaning only on this page: the workbook and
 * sheet as they were, from which the block can be followed through later changes.
 */
interface Copied extends CopiedCells {
  /** By both it is known again on the clipboard. */
  readonly text: string;
  /**
   * Written into the HTML as `data-copy`, and new for every copy, even of the same cells.
   */
  readonly id: string;
  /** The workbook in which the block stands, and its sheet there. */
  readonly book: Book;
  readonly sheet: Sheet;
  readonly range: CellRange;
  /**
   * Apart from `isCut`, as copied cells are marked too.
   */
  readonly isMarked: boolean;
}

/**
 * One for the whole page, whichever workbook it came from. Pasting does not clear it, so the same
 * cells can be pasted again; only the next copy of cells replaces it.
 */
let copied: Copied | undefined;

/** The cells that were copied or cut, until their sheet changes. */
export function markedRange({ sheet }: Session): CellRange | undefined {
  // Compares the sheet objects and not their ids: a change gives a new object, and the mark is
  // gone without anyone removing it.
  return copied?.isMarked && copied.sheet === sheet ? copied.range : undefined;
}

/** What was cut counts as copied from now on. */
export function forgetMark(): void {
  // The block itself is kept, so it can still be pasted, but the source is then left alone.
  copied &&= { ...copied, isCut: false, isMarked: false };
}

/** What was copied from a workbook can still be pasted when its saved file has taken its place. */
export function keepCopied(saved: Book, reopened: Book): void {
  // No sheet in common means that the copy is from another workbook, which this save does not
  // touch.
  if (!copied?.book.sheets.some(({ id }) => reopened.sheets.some(sheet => sheet.id === id))) return;
  // The block is first brought to where it stands in the saved book, and only then is the book
  // exchanged. Later changes are followed from the reopened one, so the other order would lose
  // those made before the save.
  copied = { ...copied, block: blockNow(copied, saved), book: reopened };
}

/** Beyond a save, undo leads to a file in which nobody knows where the copied cells stand: their texts still tell them. */
function isFollowed({ book }: Copied, now: Book): boolean {
  // Without a common sheet the copy belongs to another workbook, where nothing has to be followed.
  // Otherwise both books must come from the same opened file.
  const isOther = !now.sheets.some(({ id }) => book.sheets.some(sheet => sheet.id === id));
  return isOther || book.file.sessionId === now.file.sessionId;
}

const blockNow = ({ block, sheet, book }: Copied, now: Book) =>
  followedBlock(block, sheet.id, book, now);

/** Copies what is selected: a drawing, or cells. */
export function copyTo(
  clipboard: DataTransfer,
  session: Session,
  isCut: boolean,
): void | Promise<void> {
  // Cells are copied before this returns. For a drawing the mark goes first, so that cells cut
  // earlier are no longer waiting to be moved.
  if (!selectedVisual(session)) return copyCells(clipboard, session, isCut);
  forgetMark();
  return copyDrawing(clipboard, session, isCut);
}

/** Cut cells stay until they are pasted. Rows that a filter hides are not copied, and nothing is cut around them. */
function copyCells(
  clipboard: DataTransfer,
  { book, sheet, selection }: Session,
  isCut: boolean,
): void {
  // The checks below come before anything is written, so a refused copy leaves the clipboard and
  // the cells copied earlier as they were.
  const range = boundedPart(sheet, selection.range);
  if (sizeOf(range) > MOST_COPIED) throw refusal("tooLarge");
  // Cells that have not been loaded would be copied as if they were empty.
  if (!sheet.shifted && !sheet.file.has(range)) throw refusal("loading");
  const { rows, ...block } = blockOf(sheet, range);
  // `rows` has only those that no filter hides. If some are missing, formulas, layout, pupils and
  // tables are left out below, since their places would no longer fit the block.
  const isWhole = rows.length === heightOf(range);
  if (isCut && !isWhole) throw refusal("hiddenRows");
  const texts = rows.map(row => rowTexts(book, sheet, range, row));
  // A single row loses its closing line break of two signs, so that one cell can be pasted into a
  // line of text elsewhere. Several rows keep theirs.
  const text = joinDelimited(texts, "\t").slice(0, rows.length === 1 ? -2 : undefined);
  const columns = columnsOf(book, sheet);
  // Blank cells still need some text, because pasting does nothing with an empty one.
  clipboard.setData("text/plain", text || "\n");
  const id = crypto.randomUUID();
  const layout = isWhole ? layoutCopied(book, sheet, selection.range, range) : undefined;
  const links = linksCopied(sheet, range, rows);
  // Turns formulas into their values while keeping the rest of each cell; called only when rows
  // are missing from the block.
  const results = () => block.cells.map(row => row.map(cell => ({ ...cell, formula: undefined })));
  const cells: CopiedCells = {
    block: {
      ...{ ...block, rows, cells: isWhole ? block.cells : results() },
      pupils: isWhole ? pupilsIn(book, sheet, range) : undefined,
      tables: isWhole ? tablesCopied(sheet, range) : undefined,
    },
    ...{ links, layout, isCut },
  };
  const html = copiedHtml(book, {
    ...{ cells: block.cells, texts, links, merges: layout?.merges ?? [] },
    widths: numbers(range.startColumn, range.endColumn).map(column => columns.size(column)),
    attributes: ` data-copy="${id}"${carriedCells(book, sheet, cells)}`,
  });
  clipboard.setData("text/html", html);
  // A drawing that was copied earlier must not be pasted in place of these cells.
  forgetDrawing();
  copied = { ...cells, text, id, book, sheet, range, isMarked: true };
}

export async function pasteFrom(
  data: DataTransfer,
  session: Session,
  what: "all" | "values" = "all",
): Promise<void> {
  // Told from the full data, as the notes are taken out in the next step. All texts are read
  // before the first await, since a browser lets a paste event's data be read only while the event
  // is handled.
  tellNotesLeft(data);
  const clipboard = withoutNotes(data);
  const [text, html] = [clipboard.getData("text/plain"), clipboard.getData("text/html")];
  if (isDrawing(html)) return pasteDrawing(session);
  // The cell that was clicked before is not marked now, and nobody would see what it loses.
  if (text && selectedVisual(session)) throw refusal("noCellSelected");
  const [file] = clipboard.files;
  const mediaType = (["image/png", "image/jpeg", "image/gif"] as const).find(
    type => type === file?.type,
  );
  // Text goes before a picture when the clipboard has both. A file that is none of the three
  // picture types is passed over silently.
  if (text) await pasteText(session, text, what, html);
  else if (file && mediaType)
    await addPicture(
      session,
      file.arrayBuffer().then(bytes => ({ mediaType, base64: base64Of(new Uint8Array(bytes)) })),
    );
}

export async function pasteText(
  session: Session,
  text: string,
  what: "all" | "values" = "all",
  html = "",
): Promise<void> {
  // There are three sources, tried in order: the block kept on this page, the cells carried in the
  // HTML of another one, and plain texts or a table. Only the first can move cells that were cut.
  const isOwn = copied && isSameCopy(copied, text, html) && isFollowed(copied, session.book);
  const own = isOwn ? copied : undefined;
  // "tooMany" leads on to pasting the texts, but is kept in `found`, so that `tellLeft` can say
  // why the formulas are missing.
  const found = own ? undefined : cellsBrought(session.book, html);
  const brought = found === "tooMany" ? undefined : found;
  const cells = own ?? brought;
  const table = cells ? undefined : tableIn(html);
  const theirs = withLooks(cells ? [] : rowsCopied(text, table, html), cells ? "" : html, !!table);
  const rows = cells?.block.cells ?? withUsualSigns(theirs.rows, html);
  // Taken before the first change is awaited, since the user may go elsewhere meanwhile; the last
  // line then leaves the selection alone.
  const isStillHere = session.noteHere();
  const range = targetOf(
    session,
    rows.length,
    rows.reduce((most, row) => Math.max(most, row.length), 1),
  );
  // Texts are typed in like input. A cut is moved only when everything is pasted; pasting its
  // values alone copies them and leaves the source as it is.
  if (!cells)
    await session.changeCells(
      typedRows(
        rows as string[][],
        table ? exactNumbersIn(table, rows as string[][]) : [],
        what === "all" ? theirs.looks : undefined,
      ),
      range,
    );
  else if (own?.isCut && what === "all") await pasteCut(session, own, range);
  else
    await session.changeCells((sheet, _, book) => {
      // The block is followed inside the change, with the book as it is at that moment, so that
      // rows put in since the copy shift what its formulas read.
      const block = own ? blockNow(own, book) : cells.block;
      const filled = putBlock(book, sheet, block, range, what);
      if (what !== "all") return filled;
      const linked = withLinksPasted(filled, cells.links, block.columns.length, range);
      return cells.layout ? withCopiedLayout(linked, cells.layout, range) : linked;
    }, range);
  const links = what === "all" ? (cells?.links ?? linksOf(theirs.looks)) : [];
  // Links were to be pasted and none has arrived, which happens when there are too many of them at
  // once.
  if (links.some(line => line.some(Boolean)) && linksIn(session.sheet, range).length === 0)
    notices.note(texts.tooManyLinks);
  if (what === "all") tellLeft(found, range);
  // Pictures within the HTML do not get into cells, so they are counted and told as lost.
  if (!cells && /<img\b/i.test(html)) {
    const { blocks, lost } = readWords(html);
    tellLost(lost + pictureCount(blocks));
  }
  if (isStillHere()) session.select(startOf(range), endOf(range), { reveal: false });
}

/** Tells what has stayed in the other workbook. */
function tellLeft(found: ReturnType<typeof cellsBrought>, { startRow, startColumn }: CellRange) {
  if (found === "tooMany") notices.note(texts.tooManyFormulas);
  if (!found || found === "tooMany") return;
  // `results` gives its place from the corner of the block: row 6 and column 2, pasted at A1, are
  // told as C7. Whatever applies is joined into one notice.
  const { results, lacksRules, isCut } = found;
  const told = [
    results &&
      filled(
        texts.resultsPasted,
        results.count,
        cellRef(startRow + results.row, startColumn + results.column),
      ),
    lacksRules && texts.rulesLeft,
    isCut && texts.cutStays,
  ].filter(Boolean);
  if (told.length > 0) notices.note(told.join(" "));
}

/** Texts are alike in many places: those that a workbook has copied say in which copy. */
function isSameCopy(own: Copied, text: string, html: string): boolean {
  // Line breaks may be changed on the way through the clipboard, so "A\r\nB\r\n" and "A\nB" count
  // as equal.
  const plain = (one: string) => one.replaceAll("\r", "").replace(/\n+$/, "");
  // Blank text is the same for every blank copy and needs the id as proof, as does any HTML that
  // names a copy. Without such HTML, equal texts are enough.
  const isNamed = !text.trim() || html.includes(" data-copy=");
  return plain(own.text) === plain(text) && (!isNamed || html.includes(own.id));
}

/** The selection, where what is pasted fits into it a whole number of times; else as many shown rows as that needs. */
function targetOf({ sheet, selection }: Session, height: number, width: number): CellRange {
  // With four shown rows selected, two copied lines fit twice and fill them all; with three they
  // do not fit, and only two shown rows from the start are taken.
  const range = boundedPart(sheet, selection.range);
  const isShown = (row: number) => !isFilteredOut(sheet, row);
  const shown = numbers(range.startRow, range.endRow).filter(isShown).length;
  if (shown && shown % height === 0 && widthOf(range) % width === 0) return range;
  // Counts down from the first row and passes over filtered ones: three lines from row 2, with
  // rows 3 and 5 hidden, end at row 6. Hidden columns are not passed over.
  let endRow = range.startRow - 1;
  for (let rest = height; rest > 0; ) if (isShown(++endRow)) rest--;
  return { ...rangeAt(startOf(range), 1, width), endRow };
}

const linksOf = (looks: readonly (readonly CellLook[])[]): CopiedLinks =>
  looks.map(line => line.map(({ link }) => link));

function typedRows(
  rows: readonly (readonly string[])[],
  exactNumbers: ReturnType<typeof exactNumbersIn>,
  /** Absent where values alone are pasted. */
  looks: readonly (readonly CellLook[])[] | undefined,
): Parameters<Session["changeCells"]>[0] {
  // What depends on the texts alone is worked out once here; what depends on the sheet waits for
  // the returned function, which is given the sheet at the time of the change.
  const width = rows.reduce((most, row) => Math.max(most, row.length), 1);
  const marks = numbers(0, width - 1).map(column => marksFor(rows, column));
  // A lone text is left to `typedCell`, which can look at its neighbours. The headings checked
  // below are normalized first, as "ngày" may arrive with its accents as separate signs.
  const isTable = rows.length * width > 1 || exactNumbers.length > 0;
  /** As in files, a day in a table has its year, but below a heading for days. */
  const mayHoldClasses = numbers(0, width - 1).map(
    column =>
      isTable && !rows.some(row => /^\s*(ngày|date)/i.test((row[column] ?? "").normalize())),
  );
  return (sheet, range, book) => {
    requireWritable(book, sheet, range);
    const obstacleAt = obstaclesIn(sheet, range);
    // `line` counts shown rows only, so no text is lost in a hidden one. The remainders repeat the
    // texts when the selection is several times their size.
    const filled = mapShown(sheet, range, (_, place, line) => {
      const column = (place.column - range.startColumn) % width;
      const exact = exactNumbers[line % rows.length]?.[column];
      const text = rows[line % rows.length]?.[column] ?? "";
      const isClass =
        mayHoldClasses[column] &&
        mayBeClass(text) &&
        !isDay(styleAt(book, sheet, place).numberFormat ?? "");
      // An exact number replaces the shown text and brings its format. Otherwise a class such as
      // 6/1 gets an apostrophe, which keeps it from becoming a day.
      const [input, numberFormat] = exact ?? [isClass ? `'${text.trim()}` : text];
      const typed = pastedCell(book, sheet, place, input, exact ? "," : marks[column]);
      // A format that the cell already has is kept; only a general one gives way, and none is
      // taken when values alone are pasted.
      const takesFormat = looks && numberFormat && isGeneral(styleAt(book, sheet, place));
      const formatted = takesFormat ? restyled(typed, { numberFormat }) : typed;
      const look = looks?.[line % rows.length]?.[column];
      const cell = look ? inLook(book, formatted, look) : formatted;
      const obstacle = obstacleAt(place, cell);
      // One text over many cells just skips those that cannot take it. Several texts are refused
      // together, as a gap among them might go unnoticed.
      if (obstacle && rows.length * width === 1) return undefined;
      if (obstacle) throw obstacle;
      requireValid(book, sheet, place, cell);
      return cell;
    });
    // Called even when no text has a link, which removes the old ones from these cells. Pasting
    // values alone leaves them.
    return looks ? withLinksPasted(filled, linksOf(looks), width, range) : filled;
  };
}

/**
 * What is pasted into a column tells by itself which marks begin its decimals. In a row amounts stand beside marks, so
 * points say nothing there: only the commas of 1,250,000 tell that others part thousands too.
 */
function marksFor(rows: readonly (readonly string[])[], column: number): DecimalMarks {
  const [row = [], next] = rows;
  // With more than one row the whole column decides: 8.5 above 7.125 makes that point a decimal
  // one as well.
  if (next) return decimalMarksOf(rows.map(row => row[column] ?? ""));
  // For 1,250,000 beside 45,500 and 7.125 neither sign begins decimals, which gives 45500 and
  // 7125. In other rows the comma does.
  return decimalMarksOf(row) === "." ? "" : ",";
}

function pastedCell(...[book, sheet, place, input, marks]: Parameters<typeof typedCell>): Cell {
  try {
    return typedCell(book, sheet, place, input, marks);
  } catch (error) {
    // Only a text that looks like a formula gets a second try, as a text; other errors go on to
    // the caller.
    if (!input.startsWith("=")) throw error;
    // Other programs' texts may begin with "=" and be no formula.
    return typedCell(book, sheet, place, `'${input}`);
  }
}

/** Refuses cells that have changed since they were cut. */
async function pasteCut(session: Session, cut: Copied, target: CellRange): Promise<void> {
  // Changes the whole book, because formulas on other sheets and names may read the cells that
  // move.
  await session.changeBook(async (book, sheet) => {
    const source = book.sheets.find(({ id }) => id === cut.sheet.id);
    const block = blockNow(cut, book);
    const [first, last] = [
      { row: block.rows[0] ?? 0, column: block.columns[0] ?? 0 },
      { row: block.rows.at(-1) ?? 0, column: block.columns.at(-1) ?? 0 },
    ];
    const range = rangeBetween(first, last);
    // Compares formulas, or values where there are none, so a new colour since the cut does not
    // hinder the move.
    const contents = ({ cells }: Block) =>
      JSON.stringify(cells.map(row => row.map(cell => cell.formula ?? cell.value)));
    // The current cells must be loaded before they are compared, or missing ones would pass for
    // changed ones.
    if (source) await loadCells(source, range);
    if (!source || contents(blockOf(source, range)) !== contents(block))
      throw refusal("cutChanged");
    // Only the start of the target counts: cut cells are moved once, even into a larger selection.
    return moveCells(book, { sheet: source, range }, startOf(target), sheet);
  });
  // Reached only after the move has succeeded. From then on the same cells are pasted as a copy,
  // and a refused move can be tried again.
  forgetMark();
}
