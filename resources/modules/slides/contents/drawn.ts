/** Contents as the page itself shows them: to learn how much room they take, and to draw equations for other programs. */
import { shownEquation } from "../../../../main/docx/equations/mathml.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import type { Block, Paragraph, Piece, Table } from "../../common/copied/content.ts";
import { labelIn } from "../../common/copied/words.ts";
import { cellsIn } from "./parts.ts";

/** Of the text around: its font, its colour and how large it is in pixels. */
export interface Type {
  readonly font: string;
  readonly colour: string;
  readonly size: number;
}

const LINE_HEIGHT = 1.2;
/** Only a font with a table for mathematics makes a brace as high as its system. */
const MATH_FONTS =
  "'Cambria Math', 'STIX Two Math', 'Latin Modern Math', 'DejaVu Math TeX Gyre', 'Noto Sans Math', math";

function make(tag: string, style: Partial<CSSStyleDeclaration>, ...children: Node[]): HTMLElement {
  const element = document.createElement(tag);
  Object.assign(element.style, style);
  element.append(...children);
  return element;
}

function pieceOf(piece: Piece): Node {
  const { bold, italic, underline, strike, height, colour, highlight } = piece.look;
  const element = make("span", {
    ...(bold && { fontWeight: "bold" }),
    ...(italic && { fontStyle: "italic" }),
    textDecoration: `${underline ? "underline" : ""} ${strike ? "line-through" : ""}`.trim(),
    ...(colour && { color: colour }),
    ...(highlight && { backgroundColor: highlight, color: colour ?? "black" }),
    ...(height && { fontSize: "0.66em", verticalAlign: height === "subscript" ? "sub" : "super" }),
  });
  if (piece.kind === "equation") {
    const equation = tryParseXml(`<m:oMath xmlns:m="m">${piece.omml}</m:oMath>`);
    // The converter escapes every text.
    if (equation) element.innerHTML = shownEquation(equation);
    for (const math of element.children) {
      math.removeAttribute("display");
      math.setAttribute("style", `font-family: ${MATH_FONTS}`);
    }
  } else if (piece.kind === "text") element.append(piece.text);
  return element;
}

/** Paragraphs as they stand in a text box of that width, with its margins. */
export function drawnText(paragraphs: readonly Paragraph[], type: Type, width: number) {
  const lines = paragraphs.map(paragraph => {
    const { pieces, align = "left", list } = paragraph;
    const label = labelIn(paragraph);
    const shown = pieces.map(pieceOf);
    const inset = list ? 1.5 * type.size * (list.level + 1) : 0;
    return make(
      "div",
      { textAlign: align, minHeight: `${LINE_HEIGHT}em`, paddingLeft: `${inset}px` },
      ...(label ? [document.createTextNode(`${label} `)] : []),
      ...shown,
    );
  });
  const margin = type.size / 2.5;
  return make(
    "div",
    { ...styleOf(type), width: `${width}px`, padding: `${margin / 2}px ${margin}px` },
    ...lines,
  );
}

const styleOf = ({ font, colour, size }: Type): Partial<CSSStyleDeclaration> => ({
  boxSizing: "border-box",
  font: `${size}px/${LINE_HEIGHT} "${font.replace(/["\\]/g, "")}", sans-serif`,
  color: colour,
  whiteSpace: "pre-wrap",
  overflowWrap: "break-word",
});

const paragraphsIn = (blocks: readonly Block[]): Paragraph[] =>
  blocks.flatMap(block =>
    block.kind === "paragraph"
      ? [block]
      : block.rows.flatMap((places, row) =>
          cellsIn(places, row).flatMap(({ cell }) => paragraphsIn(cell.blocks)),
        ),
  );

/** A table as wide as told. Its last row is empty and tells the widths of the columns. */
export function drawnTable({ rows, widths }: Table, type: Type, width: number): HTMLElement {
  const count = Math.max(...rows.map(places => places.length));
  const isMeasured = widths.length === count;
  const all = widths.reduce((sum, one) => sum + one, 0);
  const margin = type.size / 2.5;
  const lines = rows.map((places, row) =>
    make(
      "tr",
      {},
      ...cellsIn(places, row).map(({ cell }) => {
        const lines = paragraphsIn(cell.blocks).map(({ pieces }) =>
          make("div", { minHeight: `${LINE_HEIGHT}em` }, ...pieces.map(pieceOf)),
        );
        const element = make("td", { padding: `${margin / 2}px ${margin}px` }, ...lines);
        return Object.assign(element, { colSpan: cell.width, rowSpan: cell.height });
      }),
    ),
  );
  const columns = Array.from({ length: count }, (_, column) =>
    make("td", {
      padding: "0",
      width: isMeasured ? `${(100 * (widths[column] ?? 0)) / all}%` : "",
    }),
  );
  return make(
    "table",
    {
      ...styleOf(type),
      width: `${width}px`,
      borderCollapse: "collapse",
      tableLayout: isMeasured ? "fixed" : "auto",
    },
    ...(isMeasured ? [make("tr", {}, ...columns.map(column => column.cloneNode()))] : []),
    ...lines,
    make("tr", {}, ...columns),
  );
}

/** What `look` finds of an element while it is in the page, unseen. */
export function measured<T>(element: HTMLElement, look: () => T): T {
  const place = make("div", { position: "fixed", visibility: "hidden", top: "0" }, element);
  document.body.append(place);
  try {
    return look();
  } finally {
    place.remove();
  }
}
