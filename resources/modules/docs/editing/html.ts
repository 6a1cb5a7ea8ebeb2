/** HTML, from the clipboard or from the assistant, as blocks. Only its words and their plain looks come along. */
import type { Mark, Node } from "prosemirror-model";
import { bytesOf } from "../../../../main/common/base64.ts";
import { mapSymbolText } from "../../../../main/common/fonts/symbol-font.ts";
import { vietnameseText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { LatexError } from "../../../../main/docx/new/equation.ts";
import { mathmlToOmml } from "../../../../main/docx/new/mathml.ts";
import type { Counting } from "../../../../main/docx/new/parts.ts";
import { tryParseXml } from "../../../../main/docx/xml/nodes.ts";
import { type Picture, pictureOfFile } from "../../common/office-picture.ts";
import { type ListXml, listXml, newListId } from "../model/lists.ts";
import { type Changes, changed } from "../model/properties.ts";
import { inlineOf, isWebAddress, marks, nodes, rPrOf } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import type { Looks } from "../showing/looks.ts";
import { linkLook, listChanges, marksForLetters, type Type, typeChanges } from "./format.ts";
import {
  equationNode,
  linkWrapper,
  type NewCell,
  ommlNode,
  pageBreakNode,
  pictureNode,
  type roomAt,
  tableNode,
} from "./insert.ts";
import { takeEquations } from "./office-equations.ts";
import { headingChanges } from "./paragraph-kinds.ts";

/** What the new blocks are written into. Plain text takes the properties given here. */
export interface Surroundings {
  readonly looks: Looks;
  readonly room: ReturnType<typeof roomAt>;
  readonly pPr: string;
  readonly rPr: string;
  /** Called for each picture that does not come along. */
  readonly miss?: () => void;
}

/** What the elements around a piece of HTML have said of it. */
interface Inherited {
  readonly pPr: string;
  readonly set: readonly Mark[];
  readonly room: Surroundings["room"];
  readonly list?: {
    readonly numId: string;
    readonly level: number;
    readonly tag: string;
    /** Of a list that does not count 1, 2, 3. */
    readonly xml?: ListXml | undefined;
  };
  /** The item of a list around it. Only its first paragraph has a number. */
  readonly item?: { hasBegun: boolean; readonly indent: number } | undefined;
  /** The font of signs, or of Vietnamese before Unicode, that the text needs to be read rightly. */
  readonly font?: string;
  readonly keepsSpace?: boolean;
}

const BLOCKS =
  /^(?:P|DIV|H[1-6]|LI|UL|OL|BLOCKQUOTE|PRE|SECTION|ARTICLE|HEADER|FOOTER|MAIN|FIGURE|DT|DD|HR|TR|TD|TH|CAPTION)$/;
const UNSEEN = /^(?:SCRIPT|STYLE|TEMPLATE|HEAD|TITLE|svg)$/;
const MOST_COLUMNS = 63;

// biome-ignore format: a table
const typeOfTag: Readonly<Record<string, Type>> = {
  B: { bold: true }, STRONG: { bold: true }, TH: { bold: true }, I: { italic: true }, EM: { italic: true },
  U: { underline: true }, S: { strike: true }, DEL: { strike: true }, SUP: { height: "superscript" },
  SUB: { height: "subscript" }, CODE: { font: "Consolas" }, PRE: { font: "Consolas" },
};

export async function blocksOfHtml(
  html: string,
  { looks, room, pPr, rPr, miss }: Surroundings,
): Promise<Node[]> {
  const { source } = looks;
  const page = new DOMParser().parseFromString(html, "text/html");
  const { body } = page;
  giveFonts(page);
  partLists(body);
  const equations = takeEquations(body);
  const pictures = await picturesIn(body);
  // A picture of one pixel only tells its server that somebody reads.
  for (const image of body.querySelectorAll("img:not([width='1'], [width='0'])"))
    if (!pictures.has(image)) miss?.();

  function blocksIn(parent: Element, around: Inherited): Node[] {
    const blocks: Node[] = [];
    let line: Node[] = [];
    const endLine = ({ pPr, list, item }: Inherited) => {
      const attrs = item?.hasBegun
        ? { pPr: changed("w:pPr", pPr, { "w:numPr": null, "w:ind": { "w:left": item.indent } }) }
        : { pPr, list: list?.xml ?? null };
      if (line.length > 0) {
        const letters = trimmed(line).map(node =>
          node.mark(marksForLetters(node.marks, attrs, looks)),
        );
        blocks.push(nodes.paragraph.create(attrs, letters));
        if (item) item.hasBegun = true;
      }
      line = [];
    };
    const visit = (node: globalThis.Node, at: Inherited) => {
      if (node instanceof Text) {
        const data = readable(node.data, at.font);
        const text = at.keepsSpace ? data : data.replace(/[ \t\r\n]+/g, " ");
        const isAfterSpace =
          !at.keepsSpace &&
          (line.length === 0 || /[ \n]$/.test(line.at(-1)?.text ?? line.at(-1)?.attrs.text ?? ""));
        line.push(...inlineOf(isAfterSpace ? text.replace(/^ /, "") : text, at.set));
      }
      if (node instanceof MathMLElement) line.push(...equationIn(node, at.set));
      if (!(node instanceof HTMLElement) || UNSEEN.test(node.tagName)) return;
      // Web pages show an equation by other means beside the one that they mean.
      if (node.ariaHidden === "true" && node.parentElement?.querySelector("math")) return;
      const inside = inheritedIn(node, at, source);
      const isBlock = BLOCKS.test(node.tagName) || node instanceof HTMLTableElement;
      const equation = equations.get(node);
      const leaf = equation ? [ommlNode(equation)] : leafOf(node, inside, pictures);
      if (isBlock) endLine(at);
      if (node instanceof HTMLTableElement) blocks.push(...tableOf(node, inside));
      else if (leaf) line.push(...leaf.map(piece => piece.mark(inside.set)));
      else for (const child of node.childNodes) visit(child, inside);
      if (isBlock) endLine(inside);
    };
    for (const child of parent.childNodes) visit(child, around);
    endLine(around);
    return blocks;
  }

  function tableOf(table: HTMLTableElement, at: Inherited): Node[] {
    /** By its first column: a cell from above, and how many more rows it takes. */
    const above = new Map<number, { span: number; rows: number }>();
    const rows = [...table.rows]
      .filter(row => row.cells.length > 0)
      .map(row => {
        const cells: NewCell[] = [];
        let column = 0;
        const passMerged = () => {
          for (let cell = above.get(column); cell?.rows; cell = above.get(column)) {
            cell.rows--;
            cells.push({ blocks: [], span: cell.span, merges: "continue" });
            column += cell.span;
          }
        };
        for (const cell of [...row.cells].slice(0, MOST_COLUMNS)) {
          passMerged();
          const span = Math.min(cell.colSpan, MOST_COLUMNS);
          const inside = {
            pPr: "",
            set: at.set,
            room: { ...at.room, width: at.room.width / row.cells.length },
          };
          const merges = cell.rowSpan > 1 ? "restart" : undefined;
          cells.push({ blocks: blocksIn(cell, inheritedIn(cell, inside, source)), span, merges });
          above.set(column, { span, rows: cell.rowSpan - 1 });
          column += span;
        }
        passMerged();
        return cells;
      });
    return rows.length > 0 ? [tableNode(rows, at.room.width, source, columnWidths(table))] : [];
  }

  const blocks = blocksIn(body, { pPr, room, set: [marks.run.create({ rPr })] });
  // Two tables that touch are one to Word.
  return blocks.flatMap((block, index) =>
    block.type === nodes.table && blocks[index - 1]?.type === nodes.table
      ? [nodes.paragraph.create(), block]
      : block,
  );
}

/** Of each column in pixels, where the table says that of all of them. Workbooks do, whose cells have narrower margins. */
function columnWidths(table: HTMLTableElement): number[] {
  const columns = table.querySelectorAll<HTMLTableColElement>(
    ":scope > colgroup > col, :scope > colgroup:not(:has(col))",
  );
  const widths = [...columns].flatMap(({ span, width }) => Array<number>(span).fill(Number(width)));
  return widths.every(width => width > 0) ? widths.map(width => width + 10) : [];
}

/** One that cannot be read stays as it is written: the text around it matters more. */
function equationOrSource(latex: string): Node[] {
  try {
    return [equationNode(latex)];
  } catch (error) {
    if (error instanceof LatexError) return inlineOf(latex, []);
    throw error;
  }
}

/** An equation as its author wrote it, where the page tells that and it can be read, or else as it is shown. */
function equationIn(math: Element, set: readonly Mark[]): Node[] {
  const latex = math.querySelector("annotation[encoding='application/x-tex']")?.textContent;
  try {
    if (latex) return [equationNode(latex).mark(set)];
  } catch {
    // What it shows can still be read.
  }
  const element = tryParseXml(new XMLSerializer().serializeToString(math));
  const omml = element && mathmlToOmml(element);
  return omml ? [ommlNode(omml).mark(set)] : inlineOf(math.textContent ?? "", set);
}

/** Only pictures that stand in the HTML itself: nothing is fetched. */
async function picturesIn(body: Element): Promise<Map<Element, Picture>> {
  const pictures = new Map<Element, Picture>();
  for (const image of body.querySelectorAll("img")) {
    const [, type, base64] =
      /^data:(image\/[^;,]+);base64,(.*)$/s.exec(image.getAttribute("src") ?? "") ?? [];
    const picture =
      type &&
      base64 &&
      (await (async () => pictureOfFile(bytesOf(base64), type))().catch(() => undefined));
    const width = Number(image.getAttribute("width"));
    if (picture)
      pictures.set(
        image,
        width > 0
          ? { ...picture, width, height: (picture.height * width) / picture.width }
          : picture,
      );
  }
  return pictures;
}

function leafOf(
  element: HTMLElement,
  { room }: Inherited,
  pictures: ReadonlyMap<Element, Picture>,
): Node[] | undefined {
  const picture = pictures.get(element);
  const alt = element.getAttribute("alt") ?? "";
  if (element.tagName === "IMG")
    return picture ? [pictureNode(picture, room, alt)] : inlineOf(alt, []);
  if (element.dataset.latex) return equationOrSource(element.dataset.latex);
  if (element.classList.contains("page-break")) return [pageBreakNode()];
  return element.tagName === "BR" ? inlineOf("\n", []) : undefined;
}

const countings: Readonly<Record<string, Counting["format"]>> = {
  ...{ A: "upperLetter", a: "lowerLetter", I: "upperRoman", i: "lowerRoman" },
  ...{ "upper-alpha": "upperLetter", "lower-alpha": "lowerLetter" },
  ...{ "upper-latin": "upperLetter", "lower-latin": "lowerLetter" },
  ...{ "upper-roman": "upperRoman", "lower-roman": "lowerRoman" },
};

/** A text in a font of signs, or of Vietnamese before Unicode, in letters that any font has. */
const readable = (text: string, font = "") => vietnameseText(mapSymbolText(text, font), font);

/** Writes on the elements the fonts that only a style sheet gives them, as Office's does to most of a text. */
function giveFonts(page: Document): void {
  for (const { textContent } of page.querySelectorAll("style")) {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(textContent);
    for (const rule of [...sheet.cssRules].reverse())
      if (rule instanceof CSSStyleRule && rule.style.fontFamily)
        for (const element of page.querySelectorAll<HTMLElement>(rule.selectorText))
          element.style.fontFamily ||= rule.style.fontFamily;
  }
}

/** What stands before the items of a list, which some programs say of these. */
function markerOf(list: HTMLElement): string {
  const said = [list, ...list.querySelectorAll<HTMLElement>(":scope > li")].map(
    element => element.style.listStyleType || element.getAttribute("type"),
  );
  return said.find(Boolean) ?? "";
}

/** Whether the items have their letters or numbers as text, as the answers on many web pages do. */
const isLabelledByHand = (list: HTMLElement) =>
  markerOf(list) === "none" &&
  /^\s*(?:(?:\p{L}|\d+)[.):]|[-–•])\s/u.test(list.querySelector("li")?.textContent ?? "");

/** Makes two lists of one that goes on with another number, since a list only says where it begins. */
function partLists(body: Element): void {
  for (const item of body.querySelectorAll<HTMLLIElement>("ol > li[value]")) {
    const list = item.parentElement as HTMLOListElement;
    const items = [...list.querySelectorAll(":scope > li")];
    const place = items.indexOf(item);
    if (item.value === list.start + place) continue;
    const rest = list.cloneNode() as HTMLOListElement;
    rest.start = item.value;
    rest.append(...items.slice(place));
    list.after(rest);
  }
}

function inheritedIn(element: HTMLElement, around: Inherited, source: Source): Inherited {
  const { tagName, style } = element;
  let { pPr, set, list, item } = around;
  const restyle = (changes: Changes) => {
    set = marks.run.create({ rPr: changed("w:rPr", rPrOf(set), changes) }).addToSet(set);
  };
  const level = Number(/^H([1-6])$/.exec(tagName)?.[1]);
  if (level) {
    const { paragraph, run } = headingChanges(level, source);
    pPr = changed("w:pPr", "", paragraph);
    if (paragraph["w:pStyle"]) set = [marks.run.create()];
    else restyle(run);
  }
  const isList = tagName === "UL" || tagName === "OL";
  if (isList && isLabelledByHand(element)) {
    pPr = changed("w:pPr", pPr, { "w:numPr": null, "w:ind": list && { "w:left": 720 } });
    list = item = undefined;
  } else if (isList) {
    const start = Number(element.getAttribute("start")) || 1;
    const format = tagName === "OL" ? countings[markerOf(element)] : undefined;
    const isOwn = start > 1 || format !== undefined;
    const outer = list?.tag === tagName && !isOwn ? list : undefined;
    const numId = outer?.numId ?? newListId(tagName === "UL" ? "bullet" : "ordered");
    const level = Math.min(8, (list?.level ?? -1) + 1);
    const xml = isOwn ? listXml(numId, { level, start, format }) : outer?.xml;
    list = { numId, tag: tagName, level, xml };
  }
  if (tagName === "LI" && list) {
    pPr = changed("w:pPr", pPr, { ...listChanges(list.numId, list.level), "w:ind": null });
    item = { hasBegun: false, indent: 360 * (list.level + 1) };
  }
  if (tagName === "BLOCKQUOTE") pPr = changed("w:pPr", pPr, { "w:ind": { "w:left": 567 } });
  const align = /^(?:left|center|right|justify)$/.exec(
    style.textAlign || (element.getAttribute("align") ?? ""),
  )?.[0];
  if (align)
    pPr = changed("w:pPr", pPr, { "w:jc": { "w:val": align === "justify" ? "both" : align } });
  const href = tagName === "A" ? (element.getAttribute("href") ?? "") : "";
  if (isWebAddress(href)) {
    restyle(linkLook);
    set = marks.within.create({ path: [linkWrapper(href)] }).addToSet(set);
  }
  const isLight = /^(?:normal|[1-5]00)$/.test(style.fontWeight);
  restyle(
    typeChanges({
      ...typeOfTag[tagName],
      ...(isLight ? { bold: undefined } : style.fontWeight && { bold: true }),
      ...(style.fontStyle === "italic" && { italic: true }),
      ...(/^su(?:b|per)$/.test(style.verticalAlign) && {
        height: style.verticalAlign === "sub" ? "subscript" : "superscript",
      }),
      ...(/underline/.test(style.textDecoration + style.getPropertyValue("--underline")) && {
        underline: true,
      }),
    }),
  );
  const [font = ""] = (style.fontFamily || (element.getAttribute("face") ?? "")).split(",");
  return {
    ...around,
    ...(font && { font: font.replace(/["']/g, "").trim() }),
    pPr,
    set,
    list,
    item,
    keepsSpace: around.keepsSpace || tagName === "PRE" || element.classList.contains("run"),
  };
}

/** A block's last line break, and the blank before its end, show nothing in HTML. */
function trimmed(line: readonly Node[]): Node[] {
  const last = line.at(-1);
  if (last?.attrs.text === "\n" || last?.text === " ") return line.slice(0, -1);
  return last?.text?.endsWith(" ")
    ? [...line.slice(0, -1), last.cut(0, last.text.length - 1)]
    : [...line];
}
