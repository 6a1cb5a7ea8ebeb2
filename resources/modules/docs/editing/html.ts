/** HTML, from the clipboard or from the assistant, as blocks. Only its words and their plain looks come along. */
import type { Node } from "prosemirror-model";
import { sum } from "../../../../main/common/values.ts";
import {
  type Block,
  type CellPlace,
  hasCells,
  isOneParagraph,
  type List,
  type Look,
  looksApart,
  onlyTable,
  type Paragraph,
  type Piece,
  type Table,
} from "../../common/copied/content.ts";
import { readHtml } from "../../common/copied/read-html.ts";
import { withLabel } from "../../common/copied/words.ts";
import { type ListXml, listXml, newListId } from "../model/lists.ts";
import { type Changes, changed } from "../model/properties.ts";
import { inlineOf, marks, nodes, type Wrapper } from "../model/schema.ts";
import { TWIPS_PER_PX } from "../showing/css.ts";
import type { Looks } from "../showing/looks.ts";
import { linkLook, listChanges, marksForLetters, typeChanges } from "./format.ts";
import {
  linkWrapper,
  type NewCell,
  ommlNode,
  pageBreakNode,
  pictureNode,
  type roomAt,
  tableNode,
} from "./insert.ts";
import { headingChanges } from "./paragraph-kinds.ts";

/** What the new blocks are written into. Plain text takes the properties given here. */
export interface Surroundings {
  readonly looks: Looks;
  readonly room: ReturnType<typeof roomAt>;
  readonly pPr: string;
  readonly rPr: string;
  /** Cells alone go into those of a table, which keeps its widths, its letters and where its columns have them. */
  readonly inCell?: boolean;
  /** The first paragraph goes on in a line that has begun, where no list tells its number. */
  readonly inLine?: boolean;
  /** Called with the number of the pictures that do not come along. */
  readonly miss?: (count: number) => void;
  /** Whether a link may lead there; all links that were read when absent. */
  readonly mayLead?: (href: string) => boolean;
}

const MOST_COLUMNS = 63;
/** Workbooks tell the widths of their columns, and their cells have narrower margins. */
const WIDER_MARGINS = 10;
/** Of its width, below which a table gets smaller letters; and these, in points. */
const TIGHT = 0.85;
const USUAL = 11;
const SMALLEST = 7;
/** In twips. */
const NARROW_MARGIN = 40;

/** The colours that Word's own marker has, which can take them away again. */
// biome-ignore format: a table
const markers: Readonly<Record<string, string>> = {
  "#ffff00": "yellow", "#00ff00": "green", "#00ffff": "cyan", "#ff00ff": "magenta", "#0000ff": "blue",
  "#ff0000": "red", "#000080": "darkBlue", "#008080": "darkCyan", "#008000": "darkGreen", "#800080": "darkMagenta",
  "#800000": "darkRed", "#808000": "darkYellow", "#808080": "darkGray", "#c0c0c0": "lightGray",
};

/** Workbooks copy a cell as a table too. The frame that somebody drew around a rule in a text is one. */
const OF_WORKBOOK = /<html[^>]+office:excel|<table[^>]+\bborder="?0/;

const properties = {
  bold: ["w:b", "w:bCs"],
  italic: ["w:i", "w:iCs"],
  underline: ["w:u"],
  strike: ["w:strike"],
  colour: ["w:color"],
  highlight: ["w:highlight", "w:shd"],
};

const filling = (colour: string) =>
  `<w:shd w:val="clear" w:color="auto" w:fill="${colour.slice(1).toUpperCase()}"/>`;

/** `rtf` stands beside the HTML of office programs, and has its pictures. */
export async function blocksOfHtml(
  html: string,
  surroundings: Surroundings,
  rtf?: string,
): Promise<Node[]> {
  const { blocks, lost } = await readHtml(html, rtf);
  if (lost > 0) surroundings.miss?.(lost);
  const around = looksApart(blocks).flatMap(name => properties[name].map(one => [one, null]));
  const rPr = changed("w:rPr", surroundings.rPr, Object.fromEntries(around));
  const table = onlyTable(blocks);
  const inCell = surroundings.inCell === true && table !== undefined;
  const isWords = !inCell && table && !hasCells(table) && OF_WORKBOOK.test(html);
  const written = isWords ? (table.rows[0]?.[0]?.cell.blocks ?? []) : blocks;
  // A single item brings no number into a line.
  const isJoined = surroundings.inLine && !isOneParagraph(written);
  const numbered = written.map((block, index) =>
    isJoined && index === 0 && block.kind === "paragraph" && block.list?.isOrdered
      ? withLabel(block)
      : block,
  );
  return nodesOf(numbered, { ...surroundings, rPr, inCell });
}

/** Contents as the blocks of a document. */
function nodesOf(given: readonly Block[], surroundings: Surroundings): Node[] {
  const { looks, mayLead } = surroundings;
  const { source } = looks;
  const numberings = new Map<List, { numId: string; xml?: ListXml }>();
  const links = new Map<Look["link"], Wrapper>();

  /** A list shares the numbering of the one around it where it begins right below an item of that. */
  function numberingOf(list: List, start: number, above?: Block) {
    const { isOrdered, level, letters: format, sign } = list;
    const numId = newListId(isOrdered ? "ordered" : "bullet");
    const isUsual = format === undefined && sign === undefined;
    const outer = above?.kind === "paragraph" && above.number ? above.list : undefined;
    const isWithin = isUsual && outer?.isOrdered === isOrdered && outer.level === level - 1;
    const made = (isWithin && start === 1 && numberings.get(outer)) ||
      numberings.get(list) || {
        numId,
        ...((!isUsual || start > 1) && { xml: listXml(numId, { level, start, format, sign }) }),
      };
    numberings.set(list, made);
    // Those within it count anew below its next item.
    for (const [one, shared] of numberings)
      if (shared === made && one.level > level) numberings.delete(one);
    return made;
  }

  function paragraphOf(
    paragraph: Paragraph,
    { pPr, rPr, room }: Surroundings,
    above?: Block,
  ): Node {
    const { heading, list, number, indent, align } = paragraph;
    const side = surroundings.inCell ? undefined : align;
    const title = heading ? headingChanges(heading, source) : undefined;
    const numbering = list && number ? numberingOf(list, number, above) : undefined;
    const left = list && !number ? 360 * (list.level + 1) : indent && Math.round(indent * 20);
    const numbers: Changes =
      list && numbering
        ? { ...listChanges(numbering.numId, list.level), "w:ind": null }
        : list === undefined
          ? {}
          : { "w:numPr": null };
    const attrs = {
      pPr: changed("w:pPr", title ? "" : pPr, {
        ...title?.paragraph,
        ...numbers,
        ...(left && { "w:ind": { "w:left": left } }),
        ...(side && { "w:jc": { "w:val": side === "justify" ? "both" : side } }),
      }),
      list: numbering?.xml ?? null,
    };
    const isStyled = title?.paragraph["w:pStyle"];
    const plain = isStyled ? "" : changed("w:rPr", rPr, title?.run ?? {});
    const letters = paragraph.pieces.flatMap(piece =>
      inlineNodes(piece, room).map(node => {
        const run = marks.run.create({ rPr: changed("w:rPr", plain, changesOf(piece.look)) });
        const set = run.addToSet(within(piece.look));
        return node.mark(marksForLetters(set, attrs, looks));
      }),
    );
    return nodes.paragraph.create(attrs, letters);
  }

  function within({ link }: Look) {
    if (!link || mayLead?.(link.href) === false) return [];
    const wrapper = links.get(link) ?? linkWrapper(link.href);
    links.set(link, wrapper);
    return [marks.within.create({ path: [wrapper] })];
  }

  function tableOf(table: Table, { room, rPr }: Surroundings): Node {
    const widths = table.widths.map(width => width + WIDER_MARGINS);
    const share = room.width / TWIPS_PER_PX / sum(widths);
    // Columns that are made narrow would have their words a letter to a line.
    const isWide = !surroundings.inCell && widths.length > 0 && share < TIGHT;
    const size = Math.max(SMALLEST, Math.round(USUAL * share * 2) / 2);
    const letters = isWide ? changed("w:rPr", rPr, typeChanges({ size })) : rPr;
    const rows = table.rows.map((places, row) => {
      const cells: NewCell[] = [];
      for (let column = 0; column < Math.min(places.length, MOST_COLUMNS); ) {
        const place = places[column];
        cells.push(cellOf(place, row, { room, rPr: letters, columns: places.length }));
        column += place?.cell.width ?? 1;
      }
      return cells;
    });
    return tableNode(rows, room.width, source, widths, isWide ? NARROW_MARGIN : undefined);
  }

  function cellOf(
    place: CellPlace | undefined,
    row: number,
    { room, rPr, columns }: Pick<Surroundings, "room" | "rPr"> & { columns: number },
  ): NewCell {
    if (!place) return { blocks: [] };
    const { width: span, height, fill, blocks } = place.cell;
    const shading = fill && filling(fill);
    if (place.row < row) return { blocks: [], span, shading, merges: "continue" };
    const inside = { ...room, width: (room.width * span) / columns };
    return {
      blocks: blocksOf(blocks, { ...surroundings, pPr: "", rPr, room: inside }),
      span,
      shading,
      merges: height > 1 ? "restart" : undefined,
    };
  }

  function blocksOf(given: readonly Block[], around: Surroundings): Node[] {
    const written = given.map((block, index) =>
      block.kind === "table"
        ? tableOf(block, around)
        : paragraphOf(block, around, given[index - 1]),
    );
    // Two tables that touch are one to Word.
    return written.flatMap((block, index) =>
      block.type === nodes.table && written[index - 1]?.type === nodes.table
        ? [nodes.paragraph.create(), block]
        : block,
    );
  }

  return blocksOf(given, surroundings);
}

function inlineNodes(piece: Piece, room: Surroundings["room"]): Node[] {
  switch (piece.kind) {
    case "text":
      return inlineOf(piece.text, []);
    case "equation":
      return [ommlNode(piece.omml)];
    case "picture":
      return piece.picture
        ? [pictureNode(piece.picture, room, piece.alt)]
        : inlineOf(piece.alt, []);
    case "pageBreak":
      return [pageBreakNode()];
  }
}

function changesOf({ isCode, highlight, link, ...type }: Look): Changes {
  const marker = highlight && markers[highlight];
  return {
    ...typeChanges({ ...type, ...(isCode && { font: "Consolas" }) }),
    ...(link && linkLook),
    ...(marker && { "w:highlight": { "w:val": marker } }),
    ...(highlight && !marker && { "w:shd": filling(highlight) }),
  };
}
