/** The text of an old document as elements of a newer one, so that both are told by the same reader. */
import { clamp } from "../../../common/values.ts";
import { elementsOf, type XmlElement } from "../../../docx/xml/nodes.ts";
import { unlessDamaged } from "../damage.ts";
import type { DocFile, Range } from "./file.ts";
import { isTicked } from "./form-data.ts";
import type { Letters } from "./letters.ts";
import { letter, paragraph, propertiesOf } from "./properties.ts";
import type { StyleFormats } from "./styles.ts";

/**
 * All positions in a range, in `asides` and in `letters.text` count the same letters, so they can
 * be compared without conversion.
 */
export interface Sources {
  readonly file: DocFile;
  readonly letters: Letters;
  readonly fonts: readonly string[];
  /** That of letters for which no style names one. */
  readonly usualFont: string | undefined;
  /**
   * Must also take -1, which `RunReader` passes for letters that name no style of their own.
   */
  readonly styleOf: (index: number) => StyleFormats;
  /** By the letter at which they stand: references to notes, and text boxes. */
  readonly asides: ReadonlyMap<number, XmlElement>;
}

/**
 * An element that can still grow after it has been put among its parent's children. Cells are
 * filled this way, and so is the begin of a field.
 */
interface Open extends XmlElement {
  readonly attributes: Record<string, string>;
  readonly children: (XmlElement | string)[];
}

/**
 * A field whose end has not been read yet. `code` grows until the separator sets `shows`; from
 * then on its text is the result that a reader sees.
 */
interface Field {
  readonly begin: Open;
  code: string;
  shows: boolean;
}

/**
 * `edges` should hold one number more than there are cells, but a damaged row may have fewer.
 */
interface Row {
  readonly cells: readonly Open[];
  readonly edges: readonly number[];
}

/**
 * The bytes of a property stay undecoded here: whoever reads one chooses its width, and gives the
 * value for one that is absent.
 */
type Properties = ReadonlyMap<number, Buffer>;

export const element = (
  name: string,
  attributes: Record<string, string> = {},
  ...children: (XmlElement | string)[]
): Open => ({ name, attributes, children });

const value = (name: string, val: string | number) => element(name, { "w:val": String(val) });
const run = (...children: XmlElement[]) => element("w:r", {}, ...children);
/**
 * Only the lowest bit of the first byte counts, and an absent property is off.
 */
const isOn = (properties: Properties, property: number) =>
  ((properties.get(property)?.readUInt8(0) ?? 0) & 1) === 1;

const CELL_END = "\x07";
/** Of paragraphs: a cell and a page end their last one too. */
const ENDS = `\r\f${CELL_END}`;
/** In twips. Rows that look alike have edges that hardly differ. */
const SAME_EDGE = 30;
const NO_OUTLINE = 9;
const HEADINGS = 9;

/** The paragraphs and tables of a range. */
export function blocksOf(range: Range, sources: Sources): XmlElement[] {
  // One reader serves the whole range, because a field that begins in one paragraph may end in a
  // later one.
  const reader = new RunReader(sources);
  const blocks: XmlElement[] = [];
  let rows: Row[] = [];
  let cells: Open[] = [];
  let cell = element("w:tc");
  /** What stands in a row that never ends is told as other text. */
  const endTable = () => {
    // With no rows and empty cells this adds nothing, so it can be called before every paragraph
    // outside a table.
    blocks.push(...tableOf(rows), ...[...cells, cell].flatMap(elementsOf));
    [rows, cells, cell] = [[], [], element("w:tc")];
  };
  for (const { start, end } of paragraphsIn(range, sources.letters.text)) {
    // The format of a paragraph is looked up at its last letter, the mark that ends it. The mark
    // is then kept out of the text, while a last paragraph without one keeps all its letters.
    const { style, format } = sources.letters.paragraph(end - 1);
    const properties = propertiesOf(...sources.styleOf(style).paragraph, format);
    const mark = sources.letters.text.charAt(end - 1);
    const textEnd = ENDS.includes(mark) ? end - 1 : end;
    const told = element(
      "w:p",
      {},
      paragraphProperties(style, properties),
      ...reader.read({ start, end: textEnd }, style),
    );
    // Asked before `inTable`, since a paragraph that has both would otherwise become one more
    // cell. Its own text is dropped; it gives only the edges of the row.
    if (isOn(properties, paragraph.endsRow)) {
      rows.push({ cells, edges: edgesOf(properties.get(paragraph.cells)) });
      [cells, cell] = [[], element("w:tc")];
    } else if (isOn(properties, paragraph.inTable) || properties.has(paragraph.depth)) {
      // Tables inside a cell are not rebuilt: their paragraphs join those of the outer cell,
      // without the ones that merely end an inner row. The cell stays open over several paragraphs
      // until one ends with `CELL_END`.
      if (!isOn(properties, paragraph.endsInnerRow)) cell.children.push(told);
      if (mark !== CELL_END) continue;
      cells.push(cell);
      cell = element("w:tc");
    } else {
      endTable();
      blocks.push(told);
    }
  }
  // A table may be the last thing in the range, with no paragraph after it to close it.
  endTable();
  return blocks;
}

/** Where the cells of a row begin, and where the last of them ends. */
function edgesOf(definition: Buffer = Buffer.alloc(0)): number[] {
  // The third byte counts the cells, and the edges follow from byte 3 on, two bytes each. For 2
  // cells in 9 bytes, `most` is 3 and the edges are read at 3, 5 and 7. `most` keeps a count that
  // is too high from reading past the end; without a definition there are no edges.
  const [, , count = -1] = definition;
  const most = Math.floor((definition.length - 3) / 2);
  return Array.from({ length: clamp(count + 1, 0, most) }, (_, i) =>
    definition.readInt16LE(3 + 2 * i),
  );
}

/** A cell spans the columns that the rows around it have in its width. */
function tableOf(rows: readonly Row[]): XmlElement[] {
  if (rows.length === 0) return [];
  const columns: number[] = [];
  // Each edge is compared with the last one kept. Rows with the edges 0, 2000, 4000 and 10, 4010
  // give the columns 0, 2000 and 4000.
  for (const edge of rows.flatMap(({ edges }) => edges).sort((a, b) => a - b))
    if (edge - (columns.at(-1) ?? Number.NEGATIVE_INFINITY) > SAME_EDGE) columns.push(edge);
  // Counts the columns that begin within the cell. With those columns, a cell from 10 to 4010
  // takes in 0 and 2000 and spans 2. A row without edges matches no column, which is why the span
  // is raised to at least 1 below.
  const spanned = ({ edges }: Row, i: number) => {
    const [left = 0, right = 0] = edges.slice(i);
    return columns.filter(edge => edge > left - SAME_EDGE && edge < right - SAME_EDGE).length;
  };
  const told = rows.map(row =>
    element(
      "w:tr",
      {},
      ...row.cells.map((cell, i) => ({
        ...cell,
        children: [
          element("w:tcPr", {}, value("w:gridSpan", Math.max(1, spanned(row, i)))),
          ...cell.children,
        ],
      })),
    ),
  );
  return [element("w:tbl", {}, ...told)];
}

/**
 * Each range includes its mark. The last letter closes a paragraph even if it is no mark: "a\rb"
 * gives 0 to 2 and 2 to 3. An empty range gives none.
 */
function* paragraphsIn(range: Range, text: string): Generator<Range> {
  const { start } = range;
  const end = Math.min(range.end, text.length);
  let from = start;
  for (let at = start; at < end; at++) {
    if (!ENDS.includes(text.charAt(at)) && at + 1 < end) continue;
    yield { start: from, end: at + 1 };
    from = at + 1;
  }
}

function paragraphProperties(style: number, properties: Properties): XmlElement {
  const list = properties.get(paragraph.list)?.readInt16LE(0) ?? 0;
  const level = properties.get(paragraph.level)?.readUInt8(0) ?? 0;
  // A level below 9 that is set on the paragraph wins. Otherwise the styles 1 to 9 give one less
  // than their number, so style 2 becomes level 1.
  const own = properties.get(paragraph.outline)?.readUInt8(0) ?? NO_OUTLINE;
  // The first styles of every document are those of headings.
  const outline = own < NO_OUTLINE || style === 0 || style > HEADINGS ? own : style - 1;
  return element(
    "w:pPr",
    {},
    value("w:outlineLvl", outline),
    ...(list > 0 ? [element("w:numPr", {}, value("w:ilvl", level), value("w:numId", list))] : []),
  );
}

/** Reads the runs of one text. Its fields may reach over several paragraphs. */
class RunReader {
  readonly #sources: Sources;
  /**
   * The innermost open field is the last. Text and objects belong to that one alone.
   */
  readonly #fields: Field[] = [];

  constructor(sources: Sources) {
    this.#sources = sources;
  }

  read(range: Range, style: number): XmlElement[] {
    const { letters, styleOf } = this.#sources;
    const ofParagraph = styleOf(style).letters;
    return [...letters.runs(range)].flatMap(({ start, end, format }) => {
      const own = propertiesOf(format);
      // The letters' own format is read first just to find their style, then applied again after
      // the styles of the paragraph and of the letters. Deleted text is kept, but wrapped so that
      // it can be told apart.
      const ofLetters = styleOf(own.get(letter.style)?.readUInt16LE(0) ?? -1).letters;
      const properties = propertiesOf(...ofParagraph, ...ofLetters, format);
      const content = this.#content({ start, end }, properties);
      if (content.length === 0) return [];
      const whole = run(this.#look(properties), ...content);
      return isOn(properties, letter.deleted) ? element("w:del", {}, whole) : whole;
    });
  }

  #look(properties: Properties): XmlElement {
    const { fonts, usualFont } = this.#sources;
    const font = fonts[properties.get(letter.font)?.readUInt16LE(0) ?? -1] ?? usualFont;
    // 0 and unknown values give no element.
    const height = ["", "superscript", "subscript"][
      properties.get(letter.height)?.readUInt8(0) ?? 0
    ];
    const rise = properties.get(letter.rise)?.readInt16LE(0);
    const struck = isOn(properties, letter.struck) || isOn(properties, letter.struckTwice);
    return element(
      "w:rPr",
      {},
      ...(font ? [element("w:rFonts", { "w:ascii": font })] : []),
      ...(height ? [value("w:vertAlign", height)] : []),
      ...(rise ? [value("w:position", rise)] : []),
      ...(struck ? [element("w:strike")] : []),
      ...(isOn(properties, letter.hidden) ? [element("w:vanish")] : []),
    );
  }

  #content({ start, end }: Range, properties: Properties): XmlElement[] {
    const { letters, fonts, asides } = this.#sources;
    const symbol = properties.get(letter.symbol);
    const content: XmlElement[] = [];
    let text = "";
    // Must run before anything else is added, to keep the order, and before a sign changes the
    // fields: text is labelled by the state of the field at this moment. In "\x13 PAGE \x143\x15",
    // " PAGE " becomes code and "3" shown text.
    const flush = () => {
      const field = this.#fields.at(-1);
      if (text && field && !field.shows) field.code += text;
      if (text) content.push(element(field && !field.shows ? "w:instrText" : "w:t", {}, text));
      text = "";
    };
    for (let at = start; at < end; at++) {
      const character = letters.text.charAt(at);
      const aside = asides.get(at);
      // The aside goes before its letter, which is still read below.
      if (aside) {
        flush();
        content.push(aside);
      }
      // Programs leave out that such a letter is special.
      if (symbol && properties.get(letter.special)?.[0] !== 0) {
        flush();
        // The first two bytes are the index of the font, the next two the character: 03 00 b7 f0
        // gives font 3 and "f0b7". The letter in the text itself is dropped.
        const code = symbol.readUInt16LE(2).toString(16);
        const font = fonts[symbol.readUInt16LE(0)] ?? "";
        content.push(element("w:sym", { "w:font": font, "w:char": code }));
      } else if (character >= " ") text += character;
      else {
        flush();
        const sign = this.#sign(character, properties, aside !== undefined);
        if (sign) content.push(sign);
      }
    }
    flush();
    return content;
  }

  #sign(character: string, properties: Properties, isTold: boolean): XmlElement | undefined {
    switch (character) {
      case "\t":
        return element("w:tab");
      case "\v":
      case "\x0e":
        return element("w:br");
      case "\x1e":
        return element("w:noBreakHyphen");
      case "\x1f":
        return element("w:softHyphen");
      case "\x13": {
        // The same object goes into the output and onto the stack, so that `#object` can still add
        // to it later.
        const begin = element("w:fldChar", { "w:fldCharType": "begin" });
        this.#fields.push({ begin, code: "", shows: false });
        return begin;
      }
      case "\x14": {
        const field = this.#fields.at(-1);
        if (field) field.shows = true;
        return element("w:fldChar", { "w:fldCharType": "separate" });
      }
      case "\x15":
        this.#fields.pop();
        return element("w:fldChar", { "w:fldCharType": "end" });
      case "\x01":
        return this.#object(properties);
      case "\b":
        // A text box already told as an aside must not appear a second time as a picture.
        return isTold ? undefined : element("w:pict");
      default:
        return undefined;
    }
  }

  /** A picture, a formula or another object in the line, or what a form has noted of its field. */
  #object(properties: Properties): XmlElement | undefined {
    const field = this.#fields.at(-1);
    if (isOn(properties, letter.hasData)) {
      const place = properties.get(letter.dataPlace)?.readUInt32LE(0) ?? 0;
      // `undefined` means that this is no checkbox, whereas `false` is an empty one and is still
      // written as 0. Damaged data counts as not ticked.
      const ticked = /FORMCHECKBOX/i.test(field?.code ?? "")
        ? unlessDamaged(() => isTicked(this.#sources.file.data, place), false)
        : undefined;
      if (ticked !== undefined)
        field?.begin.children.push(
          element("w:ffData", {}, element("w:checkBox", {}, value("w:checked", ticked ? 1 : 0))),
        );
      return undefined;
    }
    // " EMBED Equation.3 " gives the kind "EMBED" and the program "Equation.3". Outside a field
    // there is no kind, and the object is told as a picture.
    const [, kind, program = ""] = /^\s*(\w+)\s*(\S*)/.exec(field?.code ?? "") ?? [];
    // Older programs draw this in the place of a shape.
    if (kind === "SHAPE") return undefined;
    return kind === "EMBED"
      ? element("w:object", {}, element("o:OLEObject", { ProgID: program }))
      : element("w:pict", {}, element("v:imagedata"));
  }
}
