import { fontOfLetters } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { ownAttribute, xmlElement } from "../../../../main/common/xml/patch.ts";
import type {
  DocxParagraphFormat,
  DocxStyleDisplay,
  ListKind,
  ListMembership,
  NumberingDef,
  RunProperties,
  TabStop,
} from "../../../../main/docx/index.ts";
import { headingLevelOf, resolveNumPr } from "../../../../main/docx/text/lists-and-headings.ts";
import { mirrored, readParagraphFormat } from "../../../../main/docx/text/paragraph-format.ts";
import { readRunProperties } from "../../../../main/docx/text/run-properties.ts";
import {
  attributesOf,
  childrenNamed,
  firstChild,
  isOn,
  type Maybe,
  tryParseXml,
  valOf,
} from "../../../../main/docx/xml/nodes.ts";
import { elementBlock } from "../../../../main/docx/xml/raw.ts";
import { defined, integerOf, lookup } from "../../../../main/docx/xml/values.ts";
import { isNewList, type ListXml, newListDefinition, newListKind } from "../model/lists.ts";
import type { Source } from "../model/source.ts";
import {
  borderCss,
  colourCss,
  css,
  type Declarations,
  fontCss,
  letterCss,
  onGroundCss,
  px,
  spacingCss,
} from "./css.ts";

/** A paragraph's properties with all that its style and its list add. */
export interface ParagraphLook {
  readonly css: string;
  readonly styleId: string | undefined;
  readonly format: DocxStyleDisplay;
  readonly list: ListMembership | undefined;
  readonly level: number | undefined;
}

type Type = RunProperties & { vanish?: boolean; raisedHalfPoints?: number };

/** What holds where a file says nothing at all. */
const BARE = { fontAscii: "Times New Roman", sizeHalfPoints: 20 };
const BULLET_INDENT = { indentLeft: 720, hanging: 360, firstLine: undefined };

/** How the text of one document looks. A document uses few properties again and again, so each is read once. */
export class Looks {
  readonly source: Source;
  /** The file's lists, and those made since. */
  readonly lists: Map<string, NumberingDef>;
  readonly #runs = new Map<string, { type: Type; css: string }>();
  readonly #paragraphs = new Map<string, ParagraphLook>();
  readonly #usualStyle: string | undefined;
  /** The definitions of the file's lists. */
  #numbering: Maybe;
  /** Those of each list that has come from another document. */
  readonly #learnt = new Map<string, Maybe>();
  readonly #defaults: DocxStyleDisplay;

  constructor(source: Source) {
    this.source = source;
    this.lists = new Map(source.context.numbering);
    this.#usualStyle = [...source.context.styles.values()].find(
      style => style.isDefault && style.type === "paragraph",
    )?.styleId;
    this.#defaults = {
      ...BARE,
      ...source.docDefaults,
      ...defined({ fontAscii: source.docDefaults?.asciiFont }),
    };
  }

  /** For the element around all text. */
  get rootCss(): string {
    return css({ ...typeCss(this.#defaults), ...spacingCss(this.#defaults) });
  }

  run(rPr: string): { type: Type; css: string } {
    let look = this.#runs.get(rPr);
    if (!look) {
      const type = this.#typeOf(rPr ? tryParseXml(rPr) : undefined);
      look = { type, css: runCss(type) };
      this.#runs.set(rPr, look);
    }
    return look;
  }

  paragraph(pPr: string): ParagraphLook {
    const look =
      this.#paragraphs.get(pPr) ?? this.#readParagraph(pPr ? tryParseXml(pPr) : undefined);
    this.#paragraphs.set(pPr, look);
    return look;
  }

  /** A list from another document; to be told before a paragraph that is in it. */
  learn(list: ListXml): void {
    const numId = ownAttribute(list.num, "w:numId") ?? "";
    const definition = this.lists.has(numId) ? undefined : newListDefinition(numId, list);
    if (!definition) return;
    this.lists.set(numId, definition);
    this.#learnt.set(numId, tryParseXml(xmlElement("w:numbering", {}, list.abstract + list.num)));
  }

  /** All that holds for a run in a paragraph. */
  effective(pPr: string, rPr: string): DocxStyleDisplay & Type {
    return { ...this.#defaults, ...defined(this.paragraph(pPr).format), ...this.run(rPr).type };
  }

  /** The font that draws the letters of a run. */
  font(pPr: string, rPr: string): string {
    return (
      this.run(rPr).type.fontAscii ??
      this.paragraph(pPr).format.fontAscii ??
      this.#defaults.fontAscii ??
      ""
    );
  }

  /** The one by which they are to be read. */
  letterFont(pPr: string, rPr: string, text: string): string {
    return fontOfLetters(this.font(pPr, rPr), this.source.context.oldFonts, text);
  }

  #style(id: string | undefined): DocxStyleDisplay {
    const { styles } = this.source.context;
    return (styles.get(id ?? "") ?? styles.get(this.#usualStyle ?? ""))?.display ?? {};
  }

  #typeOf(rPr: Maybe): Type {
    const { context } = this.source;
    const style = context.styles.get(valOf(rPr, "w:rStyle") ?? "");
    const raised = /^(?:foot|end)note reference$/i.test(style?.name ?? "")
      ? "superscript"
      : undefined;
    return defined<Type>({
      vertAlign: raised,
      ...style?.display,
      ...readRunProperties(rPr, context, false),
      ...defined({
        vanish: isOn(rPr, "w:vanish"),
        raisedHalfPoints: integerOf(valOf(rPr, "w:position")),
      }),
    });
  }

  #readParagraph(pPr: Maybe): ParagraphLook {
    const { context } = this.source;
    const styleId = valOf(pPr, "w:pStyle");
    const own = readParagraphFormat(pPr) ?? {};
    const style = this.#style(styleId);
    const list = this.#listOf(pPr);
    const ofList = list && this.#indentsOf(list);
    const inherited = firstChild(pPr, "w:numPr")
      ? { ...style, ...ofList }
      : { ...ofList, ...style };
    const tabStops = mergedStops(style.tabStops, own.tabStops);
    const align = (own.bidi && lookup(mirrored, style.align)) || style.align;
    const format = {
      ...inherited,
      align,
      ...asStyle(own),
      ...writtenIndents(pPr),
      ...writtenFrame(pPr, own, style),
      tabStops,
    };
    const mark = this.#typeOf(firstChild(pPr, "w:rPr"));
    const size = format.sizeHalfPoints ?? this.#defaults.sizeHalfPoints ?? BARE.sizeHalfPoints;
    const declarations = {
      ...paragraphCss(format, own),
      "--mark": mark.sizeHalfPoints && mark.sizeHalfPoints !== size && mark.sizeHalfPoints / size,
      ...frameCss(attributesOf(pPr, "w:framePr")),
      ...(list && labelCss({ ...mark, ...this.#labelTypeOf(list) }, list.kind, size)),
      "--hanging": list && px(Math.max(0, -(format.indentFirstLineTwips ?? 0))),
    };
    return { css: css(declarations), styleId, format, list, level: headingLevelOf(context, pPr) };
  }

  /** The file knows nothing of a list that was made since it was opened. */
  #listOf(pPr: Maybe): ListMembership | undefined {
    const { context } = this.source;
    const list = resolveNumPr(context, pPr);
    if (!list || context.numbering.has(list.numId) || !isNewList(list.numId)) return list;
    const made = this.lists.get(list.numId) ?? newListDefinition(list.numId);
    if (made) this.lists.set(list.numId, made);
    return { ...list, kind: newListKind(list.numId) };
  }

  /** What the level of a list says of its labels alone. */
  #labelTypeOf({ numId, ilvl }: ListMembership): Type {
    this.#numbering ??= tryParseXml(elementBlock(this.source.numberingXml, "w:numbering"));
    const numbering = this.#learnt.get(numId) ?? this.#numbering;
    const named = (name: string, id: string | undefined) =>
      childrenNamed(numbering, name).find(one => one.attributes[`${name}Id`] === id);
    const levelOf = (parent: Maybe) =>
      childrenNamed(parent, "w:lvl").find(one => one.attributes["w:ilvl"] === String(ilvl));
    const own = childrenNamed(named("w:num", numId), "w:lvlOverride").map(levelOf).find(Boolean);
    const level = own ?? levelOf(named("w:abstractNum", this.lists.get(numId)?.abstractNumId));
    return this.#typeOf(firstChild(level, "w:rPr"));
  }

  #indentsOf({ numId, ilvl }: ListMembership): DocxStyleDisplay {
    const { indentLeft, hanging, firstLine } =
      this.lists.get(numId)?.levels.get(ilvl) ?? BULLET_INDENT;
    return defined({
      indentLeftTwips: indentLeft,
      indentFirstLineTwips: hanging ? -hanging : firstLine,
    });
  }
}

function labelCss(type: Type, kind: ListKind, size: number): Declarations {
  return {
    // Bullets are shown as letters that their own font does not have.
    "--label-font": kind === "ordered" && fontCss(type.fontAscii)["font-family"],
    "--label-weight": either(type.bold, "bold", "normal"),
    "--label-style": either(type.italic, "italic", "normal"),
    "--label-colour": colourCss(type.color),
    "--label-size": type.sizeHalfPoints && type.sizeHalfPoints / size,
  };
}

function asStyle(own: DocxParagraphFormat): DocxStyleDisplay {
  return defined<DocxStyleDisplay>({
    ...own,
    align: own.align === "distribute" ? "justify" : own.align,
    spaceBeforeTwips: own.spaceBefore,
    spaceAfterTwips: own.spaceAfter,
    indentLeftTwips: own.indentLeft,
    indentRightTwips: own.indentRight,
    indentFirstLineTwips: own.indentFirstLine,
  });
}

/** An indent of nothing takes back that of the style, which the reader's format does not tell. */
function writtenIndents(pPr: Maybe): DocxStyleDisplay {
  const written = attributesOf(pPr, "w:ind");
  const zero = (...names: string[]) =>
    names.some(name => integerOf(written[name]) === 0) ? 0 : undefined;
  const hasFirst = integerOf(written["w:hanging"]) || integerOf(written["w:firstLine"]);
  return defined({
    indentLeftTwips: zero("w:left", "w:start"),
    indentRightTwips: zero("w:right", "w:end"),
    indentFirstLineTwips: hasFirst ? undefined : zero("w:firstLine", "w:hanging"),
  });
}

const borderSides = { t: "top", b: "bottom", l: "left", r: "right" } as const;
type Side = keyof typeof borderSides;

/** Each side that is written takes the place of the style's, also where it says that no line is there. */
function writtenFrame(
  pPr: Maybe,
  own: DocxParagraphFormat,
  style: DocxStyleDisplay,
): DocxStyleDisplay {
  const frames = childrenNamed(pPr, "w:pBdr");
  const ownerOf = (side: Side) =>
    frames.some(frame => firstChild(frame, `w:${borderSides[side]}`)) ? own : style;
  const sides = (Object.keys(borderSides) as Side[]).filter(side =>
    ownerOf(side).borders?.includes(side),
  );
  return {
    borders: sides.join(""),
    borderLines: Object.fromEntries(
      sides.map(side => [side, ownerOf(side).borderLines?.[side] ?? {}]),
    ),
  };
}

function mergedStops(inherited: readonly TabStop[] = [], own: readonly TabStop[] = []): TabStop[] {
  return [...inherited.filter(({ pos }) => !own.some(stop => stop.pos === pos)), ...own]
    .filter(({ val }) => val !== "clear" && val !== "bar")
    .sort((a, b) => a.pos - b.pos);
}

/** A paragraph in a frame at one side, as page numbers often are, lets the next one run beside it. */
function frameCss({
  "w:xAlign": side = "",
  "w:w": width,
}: Readonly<Record<string, string>>): Declarations {
  if (width) return {};
  if (side === "center") return { "text-align": "center", height: 0 };
  return { float: /right|outside/.test(side) && "right" };
}

function paragraphCss(format: DocxStyleDisplay, own: DocxParagraphFormat): Declarations {
  const { borders = "", borderLines } = format;
  const lines = Object.entries(borderSides).flatMap(([letter, side]) => {
    const { color, szPt = 0.5 } = borderLines?.[letter as Side] ?? {};
    return borders.includes(letter)
      ? [[`--border-${side}`, borderCss({ style: "single", color, szEighths: szPt * 8 })]]
      : [];
  });
  const { indentLeftTwips: start = 0, indentFirstLineTwips: first = 0 } = format;
  // A frame and a ground reach as far out as the first line does.
  const hanging = lines.length > 0 || format.shadingFill ? Math.max(0, -first) : 0;
  return {
    ...typeCss(format),
    ...spacingCss(format),
    ...Object.fromEntries(lines),
    direction: own.bidi && "rtl",
    "text-align": format.align,
    "margin-inline-start": px(start - hanging || undefined),
    "padding-inline-start": px(hanging || undefined),
    "margin-inline-end": px(format.indentRightTwips || undefined),
    "text-indent": px(first || undefined),
    "background-color": colourCss(format.shadingFill),
    ...onGroundCss(format.shadingFill),
  };
}

const either = (value: boolean | undefined, on: string, off: string) =>
  value === undefined ? undefined : value ? on : off;

function typeCss(type: DocxStyleDisplay): Declarations {
  return {
    // The other font is that of East Asian letters, and says nothing of the rest.
    ...fontCss(type.fontAscii),
    "font-size": type.sizeHalfPoints && `${type.sizeHalfPoints / 2}pt`,
    "font-weight": either(type.bold, "bold", "normal"),
    "font-style": either(type.italic, "italic", "normal"),
    // A line that a paragraph draws cannot be taken back by a run, so the runs draw theirs.
    "--underline": either(type.underline, "underline", "initial"),
    "--strike": either(type.strike, "line-through", "initial"),
    ...letterCss(type.color),
    "letter-spacing": px(type.charSpacingTwips),
    "text-transform": type.caps && (type.caps === "all" ? "uppercase" : "none"),
    "font-variant-caps": type.caps === "small" && "small-caps",
  };
}

const highlights: Readonly<Record<string, string>> = {
  green: "lime",
  darkYellow: "olive",
  darkGreen: "green",
};

export function runCss(type: Type): string {
  const { highlight, vertAlign, raisedHalfPoints } = type;
  const size = type.sizeHalfPoints ? `${type.sizeHalfPoints / 3}pt` : "0.67em";
  return css({
    ...typeCss(type),
    "background-color":
      highlight && /^\w+$/.test(highlight)
        ? (highlights[highlight] ?? highlight)
        : colourCss(type.shading),
    // A highlight lies over it, and says nothing to them.
    ...onGroundCss(type.shading),
    "vertical-align": raisedHalfPoints && `${raisedHalfPoints / 2}pt`,
    ...(vertAlign && {
      "font-size": size,
      "vertical-align": vertAlign === "superscript" ? "super" : "sub",
      "line-height": 0,
    }),
    display: type.vanish && "none",
  });
}
