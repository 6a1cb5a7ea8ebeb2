import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { Paragraph, Sides, TextBody, TextRun } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { copyOf, defined, flag, integerOf, withContent } from "../values.ts";
import {
  type ListLevelStyle,
  type ListStyle,
  mergeLevelStyles,
  parseListStyle,
} from "./list-style.ts";
import { alignOf, readBullet, readIndents, readSpacing } from "./paragraph-format.ts";
import { readTextBox } from "./text-box.ts";
import { readTextRun } from "./text-run.ts";

/**
 * A text with its format. `inherited` are the list styles behind the body's own, the nearest first; `insets` apply
 * where the body sets none.
 */
export function readTextBody(
  body: XmlElement,
  ctx: SlideReadContext,
  inherited: readonly (ListStyle | undefined)[] = [],
  insets?: Partial<Sides>,
): TextBody {
  const chain = [parseListStyle(firstChild(body, "a:lstStyle"), ctx.theme), ...inherited];
  return {
    paragraphs: childrenNamed(body, "a:p").map(paragraph => readParagraph(paragraph, ctx, chain)),
    ...readTextBox(firstChild(body, "a:bodyPr"), ctx, insets),
  };
}

export function readParagraph(
  paragraph: XmlElement,
  ctx: SlideReadContext,
  chain: readonly (ListStyle | undefined)[],
): Paragraph {
  const properties = firstChild(paragraph, "a:pPr");
  const level = integerOf(properties?.attributes.lvl);
  const inherited = mergeLevelStyles(chain, level ?? 0);
  const algn = properties?.attributes.algn;
  const bullet = readBullet(properties, ctx.theme, ctx.phClr);
  const { marL, indent } = readIndents(properties);
  const runs = readRuns(paragraph, ctx, inherited);
  return defined<Paragraph>({
    runs,
    firstRun: runs.length ? undefined : firstRunOf(ctx, inherited),
    level,
    align: algn === undefined ? inherited?.align : alignOf(algn),
    ...readSpacing(properties, inherited),
    bullet: bullet ?? copyOf(inherited?.bullet),
    marL: marL ?? inherited?.marL,
    indent: indent ?? inherited?.indent,
    pPrExplicit: defined({
      align: flag(algn !== undefined),
      lnSpc: flag(firstChild(properties, "a:lnSpc") !== undefined),
      spcBef: flag(firstChild(properties, "a:spcBef") !== undefined),
      spcAft: flag(firstChild(properties, "a:spcAft") !== undefined),
      bullet: flag(bullet !== undefined),
      marL: flag(marL !== undefined),
      indent: flag(indent !== undefined),
    }),
  });
}

function firstRunOf(ctx: SlideReadContext, inherited: ListLevelStyle | undefined): TextRun {
  const { bold, italic, ...run } = readTextRun("", undefined, ctx, inherited);
  // Written as false, they would hold against a layout that the slide gets later.
  return { ...run, ...(bold && { bold }), ...(italic && { italic }) };
}

/** Runs, fields and line breaks in the order written. */
function readRuns(
  paragraph: XmlElement,
  ctx: SlideReadContext,
  inherited: ListLevelStyle | undefined,
): TextRun[] {
  const common = withContent(firstChild(paragraph, "a:pPr", "a:defRPr"));
  const { writeEquation } = ctx;
  const equations = writeEquation ? ["a14:m", "mc:AlternateContent"] : [];
  const runs = childrenNamed(paragraph, "a:r", "a:fld", "a:br", ...equations).map(run => {
    if (writeEquation && equations.includes(run.name)) {
      const text = equationsIn(run).map(writeEquation).join(" ");
      return readTextRun(text, common, ctx, inherited);
    }
    const properties = over(common, firstChild(run, "a:rPr"));
    if (run.name === "a:br") return readTextRun("\n", sizeOnly(properties), ctx, inherited);
    const text = textContent(firstChild(run, "a:t"));
    const read = readTextRun(text, properties, ctx, inherited);
    if (run.name === "a:fld" && run.attributes.type) read.field = run.attributes.type;
    return read;
  });
  const end = withContent(firstChild(paragraph, "a:endParaRPr"));
  // An empty paragraph keeps the size and font in which typing goes on. A field is never empty: its text comes later.
  if (end && runs.every(run => run.text === "" && run.field === undefined))
    return [readTextRun("", over(common, end), ctx, inherited)];
  return runs;
}

function equationsIn(element: XmlElement): XmlElement[] {
  return element.name === "m:oMath" ? [element] : elementsOf(element).flatMap(equationsIn);
}

/** Some programs write a format once for all runs of a paragraph. It counts as their own, so an edit keeps it. */
function over(common: XmlElement | undefined, own: XmlElement | undefined): XmlElement | undefined {
  if (!common || !own) return own ?? common;
  return {
    ...own,
    attributes: { ...common.attributes, ...own.attributes },
    children: [...own.children, ...common.children],
  };
}

/** All that shows of a line break is the height of its line. */
function sizeOnly(properties: XmlElement | undefined): XmlElement | undefined {
  const sz = properties?.attributes.sz;
  return sz === undefined ? undefined : { name: "a:rPr", attributes: { sz }, children: [] };
}
