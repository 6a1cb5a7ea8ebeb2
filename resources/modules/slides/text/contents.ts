/** What was copied, as text of a slide: in the font and size of the text around it, with the looks that mean something. */
import { Fragment, type Node, Slice } from "prosemirror-model";
import type { EditorState, Transaction } from "prosemirror-state";
import { type Numerals, usualBullet } from "../../../../main/common/lists/labels.ts";
import { lookup } from "../../../../main/common/values.ts";
import type {
  BulletSpec,
  Paragraph as SlideParagraph,
  TextRun,
} from "../../../../main/deck/model/index.ts";
import {
  paragraphsHtml,
  paragraphsText,
  runsHtml,
} from "../../../../main/deck/writers/clip/html.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import {
  type Block,
  begins,
  isOneParagraph,
  isSaid,
  type List,
  looksApart,
  type Paragraph,
  type Piece,
} from "../../common/copied/content.ts";
import { readWords } from "../../common/copied/read-html.ts";
import { labelIn, textOf, withLabel } from "../../common/copied/words.ts";
import { deck, indexOfSlide } from "../deck/state.ts";
import { DEEPEST_LEVEL, hangingAt, numberHang, runToType } from "./formatting.ts";
import { linkOf, piecesOf } from "./paragraphs.ts";
import { textPlaceIn, typedInOf } from "./place.ts";
import { attrsOf, type Format, type Look, type RunAttrs, runOf, schema } from "./schema.ts";

export const RAISED = 30;
export const LOWERED = -25;

/** A line of text on a slide, which has no tables within its text. */
interface Line {
  readonly pieces: readonly Piece[];
  readonly source?: Paragraph;
}

const plainText = (text: string): Piece => ({ kind: "text", text, look: {} });

/** Contents in which the labels that a slide cannot write by itself are text: it has none before an empty line. */
export const listedOnSlide = (blocks: readonly Block[]): Block[] =>
  blocks.map(block =>
    block.kind === "table" || (block.list && bulletOf(block.list) && block.pieces.some(isSaid))
      ? block
      : withLabel(block),
  );

function linesOf(blocks: readonly Block[]): Line[] {
  return listedOnSlide(blocks).flatMap((block): Line[] => {
    if (block.kind === "paragraph") return [{ pieces: block.pieces, source: block }];
    return block.rows.map((places, row) => ({
      pieces: places.flatMap((place, column) => {
        const own = begins(place, row, column) ? linesOf(place?.cell.blocks ?? []) : [];
        const cell = own.flatMap(({ pieces, source }, i) => [
          ...(i > 0 ? [plainText(" ")] : []),
          ...(source ? withLabel(source).pieces : pieces),
        ]);
        return column > 0 ? [plainText("\t"), ...cell] : cell;
      }),
    }));
  });
}

/** Other decks name their slides alike. */
const THIS_DECK = crypto.randomUUID();

const nameOfSlide = (place: number) => `${THIS_DECK} ${deck.now.slides[place]?.durableId}`;

function linkToSlide(name: string): string | undefined {
  const [from, durableId] = name.split(" ");
  const place = from === THIS_DECK ? indexOfSlide({ durableId }) : -1;
  return place < 0 ? undefined : `slide:${place}`;
}

/** The look of pasted letters, where others have a given one. */
function lookOf({ look }: Piece, around: Look): Look {
  const { bold, italic, underline, strike, height, colour, highlight, link, slide } = look;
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
    ...(slide && { hyperlink: linkToSlide(slide) }),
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

const schemes: Readonly<Record<Numerals, string>> = {
  digits: "arabic",
  upperLetter: "alphaUc",
  lowerLetter: "alphaLc",
  upperRoman: "romanUc",
  lowerRoman: "romanLc",
};
const endings = { "%.": "Period", "%)": "ParenR", "(%)": "ParenBoth" } as const;

/** What a slide has before the items of a list; nothing for those that it cannot write. */
function bulletOf({ isOrdered, letters, sign, level }: List): BulletSpec | undefined {
  const char = sign ?? usualBullet(level);
  if (!isOrdered) return [...char].length === 1 ? { type: "char", char } : undefined;
  const ending = lookup(endings, sign ?? "%.");
  return ending && { type: "number", numType: schemes[letters ?? "digits"] + ending };
}

/**
 * The formats of the items among the lines of a text, asked from line to line: its slide counts them by itself. Signs
 * may have an indent of their own; below numbers, whose words stand further in, they have that of these.
 */
function itemFormats(
  size?: number,
  ofSigns = -numberHang(size),
): (line: Line) => Format | undefined {
  /** By its level: the list that goes on there, and the number with which its stretch begins. */
  const open: ({ list: List; startAt: number } | undefined)[] = [];
  return ({ source }) => {
    const { list, number } = source ?? {};
    if (!list || number === undefined) {
      open.length = 0;
      return undefined;
    }
    const { level, isOrdered } = list;
    open.length = level + 1;
    const before = open[level];
    const { startAt } = before?.list === list ? before : { startAt: number };
    open[level] = { list, startAt };
    const bullet = bulletOf(list);
    const isCounted = open.some(one => one?.list.isOrdered);
    return {
      ...hangingAt(level, isCounted ? -numberHang(size) : ofSigns),
      ...(bullet && { bullet: { ...bullet, ...(isOrdered && startAt > 1 && { startAt }) } }),
    };
  };
}

const numeralsOf = ({ numType = "" }: BulletSpec) => /^(?:alpha|roman)../.exec(numType)?.[0];

/** Has its number or sign as text, and must not get a second one. */
const isLabelled = ({ source }: Line) => source?.list === null;
const UNLISTED: Format = { bullet: { type: "none" } };

/** How an item stands in a text; nothing where it takes the number or sign that the list there has for it. */
function itemWithin(here: Format, item: Format): Format | undefined {
  const { bullet: around, level: from = 0 } = here;
  const { bullet, level = 0, indent = 0 } = item;
  if (!bullet || !around || around.type === "none") return item;
  const isAlike =
    bullet.type === "number"
      ? around.type === "number" && numeralsOf(bullet) === numeralsOf(around)
      : bullet.char === "•" || bullet.char === around.char;
  if (isAlike && level === 0) return undefined;
  return { ...item, ...hangingAt(Math.min(from + level, DEEPEST_LEVEL), indent) };
}

/** A copy of a text here: as it is read when it is pasted, where it was, and with all of its looks. */
interface OwnCopy {
  readonly read: string;
  readonly text: string;
  readonly slice: Slice;
  /** It begins with a line, and not within one. */
  readonly isWhole: boolean;
}

/** The last one. */
let copied: OwnCopy | undefined;

/** The text that is open, among the slides as they stand now; nothing in a master. */
function textNow(): string | undefined {
  const place = textPlaceIn(deck.now);
  const text = place && typedInOf(place);
  return text && JSON.stringify([text, deck.now.slides.map(({ durableId }) => durableId)]);
}

/** The lines below an item that no longer counts, in whose list they go on with the next number. */
function numberedBelow(item: Node, lines: readonly Node[]): Node[] {
  const { bullet, level: from = 0 } = attrsOf(item).format;
  const { numType, startAt } = bullet ?? {};
  let goesOn = true;
  return lines.map(line => {
    const { bullet: own, level = 0 } = attrsOf(line).format;
    const isAlike = own?.type === "number" && own.numType === numType && own.startAt === startAt;
    goesOn &&= level > from || (level === from && isAlike);
    return goesOn && level === from
      ? withBullet(line, { ...own, type: "number", startAt: (startAt ?? 1) + 1 })
      : line;
  });
}

function withBullet(line: Node, bullet: BulletSpec): Node {
  const format = { ...attrsOf(line).format, bullet };
  return line.type.create({ ...line.attrs, format }, line.content);
}

/** Such a copy as it goes on in a line, where the first item of a list has its number as text. */
function inLine(slice: Slice, blocks: readonly Block[], here: Format): Slice {
  const [first, ...others] = slice.content.content;
  const [block] = blocks;
  const shown = block?.kind === "paragraph" && block.list?.isOrdered && labelIn(block);
  if (!first || !shown || isOneParagraph(blocks)) return slice;
  if (!itemWithin(here, attrsOf(first).format)) return slice;
  const label = schema.text(`${shown} `, first.firstChild?.marks);
  const lines = [first.copy(first.content.addToStart(label)), ...numberedBelow(first, others)];
  return new Slice(Fragment.from(lines), slice.openStart, slice.openEnd);
}

/** Puts words in the selection's place that come from the same text, with all of their looks. */
function withOwnWords(state: EditorState, blocks: readonly Block[]): Transaction | undefined {
  if (copied?.read !== JSON.stringify(blocks) || copied.text !== textNow()) return undefined;
  const { slice, isWhole } = copied;
  const tr = state.tr.deleteSelection();
  const { $from } = tr.selection;
  const { parent, parentOffset } = $from;
  const isNew = parent.content.size === 0;
  const isAbove = !isNew && parentOffset === 0 && isWhole;
  tr.replaceSelection(isNew || isAbove ? slice : inLine(slice, blocks, attrsOf(parent).format));
  // Within a line it is a row of words.
  if (slice.content.childCount === 1 || !slice.content.firstChild?.isTextblock) return tr;
  if (isNew || isAbove) tr.setNodeMarkup($from.before(), null, slice.content.firstChild?.attrs);
  // The line that was there is now behind the last of them.
  if (isAbove) tr.setNodeMarkup(tr.selection.$from.before(), null, parent.attrs);
  return tr;
}

/**
 * Puts contents in the selection's place, each paragraph after the first like the one it is in. What was copied in the
 * same text comes back as it was.
 */
export function withContents(state: EditorState, blocks: readonly Block[]): Transaction {
  const own = withOwnWords(state, blocks);
  if (own) return own;
  const typed = runToType(state);
  const { field: _, ...here } = typed.look;
  const apart = looksApart(blocks).map(name => plain[name]);
  const around: Look = Object.assign(here, ...apart);
  const run: RunAttrs = { ...typed, look: around };
  const tr = state.tr.deleteSelection();
  const { type, attrs, content } = tr.selection.$from.parent;
  const { indent: hang = 0, bullet } = attrsOf(tr.selection.$from.parent).format;
  const formats = () => itemFormats(around.fontSize, hang < 0 ? hang : undefined);
  let formatOf = formats();
  // A single item brings no number into a line, nor one without words into a list that counts.
  const isPart = content.size > 0 && isOneParagraph(blocks);
  const isPlain = (block: Block) =>
    isPart ||
    (bullet?.type === "number" && block.kind === "paragraph" && !block.pieces.some(isSaid));
  const lines = linesOf(
    blocks.map(block => (isPlain(block) ? { ...block, list: undefined } : block)),
  );
  for (const [i, line] of lines.entries()) {
    const { source, pieces } = line;
    if (i) tr.split(tr.selection.from, 1, [{ type, attrs: { ...attrs, run } }]);
    const { $from } = tr.selection;
    const isNew = i > 0 || $from.parent.content.size === 0;
    const here = attrsOf($from.parent).format;
    const format = formatOf(line);
    const own = format ? itemWithin(here, format) : isLabelled(line) ? UNLISTED : undefined;
    if (own && isNew) tr.setNodeAttribute($from.before(), "format", { ...here, ...own });
    const shown = own && !isNew && source && labelIn(source);
    const label = shown ? piecesOf(`${shown} `, run) : [];
    // Of its list only the items below stand in one here, which begins with their number.
    if (label.length > 0) formatOf = formats();
    const nodes = pieces.flatMap(piece =>
      piecesOf(textOf(piece), { ...run, look: lookOf(piece, around) }),
    );
    for (const node of [...label, ...nodes]) tr.replaceSelectionWith(node, false);
  }
  return tr.setStoredMarks(piecesOf("x", run)[0]?.marks ?? null);
}

/** The same as the paragraphs of a new text, whose letters have a given look. */
export function slideParagraphs(blocks: readonly Block[], around: Look = {}): SlideParagraph[] {
  const formatOf = itemFormats(around.fontSize);
  return linesOf(blocks).map(line => {
    const { align, heading } = line.source ?? {};
    const isBold = heading !== undefined;
    const runs = line.pieces.flatMap((piece): TextRun[] => {
      const text = textOf(piece);
      return text ? [{ ...lookOf(piece, around), ...(isBold && { bold: true }), text }] : [];
    });
    return { runs, ...(formatOf(line) ?? (align && { align })) };
  });
}

/** The same as edits of a text, which keep all of its look that they do not name. */
export function editsOfContents(blocks: readonly Block[]): EditParagraph[] {
  const formatOf = itemFormats();
  return linesOf(blocks).map(line => {
    const runs = line.pieces.map(piece => {
      const shown = lookOf(piece, {});
      const { bold, italic, underline, strike, baseline = 0, color, highlight, hyperlink } = shown;
      const look = { bold, italic, underline, strike, baseline, color, highlight };
      return { ...look, text: textOf(piece), link: linkOf(hyperlink) };
    });
    const { bullet, level, indent = 0 } = formatOf(line) ?? {};
    return {
      runs: runs.length > 0 ? runs : [{ text: "", link: null }],
      ...(bullet && { bullet: bullet.type, bulletSpec: bullet, bulletHangEmu: -indent, level }),
    };
  });
}

/** The selected lines. The number of one that is selected from its middle does not come along. */
function linesIn({ doc, selection: { $from, from, to } }: EditorState): readonly Node[] {
  const lines = doc.cut(from, to).children;
  const [first, ...others] = lines;
  return first && $from.parentOffset > 0 && attrsOf(first).format.bullet?.type === "number"
    ? [
        withBullet(first, { type: "none" }),
        ...(first.content.size > 0 ? numberedBelow(first, others) : others),
      ]
    : lines;
}

/** The selected text in the forms that pages and other programs read. A part of a line is no paragraph. */
export function copiedFrom(state: EditorState): Readonly<Record<string, string>> {
  const { doc, selection } = state;
  const paragraphs = linesIn(state).map((paragraph): SlideParagraph => {
    const runs = paragraph.children.map(piece => ({
      ...runOf(piece, paragraph).look,
      text: piece.textContent,
    }));
    return { ...attrsOf(paragraph).format, runs };
  });
  const [only, ...others] = paragraphs;
  const isPart = others.length === 0;
  const html = isPart
    ? runsHtml(only?.runs ?? [], nameOfSlide)
    : paragraphsHtml(paragraphs, nameOfSlide);
  const text = textNow();
  const read = JSON.stringify(readWords(html).blocks);
  const slice = doc.slice(selection.from, selection.to);
  copied = text ? { read, text, slice, isWhole: selection.$from.parentOffset === 0 } : undefined;
  return {
    "text/html": html,
    "text/plain": paragraphsText(isPart ? [{ runs: only?.runs ?? [] }] : paragraphs),
  };
}
