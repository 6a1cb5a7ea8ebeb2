/*
 * Turns the XML of a sheet's rows into cell and row records, finding start tags with one global
 * regular expression instead of building a tree. For each cell the scan works out its place, fills
 * it from the text up to its end tag and moves the expression past that text. The current position
 * and the shared formulas outlive a call, so the stretches of a sheet must go through one scanner
 * in the order of the file. Shared texts come last, in one request per stretch; until then such a
 * cell holds the number of its text.
 */
import { flag, isTrue } from "../../../main/common/values.ts";
import { decodeXml } from "../../../main/common/xml/tags.ts";
import type { CellData, CellValue, RowMeta } from "../../../main/workbook/records/index.ts";
import { columnIndex, lastColumn, lastRow } from "../../../main/workbook/references/a1.ts";
import { translateFormula } from "../../../main/workbook/references/formula.ts";
import { typedFormula } from "../../../main/workbook/references/stored-formula.ts";
import { dayLength, serialEpoch } from "../../../main/workbook/worksheet/serial-dates.ts";
import type { Palette } from "../book/colors.ts";
import { type CellText, decodeText, joinRuns, readText, type SharedTexts } from "../book/texts.ts";
import { numberIn, rangeOf, wholeIn } from "../package/xml.ts";

/** What the cells of a sheet refer to in their workbook. */
export interface CellContext {
  readonly palette: Palette;
  readonly texts: SharedTexts;
  readonly styleCount: number;
  readonly date1904: boolean;
}

/** What a stretch of rows holds. */
export interface Scanned {
  readonly cells: CellData[];
  readonly rows: RowMeta[];
  /** The cells whose value is described elsewhere, such as a picture, with the number of that description. */
  readonly described: [CellData, number][];
}

/**
 * The start tag of a row or cell. Nearly all cells are written in the first form, and are read by it several times
 * faster than by any parser. Groups: letters, digits, style, type, "/"; or name and attributes.
 */
const startTag =
  /<c r="([A-Z]{1,3})(\d+)"(?: s="(\d+)")?(?: t="(\w+)")?(\/?)>|<(row|c)(?=[\s/>])([^>]*)>/g;
/**
 * Group 1 holds the attributes and group 2 the text, which stays undefined for an empty element,
 * such as one that only points at a shared formula.
 */
const formulaElement = /<f(\s[^>]*?)?(?:\/>|>(.*?)<\/f\s*>)/s;
const valueElement = /<v(?:\s[^>]*)?>(.*?)<\/v\s*>/s;
const inlineElement = /<is(?:\s[^>]*)?>(.*)<\/is\s*>/s;

type Attributes = Record<string, string | undefined>;

function attributesOf(tag = ""): Attributes {
  const attributes: Attributes = {};
  // Only the group of the quotes in use is set, and an empty value stays an empty string. Entities
  // in values are not decoded.
  for (const [, name = "", double, single] of tag.matchAll(/(\S+?)\s*=\s*(?:"([^"]*)"|'([^']*)')/g))
    attributes[name] = double ?? single;
  return attributes;
}

/**
 * Ampersands inside a CDATA section are escaped because the text is decoded afterwards: a literal
 * "&lt;" in a section becomes "&amp;lt;", which decoding turns back into "&lt;".
 */
const withoutSections = (raw: string) =>
  raw.includes("<")
    ? raw.replace(/<!\[CDATA\[(.*?)]]>/gs, (_, text) => text.replaceAll("&", "&amp;"))
    : raw;

/** Reads the rows of one sheet, stretch after stretch. */
export class RowScanner {
  readonly #context: CellContext;
  /**
   * By shared index, the cell that carries the formula's text. The cell is kept rather than the
   * text because its row and column are needed to shift the formula, and the cells that use it may
   * come in a later stretch.
   */
  readonly #sharedFormulas = new Map<string | undefined, CellData>();
  /**
   * Zero-based place of the last row and cell met; -1 stands before the first.
   */
  #row = -1;
  #column = -1;

  constructor(context: CellContext) {
    this.#context = context;
  }

  async scan(xml: string): Promise<Scanned> {
    const scanned: Scanned = { cells: [], rows: [], described: [] };
    const shared: CellData[] = [];
    // The expression belongs to the module and remembers its position, so each scan sets it back.
    // The loop must stay free of awaits, or another scan could move the position midway.
    startTag.lastIndex = 0;
    for (let tag = startTag.exec(xml); tag; tag = startTag.exec(xml)) {
      const attributes = tag[6] ? attributesOf(tag[7]) : undefined;
      if (attributes && tag[6] === "row") {
        this.#enterRow(attributes, scanned.rows);
        continue;
      }
      const cell = attributes
        ? this.#cellOf(attributes)
        : this.#cellAt(Number(tag[2]) - 1, columnIndex(tag[1] as string), tag[3]);
      const type = attributes ? attributes.t : tag[4];
      if (!tag[0].endsWith("/>")) {
        // Jumping to the end tag keeps the search from looking for rows or cells inside the
        // content.
        const end = endOfCell(xml, startTag.lastIndex);
        this.#fill(cell, type, xml.slice(startTag.lastIndex, end));
        startTag.lastIndex = end;
      }
      // Tested only after the content is read, so that the search has moved on and a shared
      // formula is remembered even if its first cell is dropped. A reference such as "A0" gives
      // row -1.
      if (cell.row < 0 || cell.row > lastRow || cell.column > lastColumn) continue;
      if (type === "s" && typeof cell.value === "number") shared.push(cell);
      if (attributes?.vm) scanned.described.push([cell, Number(attributes.vm)]);
      // A cell with neither value, formula nor style is left out; style 0 counts as a style. The
      // same object may also stand in the described list, so a later change to it shows in both.
      if (cell.value !== null || cell.formula || cell.styleIndex !== undefined)
        scanned.cells.push(cell);
    }
    // Without shared texts this is -1. A spread into Math.max could exceed the number of arguments
    // a call can take.
    const highest = shared.reduce((most, cell) => Math.max(most, cell.value as number), -1);
    const texts = await this.#context.texts.through(highest);
    for (const cell of shared) setText(cell, texts[cell.value as number] ?? "");
    return scanned;
  }

  #enterRow(attributes: Attributes, rows: RowMeta[]): void {
    // r="5" gives row 4. A row without a number follows the last one: after row 4 comes 4 + 2 - 1
    // = 5.
    this.#row = (wholeIn(attributes.r, 1) ?? this.#row + 2) - 1;
    this.#column = -1;
    // The "||" turns a missing custom format into undefined, and style 0 as well. A row that is
    // not hidden and has nothing set here is not recorded.
    const settings = {
      height: numberIn(attributes.ht, 0),
      customHeight: flag(isTrue(attributes.customHeight)),
      outlineLevel: wholeIn(attributes.outlineLevel, 1, 7),
      collapsed: flag(isTrue(attributes.collapsed)),
      styleIndex: (isTrue(attributes.customFormat) && this.#styleOf(attributes.s)) || undefined,
    };
    const hidden = isTrue(attributes.hidden);
    if (this.#row <= lastRow && (hidden || Object.values(settings).some(set => set !== undefined)))
      rows.push({ row: this.#row, hidden, ...settings });
  }

  #styleOf(index: string | undefined): number | undefined {
    const number = Number(index);
    return Number.isInteger(number) && number >= 0 && number < this.#context.styleCount
      ? number
      : undefined;
  }

  /** A cell that does not say where it is follows the one before. */
  #cellOf({ r, s }: Attributes): CellData {
    // After C4, held as row 3 and column 2, a cell without a reference lands at row 3, column 3,
    // which is D4.
    const place = r ? rangeOf(r) : undefined;
    return this.#cellAt(place?.startRow ?? this.#row, place?.startColumn ?? this.#column + 1, s);
  }

  #cellAt(row: number, column: number, style: string | undefined): CellData {
    this.#row = row;
    this.#column = column;
    return { row, column, value: null, styleIndex: this.#styleOf(style) };
  }

  #fill(cell: CellData, type: string | undefined, content: string): void {
    // Short cut for content that is a lone v element: the next "<" then stands four characters
    // before the end. For the value 42 the content has 9 characters and that "<" is at 5.
    if (content.startsWith("<v>") && content.indexOf("<", 3) === content.length - 4) {
      cell.value = this.#valueOf(content.slice(3, -4), type);
      return;
    }
    const formula = formulaElement.exec(content);
    if (formula) this.#setFormula(cell, attributesOf(formula[1]), formula[2] ?? "");
    // An inline text wins over a v element. With neither, a "str" cell is an empty text and other
    // types keep null.
    const inline = inlineElement.exec(content)?.[1];
    const raw = valueElement.exec(content)?.[1];
    if (inline !== undefined) setText(cell, readText(inline, this.#context.palette));
    else if (raw !== undefined) cell.value = this.#valueOf(withoutSections(raw), type);
    else if (type === "str") cell.value = "";
  }

  #valueOf(raw: string, type: string | undefined): CellValue {
    if (type === "str" || type === "inlineStr") return decodeText(raw);
    // Must come before the conversion below, since Number("") is 0.
    if (raw === "") return null;
    if (type === "b") return isTrue(raw.trim());
    if (type === "d") return serialOf(raw, this.#context.date1904) ?? raw;
    // For type "s" this number is the index of a shared text, which scan replaces. Error values
    // such as "#N/A" are not numbers and stay text.
    const number = Number(raw);
    return Number.isFinite(number) ? number : decodeText(raw);
  }

  #setFormula(cell: CellData, { t, si, ref }: Attributes, raw: string): void {
    // Only a shared formula without text of its own looks for its origin. If none is known, the
    // cell keeps just its value.
    const origin = t === "shared" && raw === "" ? this.#sharedFormulas.get(si) : undefined;
    if (origin?.formula) {
      // With the origin in B2 and this cell in B5, the formula is translated by 3 down and 0 to
      // the right.
      const [down, right] = [cell.row - origin.row, cell.column - origin.column];
      cell.formula = translateFormula(origin.formula, down, right);
    } else if (raw !== "") {
      cell.formula = typedFormula(decodeXml(withoutSections(raw)).replace(/^=/, ""));
      if (t === "shared") this.#sharedFormulas.set(si, cell);
      // A longer reference is dropped, while the formula itself is kept.
      if (t === "array" && ref && ref.length <= 64) cell.arrayRef = ref;
    }
  }
}

/**
 * Returns where the end tag begins, so the content can be cut there. The next search starts on
 * that end tag, which startTag does not match.
 */
function endOfCell(xml: string, from: number): number {
  let end = xml.indexOf("</c", from);
  // The end of a `color` begins alike.
  while (end >= 0 && xml[end + 3] === "o") end = xml.indexOf("</c", end + 3);
  if (end < 0) throw new Error("A cell of the sheet has no end.");
  return end;
}

function setText(cell: CellData, text: CellText): void {
  cell.value = typeof text === "string" ? text : joinRuns(text);
  if (typeof text !== "string") cell.rich = text;
}

/** The number of a date, a time or both that a cell holds as text. */
function serialOf(iso: string, date1904: boolean): number | undefined {
  const [, day, time] = /^(\d{4}-\d\d-\d\d)?T?(\d\d:[\d:.]+)?/.exec(iso) ?? [];
  // A time alone is put on 1970-01-01, where Date.parse counts from zero: 12:00 gives 43,200,000
  // milliseconds, half a day, with no epoch to subtract.
  const moment = Date.parse(`${day ?? "1970-01-01"}T${time ?? "00:00"}Z`);
  // The pattern also matches nothing at all, and the defaults above would then make a valid
  // moment, so one of the two parts must be there.
  if (!(day || time) || Number.isNaN(moment)) return undefined;
  return (moment - (day ? serialEpoch(date1904) : 0)) / dayLength;
}
