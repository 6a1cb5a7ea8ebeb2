/** The styles of tables and pivot tables as colours and lines. The built-in ones stand in no file. */
import { childrenNamed, firstChild, type XmlElement } from "../../../main/common/xml/tree.ts";
import type { TableMeta } from "../../../main/workbook/records/index.ts";
import { listOf } from "../package/xml.ts";
import type { Book } from "./book.ts";
import { themeColor } from "./colors.ts";
import { borderLine } from "./styles.ts";

/**
 * Fields are picked by the end of their names: a `TableMeta` key that ends in `Fill`, `Color` or
 * `BorderStyle` belongs to a look, and a new one joins by itself.
 */
type Look = Pick<TableMeta, keyof TableMeta & `${string}${"Fill" | "Color" | "BorderStyle"}`>;

/** A style's own colour with a tint. */
type Shade = (tint?: number) => string | undefined;

/**
 * The same under every theme. `black` is also compared with a shade: in the first seven dark table
 * styles a colour equal to it is lightened by 0.45 for the body, which would otherwise have the
 * same fill as the header.
 */
const [white, black, grey] = ["#FFFFFF", "#000000", "#D9D9D9"];

const header = (fill: string | undefined): Look => ({ headerFill: fill, headerFontColor: white });
const stripes = (fill: string | undefined): Look => ({ stripeFill: fill, columnStripeFill: fill });
const edges = (fill: string | undefined): Look => ({ firstColumnFill: fill, lastColumnFill: fill });
/**
 * Marks the totals row by a fill, where `totalsRule` marks it by a line and leaves fill and font
 * unset.
 */
const totals = (fill: string | undefined): Look => ({
  totalRowFill: fill,
  totalRowFontColor: white,
});
const totalsRule = (color: string | undefined, style = "double"): Look => ({
  totalRowBorderColor: color,
  totalRowBorderStyle: style,
});
const rowLines = (color: string | undefined): Look => ({
  innerHorizontalBorderColor: color,
  innerHorizontalBorderStyle: "thin",
});
const grid = (color: string | undefined): Look => ({
  ...rowLines(color),
  innerVerticalBorderColor: color,
  innerVerticalBorderStyle: "thin",
});

/** Each family has seven styles: one in the colour of text, then one for each accent. */
const families: Record<string, readonly ((c: Shade) => Look[])[]> = {
  TableStyleLight: [
    c => [
      stripes(c(0.8)),
      totalsRule(c(), "thin"),
      { borderColor: c(), headerFontColor: c(-0.25) },
    ],
    c => [header(c()), rowLines(c()), totalsRule(c()), { borderColor: c() }],
    c => [stripes(c(0.8)), grid(c()), totalsRule(c()), { borderColor: c() }],
  ],
  TableStyleMedium: [
    c => [header(c()), stripes(c(0.8)), rowLines(c(0.4)), totalsRule(c()), { borderColor: c(0.4) }],
    c => [
      header(c()),
      stripes(c(0.6)),
      grid(white),
      edges(c()),
      totals(c()),
      { wholeTableFill: c(0.8) },
    ],
    c => [header(c()), stripes(grey), edges(c()), totalsRule(black), { borderColor: black }],
    c => [stripes(c(0.6)), grid(c(0.4)), totalsRule(c(), "medium"), { wholeTableFill: c(0.8) }],
  ],
  TableStyleDark: [
    c => [
      header(black),
      stripes(c(-0.25)),
      edges(c(-0.25)),
      totals(c(-0.5)),
      { wholeTableFill: c() === black ? c(0.45) : c(), bodyFontColor: white },
    ],
    c => [header(black), stripes(c(0.6)), totalsRule(black), { wholeTableFill: c(0.8) }],
  ],
  PivotStyleLight: [
    c => [stripes(c(0.8))],
    c => [stripes(c(0.8))],
    c => [stripes(grey), { headerFill: c(0.8) }],
    c => [stripes(c(0.8))],
  ],
  PivotStyleMedium: [
    c => [header(c(-0.25)), stripes(c(0.8))],
    c => [header(c()), stripes(c(0.8))],
    c => [header(black), stripes(c(0.6)), { wholeTableFill: c(0.8) }],
    c => [stripes(c(0.6)), { wholeTableFill: c(0.8) }],
  ],
  PivotStyleDark: [
    c => [header(c(-0.5)), stripes(c(0.4)), { wholeTableFill: c(0.6) }],
    c => [header(black), stripes(c(0.6)), { wholeTableFill: c(0.8) }],
    c => [header(black), stripes(c(-0.25)), { wholeTableFill: c(0.4) }],
    c => [header(c(-0.5)), stripes(c(0.6)), { wholeTableFill: c(0.4) }],
  ],
};

/**
 * A style of the workbook itself wins over a built-in one of the same name. Otherwise the number
 * chooses: `TableStyleMedium9` has place 8, so it takes the second entry of its family (8 / 7
 * rounded down is 1) and accent 1, which is theme colour 4.
 */
export function tableLook(book: Book, name = ""): Look {
  const own = listOf(book.stylesheet, "tableStyles").find(style => style.attributes.name === name);
  if (own) return customLook(book, own);
  // A name that does not match leaves `family` empty and `place` NaN, so that the lookup at the
  // end finds nothing and the look is empty.
  const [, family = "", number] = /^(\w+Style(?:Light|Medium|Dark))(\d+)$/.exec(name) ?? [];
  const place = Number(number) - 1;
  // The last dark table styles are four, and take every other accent.
  const accent = family === "TableStyleDark" && place > 7 ? (place - 7) * 2 - 1 : place % 7;
  // Accent 0 is the colour of text, at 1 in the theme; accents 1 to 6 stand at 4 to 9.
  // `TableStyleDark10` has place 9, so accent 3 and theme colour 6.
  const shade: Shade = tint => themeColor(book.palette, accent === 0 ? 1 : accent + 3, tint);
  // Where two looks set the same field, the later one wins. A number past the last entry, as in
  // `TableStyleLight22` (place 21, entry 3 of 0 to 2), gives an empty look.
  return Object.assign({}, ...(families[family]?.[Math.floor(place / 7)]?.(shade) ?? []));
}

/**
 * Goes the way of a table's style, then keeps four fields; lines and totals are dropped even if
 * the style has them. `PivotStyleLight16` has place 15, so entry 2 and accent 1: grey stripes, and
 * a header in theme colour 4 with a tint of 0.8.
 */
export function pivotLook(book: Book, name?: string) {
  const { headerFill, headerFontColor, wholeTableFill, stripeFill } = tableLook(book, name);
  return { headerFill, headerFontColor, wholeTableFill, stripeFill };
}

/**
 * Each part of the style points by `dxfId` to a format. Fills and fonts come from `dxfStyles`,
 * lines from the XML of `dxfs`; one index serves both, so the two lists must keep the same order.
 */
function customLook({ stylesheet, dxfStyles, palette }: Book, style: XmlElement): Look {
  const elements = childrenNamed(style, "tableStyleElement");
  // NaN for a part that the style lacks or that names no format. No list has such an index, so the
  // field becomes undefined.
  const indexOf = (type: string) =>
    Number(elements.find(({ attributes }) => attributes.type === type)?.attributes.dxfId);
  const fill = (type: string) => dxfStyles[indexOf(type)]?.fillColor;
  const font = (type: string) => dxfStyles[indexOf(type)]?.fontColor;
  // `field` begins the two keys of the result, `type` is the part of the table and `side` the line
  // within its border. The inner lines are thus sides of `wholeTable`: its `horizontal` becomes
  // `innerHorizontalBorderColor` and `innerHorizontalBorderStyle`.
  const line = (field: string, type: string, side: string): Look => {
    const format = listOf(stylesheet, "dxfs")[indexOf(type)];
    const found = borderLine(firstChild(format, "border", side), palette);
    return { [`${field}BorderColor`]: found?.color, [`${field}BorderStyle`]: found?.style };
  };
  return {
    headerFill: fill("headerRow"),
    headerFontColor: font("headerRow"),
    stripeFill: fill("firstRowStripe"),
    secondRowStripeFill: fill("secondRowStripe"),
    columnStripeFill: fill("firstColumnStripe"),
    secondColumnStripeFill: fill("secondColumnStripe"),
    wholeTableFill: fill("wholeTable"),
    firstColumnFill: fill("firstColumn"),
    lastColumnFill: fill("lastColumn"),
    totalRowFill: fill("totalRow"),
    totalRowFontColor: font("totalRow"),
    bodyFontColor: font("wholeTable"),
    firstHeaderCellFontColor: font("firstHeaderCell"),
    ...line("totalRow", "totalRow", "top"),
    ...line("wholeTable", "wholeTable", "top"),
    ...line("innerHorizontal", "wholeTable", "horizontal"),
    ...line("innerVertical", "wholeTable", "vertical"),
    ...line("headerBottom", "headerRow", "bottom"),
  };
}
