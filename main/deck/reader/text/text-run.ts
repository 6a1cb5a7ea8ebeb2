/*
 * Turns the properties of one run into the flat format of the model. A value that the run sets
 * itself wins; for some, such as size, weight, capitals, colour and shadow, the inherited level
 * stands in. The link is read first, because underline and colour depend on it. Fields without a
 * value are left out of the result, so an absent key means that nothing was said.
 */
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { TextRun } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readGlow, readShadow } from "../paint/effects.ts";
import { readFill } from "../paint/fill.ts";
import { resolveContextColor, resolveSchemeColor } from "../theme/color.ts";
import {
  copyOf,
  defined,
  flag,
  integerOf,
  isTrue,
  notEmpty,
  parseIntOr,
  thousandthsOf,
} from "../values.ts";
import type { ListLevelStyle } from "./list-style.ts";
import { readRunFont } from "./run-font.ts";

/** A run of text with its own properties (a:rPr or a:endParaRPr) over those that its paragraph's level gives it. */
export function readTextRun(
  text: string,
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
  inherited: ListLevelStyle | undefined,
): TextRun {
  // The default applies only when the attribute is absent. A written `cap="none"` therefore gets
  // through and cancels inherited capitals further down.
  const {
    b,
    i,
    cap = inherited?.cap,
    u,
    strike,
    sz,
    spc,
    kern,
    baseline,
  } = properties?.attributes ?? {};
  const link = readLink(properties, ctx);
  // Only a link whose target is known looks like one. With an id that `hlinkRels` lacks, the run
  // keeps `hyperlinkRId` but gets neither the underline nor the link colour.
  const isLink = link.hyperlink !== undefined;
  // Hundredths of a point: 1250 gives 12.5. Undefined when the run sets no size, which also marks
  // the size as implicit.
  const size = scaled(sz, 100);
  const struck = strike !== undefined && strike !== "noStrike";
  const outline = firstChild(properties, "a:ln");
  const outlineColor = resolveContextColor(firstChild(outline, "a:solidFill"), ctx);
  return defined<TextRun>({
    text,
    bold: b === undefined ? (inherited?.bold ?? false) : isTrue(b),
    italic: i === undefined ? (inherited?.italic ?? false) : isTrue(i),
    cap: cap === "none" ? undefined : notEmpty(cap),
    underline: flag(u === undefined ? isLink : u !== "none"),
    underlineStyle: u === "none" ? undefined : u,
    underlineImplicit: flag(u === undefined && isLink),
    strike: flag(struck),
    strikeStyle: struck ? strike : undefined,
    ...readRunFont(text, properties, inherited, ctx),
    fontSize: size ?? inherited?.fontSize,
    fontSizeImplicit: flag(size === undefined),
    letterSpacing: scaled(spc, 100),
    kern: kern === undefined ? undefined : parseIntOr(kern, 0) / 100,
    baseline: scaled(baseline, 1000, thousandthsOf),
    ...readRunColor(properties, ctx, isLink, inherited),
    highlight: resolveContextColor(firstChild(properties, "a:highlight"), ctx),
    outline:
      outlineColor === undefined
        ? undefined
        : { color: outlineColor, widthEmu: parseIntOr(outline?.attributes.w, 9525) },
    shadow: readShadow(properties, ctx) ?? copyOf(inherited?.shadow),
    glow: readGlow(properties, ctx),
    reflection: flag(firstChild(properties, "a:effectLst", "a:reflection") !== undefined),
    ...link,
  });
}

/**
 * Passes on undefined instead of computing with it, so that a caller can still fall back on an
 * inherited value. A baseline of 30000 divided by 1000 gives 30.
 */
function scaled(value: string | undefined, unit: number, read = integerOf): number | undefined {
  const number = read(value);
  return number === undefined ? undefined : number / unit;
}

type RunLink = Pick<TextRun, "hyperlinkRId" | "hyperlink" | "hyperlinkAction" | "hyperlinkTooltip">;

/**
 * The id, the action and the tooltip are read independently, so a click may have an action without
 * any target.
 */
function readLink(properties: XmlElement | undefined, ctx: SlideReadContext): RunLink {
  const click = firstChild(properties, "a:hlinkClick")?.attributes;
  if (!click) return {};
  const id = notEmpty(click["r:id"]);
  return {
    hyperlinkRId: id,
    hyperlink: id === undefined ? undefined : ctx.hlinkRels?.get(id),
    hyperlinkAction: notEmpty(click.action),
    hyperlinkTooltip: notEmpty(click.tooltip),
  };
}

type RunColor = Pick<TextRun, "color" | "colorFollowsTheme" | "colorInherited" | "gradient">;

/**
 * The first colour found wins: the run's solid fill, a stop of its gradient, the theme's link
 * colour, then the level's.
 */
function readRunColor(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
  isLink: boolean,
  inherited: ListLevelStyle | undefined,
): RunColor {
  const own = firstChild(properties, "a:solidFill");
  const fill = firstChild(properties, "a:gradFill") && readFill(properties, ctx);
  // `readFill` may return another kind of fill, which has no stops to take a colour from.
  const gradient = fill?.type === "gradient" ? fill : undefined;
  // One colour stands for the whole gradient: of two stops the second (index 1), of three the
  // middle one. A gradient without stops falls through to the next source.
  const color =
    resolveContextColor(own, ctx) ??
    gradient?.stops[Math.floor(gradient.stops.length / 2)]?.color ??
    (isLink ? resolveSchemeColor("hlink", ctx.theme) : undefined) ??
    inherited?.color;
  // Without any colour both flags below stay unset, since there is nothing that could follow the
  // theme or be inherited.
  const found = color !== undefined;
  return {
    color,
    colorFollowsTheme: flag(found && !firstChild(own, "a:srgbClr")),
    colorInherited: flag(found && !own),
    gradient: gradient && defined({ stops: gradient.stops, angle: gradient.angle }),
  };
}
