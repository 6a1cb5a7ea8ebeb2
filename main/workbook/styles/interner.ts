/*
 * Turns a cell format and a style change into the index of a resulting format, reusing an entry
 * with the same text where there is one. The lists are parsed once, at construction, and grow in
 * memory as styles are resolved. A cell format refers to its font, fill and border by index, so
 * those are interned before the format that names them. The source text stays as it was until
 * serialize splices the additions in, so that call belongs after the last format is resolved.
 */
import {
  appendContent,
  childXml,
  childXmls,
  ownAttribute,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { Refusal } from "../errors.ts";
import { changeChild, highestNumber, numberAttribute, onlyIfOn } from "../package/elements.ts";
import type { StyleDelta } from "../records/cell-edits.ts";
import {
  applyBorderDelta,
  applyFontDelta,
  buildAlignmentXml,
  buildProtectionXml,
  solidFillXml,
} from "./deltas.ts";
import { shortDateFormatId } from "./short-date.ts";

/**
 * The file format fixes the order of these children. A list that the source lacks has to be put in
 * its proper place, as when dxfs goes in after cellStyles.
 */
const stylesheetOrder = [
  "numFmts",
  "fonts",
  "fills",
  "borders",
  "cellStyleXfs",
  "cellXfs",
  "cellStyles",
  "dxfs",
  "tableStyles",
  "colors",
  "extLst",
];

/**
 * These codes have fixed ids that every reader knows, so they need no numFmt entry.
 */
const BUILTIN_NUMBER_FORMATS: ReadonlyMap<string, number> = new Map([
  ["General", 0],
  ["0", 1],
  ["0.00", 2],
  ["#,##0", 3],
  ["#,##0.00", 4],
  ["0%", 9],
  ["0.00%", 10],
  ["0.00E+00", 11],
  ["@", 49],
]);
/**
 * Added number formats get ids above this, so the first is 164 in a stylesheet that has no higher
 * one.
 */
const lastBuiltinFormatId = 163;

/** One list of a stylesheet. It only grows, so every index in the workbook keeps its meaning. */
class Section {
  readonly entries: string[];
  readonly #name: string;
  readonly #stored: number;
  readonly #indexes = new Map<string, number>();
  grown = false;

  constructor(stylesheet: string, name: string, whenEmpty: readonly string[] = []) {
    const stored = childXmls(childXml(stylesheet, name) ?? "");
    // Default entries do not count as stored, so they are written out along with the first
    // addition. A source without borders that gains one ends up with two, the empty default at
    // index 0.
    this.entries = stored.length > 0 ? stored : [...whenEmpty];
    this.#name = name;
    this.#stored = stored.length;
    // Of equal entries the first index wins, but the later ones stay in the list, since dropping
    // them would shift the indexes behind them.
    for (const [index, entry] of this.entries.entries())
      if (!this.#indexes.has(entry)) this.#indexes.set(entry, index);
  }

  /**
   * Entries are equal only if their text is: the same font with its children in another order is
   * added as a new one.
   */
  intern(entry: string): number {
    const known = this.#indexes.get(entry);
    if (known !== undefined) return known;
    this.#indexes.set(entry, this.entries.length);
    this.grown = true;
    return this.entries.push(entry) - 1;
  }

  /**
   * Entries from the source are not written again; only the tail behind them is appended and the
   * count brought up to date.
   */
  writeInto(stylesheet: string): string {
    if (!this.grown) return stylesheet;
    return changeChild(stylesheet, this.#name, stylesheetOrder, list =>
      withAttributes(appendContent(list, this.entries.slice(this.#stored).join("")), {
        count: this.entries.length,
      }),
    );
  }
}

/** Gives the index of the cell format that a change makes of another. */
export type StyleResolver = (baseIndex: number, delta: StyleDelta) => number;

/** A stylesheet for the length of one save: it finds the index of a format, and appends those it lacks. */
export class StyleSheetInterner {
  readonly #source: string;
  readonly #lists;
  readonly #resolved = new Map<string, number>();
  #lastFormatId: number;

  constructor(source: string) {
    // The other lists may be missing, as they can be created when something is added to them.
    if (["fonts", "fills", "cellXfs"].some(name => childXml(source, name) === undefined))
      throw new Refusal(
        "The workbook stylesheet is missing fonts, fills, or cellXfs — style edits cannot be saved.",
        "NO_STYLES",
      );
    this.#source = source;
    this.#lists = {
      numFmts: new Section(source, "numFmts"),
      fonts: new Section(source, "fonts"),
      fills: new Section(source, "fills"),
      borders: new Section(source, "borders", ["<border/>"]),
      cellXfs: new Section(source, "cellXfs"),
      dxfs: new Section(source, "dxfs"),
    };
    if (this.#lists.fonts.entries.length === 0 || this.#lists.cellXfs.entries.length === 0)
      throw new Refusal(
        "The workbook stylesheet has no base font or cell format — style edits cannot be saved.",
        "NO_STYLES",
      );
    // The search covers the whole source, so an id that a cell format uses without a matching
    // numFmt entry is also avoided.
    this.#lastFormatId = Math.max(
      lastBuiltinFormatId,
      highestNumber(source, /\snumFmtId=["'](\d+)/g),
    );
  }

  readonly resolveStyle: StyleResolver = (baseIndex, delta) => {
    // The same change with its members in another order misses this cache, but interning the
    // finished text still leads to the same index.
    const key = baseIndex + JSON.stringify(delta);
    let index = this.#resolved.get(key);
    if (index === undefined) {
      const { cellXfs } = this.#lists;
      // An index past the end falls back to format 0, which the constructor has made sure exists.
      // Formats appended earlier can serve as a base too, so changes can build on each other.
      index = cellXfs.intern(
        this.#formatXml(cellXfs.entries[baseIndex] ?? (cellXfs.entries[0] as string), delta),
      );
      this.#resolved.set(key, index);
    }
    return index;
  };

  /** The index of a format that conditional rules lay over a cell's own; a number stands for one that is there. */
  readonly internDxf = (dxf: string | number): number => {
    const { dxfs } = this.#lists;
    return dxfs.intern(typeof dxf === "string" ? dxf : (dxfs.entries[dxf] ?? "<dxf></dxf>"));
  };

  /** The stylesheet with all that was appended. */
  serialize(): string {
    return Object.values(this.#lists).reduce((xml, list) => list.writeInto(xml), this.#source);
  }

  #formatXml(base: string, delta: StyleDelta): string {
    const { fonts, fills, borders } = this.#lists;
    const old = (name: string) => numberAttribute(base, name);
    const font = applyFontDelta(fonts.entries[old("fontId")] ?? "<font/>", delta);
    const border = applyBorderDelta(borders.entries[old("borderId")] ?? "<border/>", delta);
    const { numberFormat, fillColor } = delta;
    const numFmtId =
      numberFormat === undefined ? old("numFmtId") : this.#internNumberFormat(numberFormat);
    const fontId = font ? fonts.intern(font) : old("fontId");
    // A colour gives a solid fill, null goes back to the fill at index 0, and undefined keeps the
    // old fill.
    const fillId = fillColor
      ? fills.intern(solidFillXml(fillColor))
      : fillColor === null
        ? 0
        : old("fillId");
    const borderId = border ? borders.intern(border) : old("borderId");
    const [alignment, protection] = [
      buildAlignmentXml(base, delta),
      buildProtectionXml(base, delta),
    ];
    // The apply flags are worked out from the new ids and children instead of being copied: number
    // format 10 sets applyNumberFormat, while font 0 leaves applyFont out.
    const attributes = {
      numFmtId,
      fontId,
      fillId,
      borderId,
      xfId: ownAttribute(base, "xfId"),
      applyNumberFormat: onlyIfOn(numFmtId),
      applyFont: onlyIfOn(fontId),
      applyFill: onlyIfOn(fillId),
      applyBorder: onlyIfOn(borderId),
      applyAlignment: onlyIfOn(alignment),
      applyProtection: onlyIfOn(protection),
    };
    return xmlElement("xf", attributes, alignment + protection);
  }

  #internNumberFormat(formatCode: string): number {
    const builtin = BUILTIN_NUMBER_FORMATS.get(formatCode) ?? shortDateFormatId(formatCode);
    if (builtin !== undefined) return builtin;
    const { numFmts } = this.#lists;
    // Looked up by code instead of through intern, because the entry's text includes its id and a
    // new id would never match.
    const known = numFmts.entries.find(entry => ownAttribute(entry, "formatCode") === formatCode);
    if (known) return numberAttribute(known, "numFmtId");
    numFmts.intern(xmlElement("numFmt", { numFmtId: ++this.#lastFormatId, formatCode }));
    return this.#lastFormatId;
  }
}
