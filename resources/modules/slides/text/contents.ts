/** What was copied, as text of a slide: in the font and size of the text around it, with the looks that mean something. */
import type { EditorState, Transaction } from "prosemirror-state";
import type { Paragraph as SlideParagraph, TextRun } from "../../../../main/deck/model/index.ts";
import {
  paragraphsHtml,
  paragraphsText,
  runsHtml,
} from "../../../../main/deck/writers/clip/html.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import {
  type Block,
  begins,
  type List,
  looksApart,
  type Paragraph,
  type Piece,
} from "../../common/copied/content.ts";
import { type Item, itemsIn, textOf } from "../../common/copied/words.ts";
import { hangingAt, numberHang, runToType } from "./formatting.ts";
import { linkOf, piecesOf } from "./paragraphs.ts";
import { attrsOf, type Format, type Look, type RunAttrs, runOf } from "./schema.ts";

export const RAISED = 30;
export const LOWERED = -25;

/** A line of text on a slide, which has no tables within its text. */
interface Line {
  readonly pieces: readonly Piece[];
  readonly source?: Paragraph;
  readonly item?: Item | undefined;
}

const tab: Piece = { kind: "text", text: "\t", look: {} };

function linesOf(blocks: readonly Block[]): Line[] {
  const items = itemsIn(blocks);
  return blocks.flatMap((block): Line[] => {
    if (block.kind === "paragraph")
      return [{ pieces: block.pieces, source: block, item: items.get(block) }];
    return block.rows.map((places, row) => ({
      pieces: places.flatMap((place, column) => {
        const own = begins(place, row, column) ? linesOf(place?.cell.blocks ?? []) : [];
        const cell = own.flatMap(({ pieces }) => pieces);
        return column > 0 ? [tab, ...cell] : cell;
      }),
    }));
  });
}

/** The look of pasted letters, where others have a given one. */
function lookOf({ look }: Piece, around: Look): Look {
  const { bold, italic, underline, strike, height, colour, highlight, link } = look;
  const letters = colour ?? (highlight && "#000000");
  return {
    ...around,
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(underline && { underline }),
    ...(strike && { strike }),
    baseline: height && (height === "superscript" ? RAISED : LOWERED),
    ...(letters && { color: letters, colorFollowsTheme: undefined, colorInherited: undefined }),
    ...(highlight && { highlight }),
    ...(link && { hyperlink: link.href }),
  };
}

const plain: Readonly<Record<ReturnType<typeof looksApart>[number], Look>> = {
  bold: { bold: false },
  italic: { italic: false },
  underline: { underline: false },
  strike: { strike: undefined },
  colour: { color: undefined, colorFollowsTheme: undefined, colorInherited: undefined },
  highlight: { highlight: undefined },
};

/** In EMU, how far the deck lets a new bullet hang. */
const BULLET_HANG = 228_600;

/** The format of an item that its slide can count by itself, in digits from 1 on; nothing for any other. */
function itemFormats(size?: number): (line: Line) => Format | undefined {
  /** The last numbers, by their levels. */
  const counted: number[] = [];
  return ({ item, source }) => {
    const { isOrdered = false, letters, level = 0 } = source?.list ?? {};
    counted.length = item ? Math.min(counted.length, level + 1) : 0;
    if (!item) return undefined;
    const number = counted[level] ?? 0;
    if (isOrdered && (letters || item.number !== number + 1)) return undefined;
    if (isOrdered) counted[level] = item.number;
    return {
      bullet: { type: isOrdered ? "number" : "char" },
      ...hangingAt(level, isOrdered ? -numberHang(size) : -BULLET_HANG),
    };
  };
}

/** Puts contents in the selection's place, each paragraph after the first like the one it is in. */
export function withContents(state: EditorState, blocks: readonly Block[]): Transaction {
  const typed = runToType(state);
  const { field: _, ...here } = typed.look;
  const apart = looksApart(blocks).map(name => plain[name]);
  const around: Look = Object.assign(here, ...apart);
  const run: RunAttrs = { ...typed, look: around };
  const tr = state.tr.deleteSelection();
  const { type, attrs } = tr.selection.$from.parent;
  // Where a list goes on, it has its own numbers or signs.
  const isInList = /char|number/.test(attrsOf(tr.selection.$from.parent).format.bullet?.type ?? "");
  const formatOf = itemFormats(around.fontSize);
  for (const [i, line] of linesOf(blocks).entries()) {
    const { item, pieces } = line;
    if (i) tr.split(tr.selection.from, 1, [{ type, attrs: { ...attrs, run } }]);
    const { $from } = tr.selection;
    const isNew = i > 0 || $from.parent.content.size === 0;
    const format = isInList || !isNew ? undefined : formatOf(line);
    if (format)
      tr.setNodeAttribute($from.before(), "format", {
        ...attrsOf($from.parent).format,
        ...format,
      });
    const label = item && !isInList && !format ? piecesOf(`${item.label} `, run) : [];
    const nodes = pieces.flatMap(piece =>
      piecesOf(textOf(piece), { ...run, look: lookOf(piece, around) }),
    );
    for (const node of [...label, ...nodes]) tr.replaceSelectionWith(node, false);
  }
  return tr.setStoredMarks(piecesOf("x", run)[0]?.marks ?? null);
}

const schemes = {
  upperLetter: "alphaUcPeriod",
  lowerLetter: "alphaLcPeriod",
  upperRoman: "romanUcPeriod",
  lowerRoman: "romanLcPeriod",
} as const;

/** The same as the paragraphs of a new text, whose letters have a given look. */
export function slideParagraphs(blocks: readonly Block[], around: Look = {}): SlideParagraph[] {
  /** By its level: the list that goes on there, and the number with which its stretch begins. */
  const open: ({ list: List; startAt: number } | undefined)[] = [];
  return linesOf(blocks).map(({ item, pieces, source }) => {
    const { list, align, heading } = source ?? {};
    const isBold = heading !== undefined;
    const runs = pieces.flatMap((piece): TextRun[] => {
      const text = textOf(piece);
      return text ? [{ ...lookOf(piece, around), ...(isBold && { bold: true }), text }] : [];
    });
    if (!item || !list) {
      open.length = 0;
      return { runs, ...(align && { align }) };
    }
    const { level, isOrdered, letters } = list;
    open.length = level + 1;
    const before = open[level];
    const { startAt } = before?.list === list ? before : { startAt: item.number };
    open[level] = { list, startAt };
    const numType = letters ? schemes[letters] : "arabicPeriod";
    return {
      runs,
      ...hangingAt(level, -numberHang(around.fontSize)),
      bullet: isOrdered
        ? { type: "number", numType, ...(startAt > 1 && { startAt }) }
        : { type: "char" },
    };
  });
}

/** The same as edits of a text, which keep all of its look that they do not name. */
export const editsOfContents = (blocks: readonly Block[]): EditParagraph[] =>
  linesOf(blocks).map(({ item, pieces }) => {
    const label = item ? [{ text: `${item.label} `, link: null }] : [];
    const runs = pieces.map(piece => {
      const { bold, italic, underline, strike, baseline = 0, color, highlight } = lookOf(piece, {});
      const look = { bold, italic, underline, strike, baseline, color, highlight };
      return { ...look, text: textOf(piece), link: linkOf(piece.look.link?.href) };
    });
    const written = [...label, ...runs];
    return { runs: written.length > 0 ? written : [{ text: "", link: null }] };
  });

/** The selected text in the forms that pages and other programs read. A part of a line is no paragraph. */
export function copiedFrom({ doc, selection }: EditorState): Readonly<Record<string, string>> {
  const paragraphs: SlideParagraph[] = [];
  doc.cut(selection.from, selection.to).forEach(paragraph => {
    const { format } = attrsOf(paragraph);
    const runs = paragraph.children.map(piece => ({
      ...runOf(piece, paragraph).look,
      text: piece.textContent,
    }));
    paragraphs.push({ ...format, runs });
  });
  const [only, ...others] = paragraphs;
  const isPart = others.length === 0;
  return {
    "text/html": isPart ? runsHtml(only?.runs ?? []) : paragraphsHtml(paragraphs),
    "text/plain": paragraphsText(isPart ? [{ runs: only?.runs ?? [] }] : paragraphs),
  };
}
