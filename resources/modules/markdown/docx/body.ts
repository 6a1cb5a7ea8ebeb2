/*
 * Turns a Markdown tree into the XML of a Word document's body, with the relations, pictures,
 * numbered lists and footnotes that this XML cites. A first walk gathers the definitions, since a
 * reference may stand before its own. Then functions for blocks and for words call each other down
 * the tree and return strings, while shared arrays grow in the order in which things are met.
 * Numbers in the XML come from places in these arrays, so entries must be neither reordered nor
 * removed, and the XML and the arrays belong together.
 */
import type { List, ListItem, Nodes, PhrasingContent, Root, RootContent, Table } from "mdast";
import { EMU_PER_PX } from "../../../../main/common/units.ts";
import { escapeXmlAttribute, escapeXmlText } from "../../../../main/common/xml/tags.ts";
import type { NewBody } from "../../../../main/docx/new/index.ts";
import type { Relation } from "../../../../main/docx/new/parts.ts";
import { pictureXml } from "../../../../main/docx/new/picture.ts";
import type { Picture } from "../../common/office-picture.ts";
import { type HtmlPiece, piecesOf } from "../raw-html.ts";
import { webAddress } from "../web-address.ts";

/**
 * Copied with additions on the way down the tree, so bold within italic has both and nothing needs
 * undoing on the way up.
 */
interface Look {
  readonly bold?: true;
  readonly italic?: true;
  readonly struck?: true;
  readonly style?: "Hyperlink" | "CodeText" | "FootnoteReference";
  readonly height?: "superscript" | "subscript" | undefined;
}

/**
 * A closing tag maps to undefined, which takes the height away again.
 */
const heights = {
  sup: "superscript",
  sub: "subscript",
  "/sup": undefined,
  "/sub": undefined,
} as const;

const lineEnd = "<w:r><w:br/></w:r>";
/** Between the margins of an A4 page. */
const textWidth = 5_731_200;

/** The text of a Markdown tree in Word's own terms. */
export function bodyOf(root: Root, pictures: ReadonlyMap<string, Picture>): NewBody {
  const relations: Relation[] = [];
  const media: Picture[] = [];
  const numberedLists: { start: number; level: number }[] = [];
  const footnotes: string[] = [];
  const noteNumbers = new Map<string, number>();
  /** Those whose text is being written, each cited by the one before it. */
  const openNotes: string[] = [];
  const addresses = new Map<string, string>();
  const notes = new Map<string, RootContent[]>();
  // They may stand in a quote or a list, and the first of a name counts.
  const define = (node: Nodes) => {
    if (node.type === "definition" && !addresses.has(node.identifier))
      addresses.set(node.identifier, node.url);
    if (node.type === "footnoteDefinition" && !notes.has(node.identifier))
      notes.set(node.identifier, node.children);
    if ("children" in node) node.children.forEach(define);
  };
  define(root);

  const relate = (type: Relation["type"], target: string): string => {
    // Taken before the push, so the first is rId10 and the next rId11.
    const id = `rId${relations.length + 10}`;
    relations.push({ id, type, target });
    return id;
  };

  function runs(nodes: readonly PhrasingContent[], look: Look = {}): string {
    // In Markdown, inline tags are siblings of the words they enclose: H<sub>2</sub>O is five
    // nodes. So the look has to change while the row is walked, in order, and holds until the next
    // tag.
    let now = look;
    const html = (piece: HtmlPiece): string => {
      if ("words" in piece) return textRun(piece.words, now);
      // A width that is missing or no number becomes NaN or 0, and `picture` then takes the
      // picture's own.
      if ("picture" in piece) return picture(piece.picture, "", now, Number(piece.width));
      if (piece.tag === "br") return lineEnd;
      now = { ...look, height: heights[piece.tag] };
      return "";
    };
    return nodes
      .map(node =>
        node.type === "html" ? piecesOf(node.value).map(html).join("") : run(node, now),
      )
      .join("");
  }

  function run(node: PhrasingContent, look: Look): string {
    switch (node.type) {
      case "text":
        return textRun(node.value, look);
      case "strong":
        return runs(node.children, { ...look, bold: true });
      case "emphasis":
        return runs(node.children, { ...look, italic: true });
      case "delete":
        return runs(node.children, { ...look, struck: true });
      case "inlineCode":
        return textRun(node.value, { ...look, style: "CodeText" });
      case "break":
        return lineEnd;
      case "link":
        return link(node.url, node.children, look);
      case "linkReference":
        return link(addresses.get(node.identifier) ?? "", node.children, look);
      case "image":
        return picture(node.url, node.alt ?? "", look);
      case "imageReference":
        return picture(addresses.get(node.identifier) ?? "", node.alt ?? "", look);
      case "footnoteReference":
        return footnote(node.identifier);
      default:
        return "";
    }
  }

  function link(address: string, children: readonly PhrasingContent[], look: Look): string {
    // Other addresses, such as "#part" or "other.md", leave just their words, in the look around
    // them.
    if (!/^(https?:|mailto:)/i.test(address)) return runs(children, look);
    const content = runs(children, { ...look, style: "Hyperlink" });
    return `<w:hyperlink r:id="${relate("hyperlink", escapeXmlAttribute(address))}">${content}</w:hyperlink>`;
  }

  function picture(source: string, alt: string, look: Look = {}, shownWidth = 0): string {
    const onWeb = webAddress(source);
    // The last try finds "my cat.png" for a source written as "my%20cat.png".
    const found = pictures.get(onWeb ?? source) ?? pictures.get(decodedAddress(source));
    // A link cannot hold another.
    if (!found && onWeb && look.style !== "Hyperlink") {
      return link(onWeb, [{ type: "text", value: alt || source }], look);
    }
    if (!found) return textRun(alt || source, { ...look, italic: true });
    // `indexOf` gives -1 for a new picture, hence 0 here, and `push` returns its number from 1. A
    // picture used twice is stored once, but each use has its own relation.
    let number = media.indexOf(found) + 1;
    if (!number) number = media.push(found);
    const id = relate("image", `media/image${number}.${found.format}`);
    // One scale for both sides keeps the proportions: a picture of 1200 by 800 shown at 300 wide
    // has 0.25 and is 200 high. A width beyond the text's is cut down to it.
    const scale = Math.min(shownWidth || found.width, textWidth / EMU_PER_PX) / found.width;
    const [x = 0, y = 0] = [found.width, found.height].map(pixels =>
      Math.round(pixels * EMU_PER_PX * scale),
    );
    // `relate` has just added an entry, so this number differs for each drawing, even of the same
    // picture.
    return `<w:r>${pictureXml({ id, number: relations.length, alt, x, y })}</w:r>`;
  }

  function footnote(identifier: string): string {
    if (openNotes.length) return noteWithinNote(identifier);
    const known = noteNumbers.get(identifier);
    // Word shows the text of a note only once.
    if (known) return textRun(String(known), { style: "FootnoteReference" });
    // The place is taken before the text is written. `push` returns the new length, so numbers
    // start at 1 and a known one is never falsy.
    const number = footnotes.push("");
    noteNumbers.set(identifier, number);
    // While this is open, notes cited in the text go to `noteWithinNote`.
    openNotes.push(identifier);
    const mark = '<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteRef/></w:r>';
    // A note without text or definition still needs a paragraph, to hold the mark.
    const text = blocks(notes.get(identifier) ?? [], { style: "FootnoteText" }) || paragraph("");
    // Without the g flag only the first paragraph gets the mark, right behind its properties.
    footnotes[number - 1] = text.replace(/(?<=<\/w:pPr>)/, `${mark}${textRun(" ", {})}`);
    openNotes.pop();
    return `<w:r><w:rPr><w:rStyle w:val="FootnoteReference"/></w:rPr><w:footnoteReference w:id="${number}"/></w:r>`;
  }

  /** Word takes no notes in notes, so the text stands in brackets where it is cited. */
  function noteWithinNote(identifier: string): string {
    // Stops notes that cite each other: if a cites b and b cites a, the a within b is left out.
    if (openNotes.includes(identifier)) return "";
    openNotes.push(identifier);
    const text = runs(phrasesOf(notes.get(identifier) ?? []));
    openNotes.pop();
    return textRun(" (", {}) + text + textRun(")", {});
  }

  function blocks(nodes: readonly RootContent[], format: Format = {}): string {
    return nodes.map(node => block(node, format)).join("");
  }

  function block(node: RootContent, format: Format): string {
    switch (node.type) {
      case "paragraph":
        return paragraph(runs(node.children), format);
      case "heading":
        return paragraph(runs(node.children), { ...format, style: `Heading${node.depth}` });
      case "blockquote":
        return blocks(node.children, { ...format, style: "Quote" });
      case "list":
        // A list in an item of level 0 gets level 1. Quotes pass the level on, so a list in a
        // quote in an item is nested as well.
        return list(node, format.level === undefined ? 0 : format.level + 1);
      case "code": {
        // Each line needs its own run, as `textRun` would make a space of the line end.
        const lines = node.value.split("\n").map(line => textRun(line, {}));
        return paragraph(lines.join(lineEnd), { ...format, style: "Code" });
      }
      case "table":
        return table(node);
      case "thematicBreak":
        return '<w:p><w:pPr><w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="C9CED6"/></w:pBdr></w:pPr></w:p>';
      case "html": {
        const content = runs([node]);
        // HTML that gives no runs leaves no empty paragraph behind.
        return content && paragraph(content, format);
      }
      default:
        return "";
    }
  }

  function list({ ordered, start, children }: List, level: number): string {
    // All bulleted lists share number 1. Each ordered list has its own from 2 on, so its count
    // starts anew; an outer list is entered before those inside it.
    const number = ordered ? numberedLists.push({ start: start ?? 1, level }) + 1 : 1;
    return children.map(child => item(child, { level, number })).join("");
  }

  /** Only the first paragraph of an item has its number, bullet or box; the others stand below it. */
  function item({ checked, children }: ListItem, place: { level: number; number: number }): string {
    const box = typeof checked === "boolean" ? textRun(checked ? "☑ " : "☐ ", {}) : "";
    return children
      .map((child, index) => {
        // A box takes the place of the bullet, so even the first paragraph counts as continuing
        // and is only indented.
        const format: Format = { ...place, style: "ListItem", continues: index > 0 || box !== "" };
        if (index || !box || child.type !== "paragraph") return block(child, format);
        return paragraph(box + runs(child.children), format);
      })
      .join("");
  }

  function table({ align, children }: Table): string {
    // The longest row decides; shorter ones are filled up with empty cells. The 1 prevents a
    // division by zero.
    const columns = Math.max(1, ...children.map(row => row.children.length));
    // Rounded down: three columns get 3008 each, and the table's width is given as 9024.
    const width = Math.floor(9026 / columns);
    const side = (name: string) =>
      `<w:${name} w:val="single" w:sz="4" w:space="0" w:color="C9CED6"/>`;
    const borders = ["top", "left", "bottom", "right", "insideH", "insideV"].map(side).join("");
    const rows = children.map((row, index) => {
      const cells = Array.from({ length: columns }, (_, column) => {
        const content = runs(row.children[column]?.children ?? [], index ? {} : { bold: true });
        const aligned = paragraph(content, { style: "TableText", align: align?.[column] });
        const shade = index ? "" : '<w:shd w:val="clear" w:color="auto" w:fill="F3F4F6"/>';
        return `<w:tc><w:tcPr><w:tcW w:w="${width}" w:type="dxa"/>${shade}</w:tcPr>${aligned}</w:tc>`;
      });
      // Word repeats a row marked as header on every page that the table reaches.
      return `<w:tr>${index ? "" : "<w:trPr><w:tblHeader/></w:trPr>"}${cells.join("")}</w:tr>`;
    });
    const grid = `<w:gridCol w:w="${width}"/>`.repeat(columns);
    // Without a paragraph between them two tables would become one.
    return `<w:tbl><w:tblPr><w:tblW w:w="${width * columns}" w:type="dxa"/><w:tblBorders>${borders}</w:tblBorders></w:tblPr><w:tblGrid>${grid}</w:tblGrid>${rows.join("")}</w:tbl>${paragraph("")}`;
  }

  const xml = blocks(root.children);
  return { xml, relations, media, numberedLists, footnotes };
}

/** What blocks say, in one line. */
function phrasesOf(nodes: readonly Nodes[]): PhrasingContent[] {
  return nodes.flatMap((node, index): PhrasingContent[] => {
    // Blocks are parted by one space: a paragraph "a" and a list of "b" and "c" become "a b c".
    const space = index ? [{ type: "text", value: " " } as const] : [];
    if (node.type === "code") return [...space, { type: "inlineCode", value: node.value }];
    if (node.type === "paragraph" || node.type === "heading" || node.type === "tableCell")
      return [...space, ...node.children];
    return "children" in node ? [...space, ...phrasesOf(node.children)] : [];
  });
}

interface Format {
  readonly style?: string;
  readonly align?: "left" | "right" | "center" | null | undefined;
  /** Set inside lists. */
  readonly level?: number;
  readonly number?: number;
  readonly continues?: boolean;
}

function paragraph(
  content: string,
  { style, align, level, number, continues }: Format = {},
): string {
  const isItem = level !== undefined && number !== undefined;
  // Word's schema fixes the order of these elements. It has nine list levels, 0 to 8, so deeper
  // ones stay at 8, while the indent of continuing paragraphs grows on.
  const properties = [
    style && `<w:pStyle w:val="${style}"/>`,
    isItem &&
      !continues &&
      `<w:numPr><w:ilvl w:val="${Math.min(level, 8)}"/><w:numId w:val="${number}"/></w:numPr>`,
    isItem && continues && `<w:ind w:left="${360 * (level + 1)}"/>`,
    align && `<w:jc w:val="${align}"/>`,
  ];
  // The properties are written even when empty, because `footnote` looks for their closing tag.
  return `<w:p><w:pPr>${properties.filter(Boolean).join("")}</w:pPr>${content}</w:p>`;
}

function textRun(text: string, { bold, italic, struck, style, height }: Look): string {
  const properties = [
    style && `<w:rStyle w:val="${style}"/>`,
    bold && "<w:b/>",
    italic && "<w:i/>",
    struck && "<w:strike/>",
    height && `<w:vertAlign w:val="${height}"/>`,
  ];
  const look = properties.filter(Boolean).join("");
  // A line end inside a paragraph is a space.
  const content = escapeXmlText(text.replaceAll("\n", " "));
  // Without `preserve` Word would drop spaces at the ends of a run, such as the one before a
  // bracketed note.
  return `<w:r>${look && `<w:rPr>${look}</w:rPr>`}<w:t xml:space="preserve">${content}</w:t></w:r>`;
}

/**
 * A stray percent sign, as in "100%.png", makes decoding throw; the source then counts as written.
 */
function decodedAddress(source: string): string {
  try {
    return decodeURIComponent(source);
  } catch {
    return source;
  }
}
