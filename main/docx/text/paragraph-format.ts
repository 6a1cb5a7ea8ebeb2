/*
 * Turns the properties of a `w:pPr` into a plain format record. The main reader gathers alignment,
 * toggles, shading, tab stops and the drop cap, then lays spacing, indents and borders over them,
 * which come from helpers that give nothing or an empty record when their element is absent. For
 * several settings silence and an explicit off are kept apart, as undefined and false. Positional
 * tabs and the font of a paragraph without text are read from the paragraph element itself,
 * outside that record.
 */
import { toHundredths } from "../../common/values.ts";
import type {
  DocxParagraphFormat,
  LineSpacing,
  ParagraphAlignment,
  TabStop,
} from "../model/index.ts";
import {
  attributesOf,
  childrenNamed,
  contentElements,
  firstChild,
  isOn,
  type Maybe,
  readToggle,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import {
  defined,
  filled,
  ifSet,
  integerOf,
  isFalse,
  isTrue,
  lookup,
  notEmpty,
  notNegative,
  oneOf,
  parseStrictInt,
  positive,
  some,
  writtenColor,
} from "../xml/values.ts";

const PARAGRAPH_ALIGNMENTS: Readonly<Record<string, ParagraphAlignment>> = {
  left: "left",
  start: "left",
  center: "center",
  right: "right",
  end: "right",
  both: "justify",
  distribute: "distribute",
};

/** Alignment names the sides of a line that runs from the left. */
export const mirrored = { left: "right", right: "left" } as const;
/**
 * The order here is the order of the letters in `borders`: a box on four sides gives "tblr", top
 * and bottom alone give "tb".
 */
const borderSides = [
  ["t", "w:top"],
  ["b", "w:bottom"],
  ["l", "w:left"],
  ["r", "w:right"],
] as const;

/** What a `w:pPr` says of its paragraph's look; nothing when it says nothing. */
export function readParagraphFormat(pPr: Maybe): DocxParagraphFormat | undefined {
  if (!pPr) return undefined;
  // In a paragraph that runs from the right, left and right change places: `w:jc` "start" is
  // looked up as "left" and ends as "right". Centred and justified text has no mirror image and
  // keeps its value.
  const bidi = isOn(pPr, "w:bidi");
  const align = lookup(PARAGRAPH_ALIGNMENTS, valOf(pPr, "w:jc"));
  // For settings where just the explicit off is of interest: a written on gives the same undefined
  // as no element at all.
  const offOnly = (name: string) => (isFalse(valOf(pPr, name)) ? false : undefined);
  const format = filled<DocxParagraphFormat>({
    bidi,
    align: (bidi && lookup(mirrored, align)) ?? align,
    pageBreakBefore: readToggle(pPr, "w:pageBreakBefore"),
    keepNext: isOn(pPr, "w:keepNext"),
    keepLines: isOn(pPr, "w:keepLines"),
    snapToGrid: offOnly("w:snapToGrid"),
    widowControl: offOnly("w:widowControl"),
    contextualSpacing: readToggle(pPr, "w:contextualSpacing"),
    autoSpace: readAutoSpace(pPr),
    shadingFill: readShadingFill(pPr),
    tabStops: readTabStops(pPr),
    dropCap: readDropCap(pPr),
  });
  return filled({ ...format, ...readSpacing(pPr), ...readIndents(pPr), ...readBorders(pPr) });
}

function readSpacing(pPr: XmlElement): DocxParagraphFormat | undefined {
  const spacing = firstChild(pPr, "w:spacing")?.attributes;
  if (!spacing) return undefined;
  // A height of 0 under "atLeast" is kept as it stands, while `lineSpacingOf` drops zero and
  // negative heights under the other rules.
  const line = parseStrictInt(spacing["w:line"]);
  const lineRule = spacing["w:lineRule"];
  return {
    spaceBefore: notNegative(integerOf(spacing["w:before"])),
    spaceAfter: notNegative(integerOf(spacing["w:after"])),
    ...(line === 0 && lineRule === "atLeast"
      ? { lineRawTwips: 0, lineRule }
      : lineSpacingOf(line, lineRule)),
    ...readAutoSpacing(spacing),
  };
}

/** The spacing of lines of a positive height under a rule. */
export function lineSpacingOf(
  line: number | undefined,
  lineRule = "auto",
): LineSpacing | undefined {
  // Under "auto" the height counts in 240ths of a line, so 360 gives a `lineSpacing` of 1.5. Under
  // another rule the height is no multiple, and just the raw twips are passed on.
  if (line === undefined || line <= 0) return undefined;
  return lineRule === "auto"
    ? { lineRawTwips: line, lineSpacing: toHundredths(line / 240), lineRule }
    : { lineRawTwips: line, lineRule };
}

/**
 * Each flag has three outcomes: true, false, or undefined when its attribute is not written.
 */
export function readAutoSpacing(spacing: XmlElement["attributes"]) {
  return {
    spaceBeforeAuto: ifSet(spacing["w:beforeAutospacing"], isTrue),
    spaceAfterAuto: ifSet(spacing["w:afterAutospacing"], isTrue),
  };
}

export function readIndents(pPr: Maybe): DocxParagraphFormat {
  const indent = firstChild(pPr, "w:ind")?.attributes;
  if (!indent) return {};
  // A positive hanging indent wins over `w:firstLine` and is stored as a negative first line:
  // hanging 360 becomes -360. For the left and right indents, a written 0 counts as not written.
  const hanging = positive(integerOf(indent["w:hanging"]));
  return {
    indentLeft: integerOf(indent["w:left"] ?? indent["w:start"]) || undefined,
    indentRight: integerOf(indent["w:right"] ?? indent["w:end"]) || undefined,
    indentFirstLine: hanging ? -hanging : positive(integerOf(indent["w:firstLine"])),
  };
}

/** Whether space is put between East Asian and other text; nothing when that is left open. */
export function readAutoSpace(pPr: Maybe): boolean | undefined {
  const letters = readToggle(pPr, "w:autoSpaceDE");
  const digits = readToggle(pPr, "w:autoSpaceDN");
  // Off needs both toggles to be off. One off and the other unwritten gives undefined; one off and
  // the other on gives true.
  return letters === false && digits === false ? false : letters || digits || undefined;
}

/** The background of a paragraph, run or cell, whatever pattern lies over it. */
export function readShadingFill(properties: Maybe): string | undefined {
  return writtenColor(attributesOf(properties, "w:shd")["w:fill"]);
}

export function readBorders(
  pPr: Maybe,
): Pick<DocxParagraphFormat, "borders" | "borderLines"> | undefined {
  // There may be more than one `w:pBdr`. For each side the last group that names it decides, so a
  // later "none" removes a border that an earlier group drew.
  const groups = childrenNamed(pPr, "w:pBdr");
  if (groups.length === 0) return undefined;
  let borders = "";
  const lines: DocxParagraphFormat["borderLines"] = {};
  for (const [letter, name] of borderSides) {
    const side = groups.map(group => firstChild(group, name)).findLast(Boolean)?.attributes;
    if (!side || oneOf(side["w:val"], "none", "nil")) continue;
    borders += letter;
    // Widths are written in eighths of a point: 12 becomes 1.5. A width of zero or less is left
    // out, but the side still counts as bordered.
    lines[letter] = filled({
      color: writtenColor(side["w:color"]),
      szPt: ifSet(positive(integerOf(side["w:sz"])), eighths => eighths / 8),
    });
  }
  return { borders: notEmpty(borders), borderLines: filled(lines) };
}

function readDropCap(pPr: XmlElement): DocxParagraphFormat["dropCap"] {
  const frame = attributesOf(pPr, "w:framePr");
  const type = oneOf(frame["w:dropCap"], "drop", "margin");
  // Without a usable number of lines, and also for 0, the initial is three lines high.
  return type && { type, lines: integerOf(frame["w:lines"]) || 3 };
}

export function readTabStops(pPr: Maybe): TabStop[] | undefined {
  const stops: TabStop[] = [];
  for (const { attributes } of childrenNamed(firstChild(pPr, "w:tabs"), "w:tab")) {
    const pos = integerOf(attributes["w:pos"]);
    // "end" is another name for "right"; a kind that is missing or not in the list below becomes
    // "left". "clear" is kept as a stop of its own kind, since it takes a stop away instead of
    // setting one.
    const written = attributes["w:val"] === "end" ? "right" : attributes["w:val"];
    const val = oneOf(written, "center", "right", "decimal", "bar", "clear") ?? "left";
    const leader = oneOf(
      attributes["w:leader"],
      "dot",
      "hyphen",
      "underscore",
      "heavy",
      "middleDot",
    );
    // A stop without a readable position is dropped, as there is nowhere to put it.
    if (pos !== undefined) stops.push(defined({ pos, val, leader }));
  }
  return some(stops);
}

/** The stops that a paragraph's tabs bring with them: one in the middle and one at the right, at most. */
export function readPositionalTabs(paragraph: XmlElement): TabStop[] {
  const stops: TabStop[] = [];
  for (const { attributes } of contentElements(paragraph, "w:ptab")) {
    const val = oneOf(attributes["w:alignment"], "center", "right");
    const leader = oneOf(attributes["w:leader"], "dot", "hyphen", "underscore", "middleDot");
    // The first tab of each alignment wins, with its leader. Positions are 50 and 100 relative to
    // the margin, not twips as in `readTabStops`, and `rel` tells the two sorts apart. An
    // alignment to the left adds no stop.
    if (val && !stops.some(stop => stop.val === val))
      stops.push(defined({ pos: val === "center" ? 50 : 100, val, rel: "margin", leader }));
  }
  return stops;
}

/** The type of a paragraph without text: that of its mark, else of its last empty run. */
export function emptyParagraphFont(paragraph: XmlElement): DocxParagraphFormat | undefined {
  // The mark is asked first, then the runs from last to first. Size and font are searched for
  // separately, so the size may come from the mark and the font from a run.
  const holders = [firstChild(paragraph, "w:pPr"), ...childrenNamed(paragraph, "w:r").reverse()];
  const first = (read: (rPr: Maybe) => string | undefined) =>
    holders.map(holder => read(firstChild(holder, "w:rPr"))).find(Boolean);
  return filled({
    emptyRunSizeHalfPoints: positive(integerOf(first(rPr => valOf(rPr, "w:sz")))),
    emptyRunFontFamily: first(rPr => {
      const fonts = attributesOf(rPr, "w:rFonts");
      return fonts["w:ascii"] ?? fonts["w:hAnsi"] ?? fonts["w:eastAsia"];
    }),
  });
}
