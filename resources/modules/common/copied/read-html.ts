/** HTML, from the clipboard or from the assistant, as its contents. */
import { mayBeCopied } from "../../../../main/common/allowed-url.ts";
import { bytesOf } from "../../../../main/common/base64.ts";
import { LatexError, latexToOmml } from "../../../../main/common/equations/read-latex.ts";
import { mathmlToOmml } from "../../../../main/common/equations/read-mathml.ts";
import { BULLETS, TOLD } from "../../../../main/common/lists/html.ts";
import { usualBullet } from "../../../../main/common/lists/labels.ts";
import { clamp, lookup } from "../../../../main/common/values.ts";
import { tryParseXml } from "../../../../main/common/xml/tree.ts";
import { type Picture, pictureOfFile } from "../office-picture.ts";
import type { Block, Cell, CellPlace, List, Paragraph, Piece, Table } from "./content.ts";
import { type OpenList, takeLabels } from "./labelled-items.ts";
import { writeLetters } from "./letters.ts";
import { fillOf, lookFrom, type Said, saidIn, spreadStyles } from "./looks.ts";
import { cleanEquation, takeEquations } from "./office-equations.ts";
import { pictureOfRtf, picturesInRtf, type RtfPicture } from "./rtf-pictures.ts";
import { withEquationTexts } from "./words.ts";

/** What the elements around a piece of HTML have said of it. */
interface Inherited extends Pick<Paragraph, "heading" | "indent" | "align"> {
  readonly said: Said;
  readonly list?: OpenList | null | undefined;
  /** The item of a list around it. Only its first paragraph has a number. */
  readonly item?: { hasBegun: boolean } | undefined;
  readonly keepsSpace?: boolean;
}

const BLOCKS =
  /^(?:P|DIV|H[1-6]|LI|UL|OL|BLOCKQUOTE|PRE|SECTION|ARTICLE|HEADER|FOOTER|MAIN|FIGURE|DT|DD|HR|TR|TD|TH|CAPTION)$/;
const UNSEEN = /^(?:SCRIPT|STYLE|TEMPLATE|HEAD|TITLE|svg)$/;
const WIDEST_SPAN = 100;
/** A forged page could ask for a number of a million letters. */
const HIGHEST_NUMBER = 10_000;
/** In points. */
const QUOTE = 28.35;
const ANSWERS = 36;

const parse = (html: string) => new DOMParser().parseFromString(html, "text/html");

/** Contents, and how many of their pictures lie elsewhere, where nothing is fetched from. */
export interface Read {
  readonly blocks: readonly Block[];
  readonly lost: number;
}

/** Pictures that stand in the HTML itself. */
const HERE = "img[src^='data:image/']";

/** `rtf` is what the same program has put beside the HTML. */
export async function readHtml(html: string, rtf = ""): Promise<Read> {
  const page = parse(html);
  const equations = takeEquations(page.body);
  const pictures = await picturesIn(page.body);
  for (const [image, picture] of besideIn(page, rtf)) {
    const read = await pictureOfRtf(picture, image).catch(() => undefined);
    if (read) pictures.set(image, read);
  }
  const lost = [...page.querySelectorAll(`${SEEN}, ${HERE}`)].filter(one => !pictures.has(one));
  return { blocks: contentsOf(page, equations, pictures), lost: lost.length };
}

/** The same at once, without its pictures, and whether it has any here. */
export function readWords(html: string, rtf = ""): Read & { readonly hasPictures: boolean } {
  const page = parse(html);
  const equations = takeEquations(page.body);
  const hasPictures = page.querySelector(HERE) !== null || besideIn(page, rtf).size > 0;
  const lost = page.querySelectorAll(`${SEEN}:not(${HERE})`).length;
  return { blocks: contentsOf(page, equations, new Map()), lost, hasPictures };
}

/** A picture of one pixel only tells its server that somebody reads. */
const SEEN = "img:not([width='1'], [width='0'])";

/** The pictures in the RTF for those that are files of the program. Only when all are there it is known which is which. */
function besideIn(page: Document, rtf: string): Map<HTMLImageElement, RtfPicture> {
  const images = [...page.querySelectorAll<HTMLImageElement>("img[src^='file:' i]")];
  const pictures = images.length > 0 ? picturesInRtf(rtf) : [];
  return new Map(
    pictures.length === images.length
      ? pictures.map((picture, i) => [images[i] as HTMLImageElement, picture])
      : [],
  );
}

function contentsOf(
  page: Document,
  equations: ReadonlyMap<Element, string>,
  pictures: ReadonlyMap<Element, Picture>,
): Block[] {
  const { body } = page;
  spreadStyles(page);
  writeLetters(body);
  const labelled = takeLabels(page);
  keepNumbersAlone([...labelled.keys(), ...body.querySelectorAll(":is(td, th) ol > li")]);
  /** By what their next items look like, each with where the last one stood. */
  const lists = new Map<string, { list: List; place: unknown }[]>();

  /**
   * The next item of a list, which is the same one wherever its numbers go on: also in other cells. Where several do, it
   * is the one that stood in the same column. In a text nothing tells which it is, unless its items are named.
   */
  function itemOf(open: OpenList, parent: Element): Pick<Paragraph, "list" | "number"> {
    const { name, list, next: number } = open;
    const place = parent instanceof HTMLTableCellElement ? parent.cellIndex : (name ?? open);
    const before = (next: number) =>
      lists.getOrInsertComputed(JSON.stringify([name, list, next]), () => []);
    if (list.isOrdered) open.next++;
    const known = before(number);
    const at = known.length > 1 ? known.findLastIndex(one => one.place === place) : 0;
    open.list = (at < 0 ? undefined : known.splice(at, 1)[0]?.list) ?? { ...list };
    before(open.next).push({ list: open.list, place });
    return { list: open.list, number };
  }

  function blocksIn(parent: Element, around: Inherited): Block[] {
    const blocks: Block[] = [];
    let line: Piece[] = [];
    const endLine = ({ heading, list, indent, align, item }: Inherited) => {
      if (line.length > 0) {
        const about = { heading, indent, align, list: list === null ? null : list?.list };
        const begun = list && item && !item.hasBegun ? itemOf(list, parent) : undefined;
        const pieces = withEquationTexts(trimmed(line));
        blocks.push({ kind: "paragraph", ...about, ...begun, pieces });
        if (item) item.hasBegun = true;
      }
      line = [];
    };
    const write = (text: string, said: Said) => {
      if (text) line.push({ kind: "text", text, look: lookFrom(said) });
    };
    const visit = (node: Node, at: Inherited) => {
      if (node instanceof Text) {
        const text = at.keepsSpace ? node.data : node.data.replace(/[ \t\r\n]+/g, " ");
        const last = line.at(-1);
        const isAfterSpace =
          !at.keepsSpace && (!last || (last.kind === "text" && /[ \n]$/.test(last.text)));
        write(isAfterSpace ? text.replace(/^ /, "") : text, at.said);
      }
      if (node instanceof Element && node.localName === "math")
        line.push(equationIn(node, at.said));
      if (!(node instanceof HTMLElement) || UNSEEN.test(node.tagName)) return;
      // Web pages show an equation by other means beside the one that they mean.
      if (node.ariaHidden === "true" && node.parentElement?.querySelector("math")) return;
      const inside = inheritedIn(node, at, labelled.get(node));
      const isBlock = BLOCKS.test(node.tagName) || node instanceof HTMLTableElement;
      if (isBlock) endLine(at);
      const isInner = /^[OU]L$/.test(node.tagName) && !node.previousElementSibling;
      if (isInner && at.list && !at.item?.hasBegun) {
        // Who copies from within an item on has its number, but not its words.
        if (at.list.list.isOrdered) at.list.next++;
        if (at.item) at.item.hasBegun = true;
      }
      const leaf = leafOf(node, inside.said);
      if (node instanceof HTMLTableElement) {
        if (node.caption) blocks.push(...blocksIn(node.caption, inside));
        const table = tableOf(node, inside);
        if (table) blocks.push(table);
      } else if (leaf) line.push(leaf);
      else for (const child of node.childNodes) visit(child, inside);
      if (isBlock) endLine(inside);
    };
    for (const child of parent.childNodes) visit(child, around);
    endLine(around);
    return blocks;
  }

  function tableOf(table: HTMLTableElement, { said }: Inherited): Table | undefined {
    const lines = [...table.rows].map(row =>
      // One that is merged with the cell above it may be there, unseen.
      [...row.cells].filter(cell => !cell.hidden),
    );
    const filled = lines.filter(cells => cells.length > 0);
    if (filled.length === 0) return undefined;
    const rows: (CellPlace | undefined)[][] = filled.map(() => []);
    for (const [row, cells] of filled.entries()) {
      let column = 0;
      for (const element of cells) {
        while (rows[row]?.[column]) column++;
        const width = Math.min(element.colSpan, WIDEST_SPAN);
        const height = Math.max(1, Math.min(element.rowSpan, rows.length - row));
        const blocks = blocksIn(element, inheritedIn(element, { said }));
        const cell: Cell = { blocks, width, height, fill: fillOf(element) };
        for (const covered of rows.slice(row, row + height))
          for (let right = 0; right < width; right++)
            covered[column + right] ??= { cell, row, column };
        column += width;
      }
    }
    return { kind: "table", rows: rows.map(cells => Array.from(cells)), widths: widthsOf(table) };
  }

  function leafOf(element: HTMLElement, said: Said): Piece | undefined {
    const look = lookFrom(said);
    const { omml } = element.dataset;
    const equation = equations.get(element) ?? (omml && cleanEquation(omml));
    if (equation) return { kind: "equation", omml: equation, look };
    if (element instanceof HTMLImageElement) {
      if (!element.matches(SEEN)) return undefined;
      const source = element.matches(HERE) && { source: element.src };
      return { kind: "picture", picture: pictures.get(element), ...source, alt: element.alt, look };
    }
    if (element.dataset.latex) return equationOrSource(element.dataset.latex, said);
    if (element.classList.contains("page-break")) return { kind: "pageBreak", look };
    if (element.tagName === "BR") return { kind: "text", text: "\n", look };
    const tabs = /mso-tab-count:\s*(\d)/.exec(element.dataset.style ?? "")?.[1];
    return tabs ? { kind: "text", text: "\t".repeat(Number(tabs)), look } : undefined;
  }

  return blocksIn(body, { said: {} });
}

/** Of each column, where the table says that of all of them. */
function widthsOf(table: HTMLTableElement): number[] {
  const columns = table.querySelectorAll<HTMLTableColElement>(
    ":scope > colgroup > col, :scope > colgroup:not(:has(col))",
  );
  const widths = [...columns].flatMap(({ span, width }) => Array<number>(span).fill(Number(width)));
  return widths.every(width => width > 0) ? widths : [];
}

/** One that cannot be read stays as it is written: the text around it matters more. */
function equationOrSource(latex: string, said: Said): Piece {
  const look = lookFrom(said);
  try {
    return { kind: "equation", omml: latexToOmml(latex), look };
  } catch (error) {
    if (error instanceof LatexError) return { kind: "text", text: latex, look };
    throw error;
  }
}

/** An equation as its author wrote it, where the page tells that and it can be read, or else as it is shown. */
function equationIn(math: Element, said: Said): Piece {
  const latex = math.querySelector("annotation[encoding='application/x-tex']")?.textContent;
  const written = latex && equationOrSource(latex, said);
  if (written && written.kind === "equation") return written;
  const element = tryParseXml(new XMLSerializer().serializeToString(math));
  const omml = element && mathmlToOmml(element);
  const look = lookFrom(said);
  return omml
    ? { kind: "equation", omml, look }
    : { kind: "text", text: math.textContent ?? "", look };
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

const countings: Readonly<Record<string, List["letters"]>> = {
  ...{ A: "upperLetter", a: "lowerLetter", I: "upperRoman", i: "lowerRoman" },
  ...{ "upper-alpha": "upperLetter", "lower-alpha": "lowerLetter" },
  ...{ "upper-latin": "upperLetter", "lower-latin": "lowerLetter" },
  ...{ "upper-roman": "upperRoman", "lower-roman": "lowerRoman" },
};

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

/** Gives items that have no words a line for their number: it is left out elsewhere. */
function keepNumbersAlone(items: Iterable<Element>): void {
  for (const item of items)
    if (!item.textContent.trim() && !item.querySelector("br, img"))
      item.append(document.createElement("br"));
}

/** Of a list or an item, as it says. */
const numberSaid = (element: Element, name: "start" | "value") =>
  clamp(Number(element.getAttribute(name)) || 1, 1, HIGHEST_NUMBER);

function listIn(element: HTMLElement, around: OpenList | null | undefined): OpenList {
  const isOrdered = element.tagName === "OL";
  const marker = markerOf(element);
  const letters = isOrdered ? countings[marker] : undefined;
  const level = Math.min(8, (around?.list.level ?? -1) + 1);
  const bullet = lookup(BULLETS, element.getAttribute(TOLD) ?? marker);
  const sign = isOrdered || bullet === usualBullet(level) ? undefined : bullet;
  return { list: { isOrdered, level, letters, sign }, next: numberSaid(element, "start") };
}

/** `own`: the list of an element whose label was text. */
function inheritedIn(
  element: HTMLElement,
  around: Inherited,
  own?: OpenList | null | undefined,
): Inherited {
  const { tagName, style } = element;
  let { heading, list, indent, item } = around;
  if (/^H[1-6]$/.test(tagName)) heading = Number(tagName.charAt(1));
  const isList = tagName === "UL" || tagName === "OL";
  if (isList && isLabelledByHand(element)) {
    if (list) indent = ANSWERS;
    list = null;
    item = undefined;
  } else if (isList) list = listIn(element, list);
  if (own !== undefined) list = own;
  if ((tagName === "LI" || own) && list) {
    item = { hasBegun: false };
    if (element.hasAttribute("value")) list.next = numberSaid(element, "value");
    indent = undefined;
  } else if (own === null) item = undefined;
  if (tagName === "BLOCKQUOTE") indent = QUOTE;
  const align = /^(?:left|center|right|justify)$/.exec(
    style.textAlign || (element.getAttribute("align") ?? ""),
  )?.[0] as Paragraph["align"];
  // A browser makes an address on the web of one beside the document.
  const href = (tagName === "A" && (element.dataset.href ?? element.getAttribute("href"))) || "";
  const link = mayBeCopied(href) && { link: { href } };
  const slide = tagName === "A" && { slide: element.dataset.slide };
  const keepsSpace =
    around.keepsSpace ||
    tagName === "PRE" ||
    element.classList.contains("run") ||
    (tagName === "SPAN" && style.whiteSpace.startsWith("pre"));
  return {
    ...around,
    ...(align && { align }),
    ...{ heading, list, indent, item, keepsSpace },
    said: saidIn(element, { ...around.said, ...link, ...slide }),
  };
}

/** A block's last line break, and the blank before its end, show nothing in HTML. */
function trimmed(line: readonly Piece[]): Piece[] {
  const last = line.at(-1);
  if (last?.kind !== "text") return [...line];
  if (last.text === "\n" || last.text === " ") return line.slice(0, -1);
  return last.text.endsWith(" ")
    ? [...line.slice(0, -1), { ...last, text: last.text.slice(0, -1) }]
    : [...line];
}
