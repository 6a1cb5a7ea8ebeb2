import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Align, BulletSpec, Color, Spacing } from "../../model/index.ts";
import { resolveColor } from "../theme/color.ts";
import type { Theme } from "../theme/theme.ts";
import { defined, integerOf, lookup, parseIntOr, thousandthsOf } from "../values.ts";

const alignments: Readonly<Record<string, Align>> = {
  l: "left",
  ctr: "center",
  r: "right",
  just: "justify",
};

export function alignOf(algn: string | undefined): Align | undefined {
  return lookup(alignments, algn);
}

/** A distance in percent of a line. */
function readSpacingPct(spacing: XmlElement | undefined): number | undefined {
  const percent = firstChild(spacing, "a:spcPct");
  return percent && (thousandthsOf(percent.attributes.val) ?? 0) / 1000;
}

/** A distance in points. */
function readSpacingPts(spacing: XmlElement | undefined): number | undefined {
  const points = firstChild(spacing, "a:spcPts");
  return points && parseIntOr(points.attributes.val, 0) / 100;
}

/** The distances in paragraph properties: their elements, and the two fields that each of them sets. */
const distances = [
  ["a:lnSpc", "lineHeight", "lineExact"],
  ["a:spcBef", "spaceBeforePct", "spaceBefore"],
  ["a:spcAft", "spaceAfterPct", "spaceAfter"],
] as const;

/**
 * The distances that paragraph properties set, each filled up from inherited ones. A distance in percent and one in
 * points exclude each other: the two fields are always taken from the same place.
 */
export function readSpacing(properties: XmlElement | undefined, inherited?: Spacing): Spacing {
  const spacing: Spacing = {};
  for (const [name, percent, points] of distances) {
    const own = firstChild(properties, name);
    spacing[percent] = own ? readSpacingPct(own) : inherited?.[percent];
    spacing[points] = own ? readSpacingPts(own) : inherited?.[points];
  }
  return spacing;
}

/** Distances of a list of styles, the first that sets one wins. */
export function mergeSpacing(styles: readonly Spacing[]): Spacing {
  const spacing: Spacing = {};
  for (const [, percent, points] of distances) {
    const source = styles.find(
      style => style[percent] !== undefined || style[points] !== undefined,
    );
    spacing[percent] = source?.[percent];
    spacing[points] = source?.[points];
  }
  return spacing;
}

/** The bullet that paragraph properties set themselves. */
export function readBullet(
  properties: XmlElement | undefined,
  theme: Theme | undefined,
  phClr?: Color,
): BulletSpec | undefined {
  if (firstChild(properties, "a:buNone")) return { type: "none" };
  // The drawings of diagrams hold their bullet twice.
  const char = firstChild(properties, "a:buChar")?.attributes.char?.replace(/^(.)\1+$/u, "$1");
  const numbering = firstChild(properties, "a:buAutoNum")?.attributes;
  if (char === undefined && !numbering) return undefined;
  const startAt = parseIntOr(numbering?.startAt, 1);
  const size = firstChild(properties, "a:buSzPct");
  return defined<BulletSpec>({
    ...(char === undefined
      ? {
          type: "number",
          numType: numbering?.type,
          startAt: startAt > 1 ? startAt : undefined,
        }
      : { type: "char", char }),
    font: firstChild(properties, "a:buFont")?.attributes.typeface,
    color: resolveColor(firstChild(properties, "a:buClr"), theme, phClr),
    sizePct: size && (thousandthsOf(size.attributes.val) ?? 0) / 1000,
  });
}

/** `marL` and `indent` in EMU, where they are set. */
export function readIndents(properties: XmlElement | undefined): {
  marL: number | undefined;
  indent: number | undefined;
} {
  return {
    marL: integerOf(properties?.attributes.marL),
    indent: integerOf(properties?.attributes.indent),
  };
}
