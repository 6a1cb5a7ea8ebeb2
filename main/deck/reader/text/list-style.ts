import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Align, BulletSpec, Color, Spacing, TextShadow } from "../../model/index.ts";
import { resolveColor } from "../theme/color.ts";
import { resolveThemeFont, type Theme } from "../theme/theme.ts";
import { defined, integerOf, isTrue, parseIntOr, rootOf } from "../values.ts";
import { alignOf, mergeSpacing, readBullet, readIndents, readSpacing } from "./paragraph-format.ts";

/** The format that a list style gives to the paragraphs of one level, as far as it sets any. */
export interface ListLevelStyle extends Spacing {
  align?: Align;
  bullet?: BulletSpec;
  /** EMU. */
  marL?: number;
  indent?: number;
  /** Points. */
  fontSize?: number;
  bold?: boolean;
  italic?: boolean;
  /** As written, "none" included: it hides what comes after. */
  cap?: string;
  color?: Color;
  shadow?: TextShadow;
  latinFont?: string;
  eaFont?: string;
  csFont?: string;
}

/** Formats by level, from 0 to 8; at least one is set. */
export interface ListStyle {
  readonly levels: readonly (ListLevelStyle | undefined)[];
}

export interface MasterTextStyles {
  readonly title?: ListStyle;
  readonly body?: ListStyle;
  readonly other?: ListStyle;
}

/** Reads an element that holds levels, such as a:lstStyle; nothing when no level sets anything. */
export function parseListStyle(
  element: XmlElement | undefined,
  theme: Theme | undefined,
): ListStyle | undefined {
  if (!element || element.children.length === 0) return undefined;
  const levels = Array.from({ length: 9 }, (_, i) =>
    parseListLevel(firstChild(element, `a:lvl${i + 1}pPr`), theme),
  );
  return levels.some(Boolean) ? { levels } : undefined;
}

/** Reads one level; nothing when it sets nothing. */
function parseListLevel(
  element: XmlElement | undefined,
  theme: Theme | undefined,
): ListLevelStyle | undefined {
  if (!element) return undefined;
  const run = firstChild(element, "a:defRPr");
  const font = (script: string) =>
    resolveThemeFont(firstChild(run, script)?.attributes.typeface, theme);
  const { sz, b, i, cap } = run?.attributes ?? {};
  const size = integerOf(sz);
  const level = defined<ListLevelStyle>({
    ...readSpacing(element),
    ...readIndents(element),
    align: alignOf(element.attributes.algn),
    bullet: readBullet(element, theme),
    fontSize: size === undefined ? undefined : size / 100,
    bold: b === undefined ? undefined : isTrue(b),
    italic: i === undefined ? undefined : isTrue(i),
    cap,
    color: resolveColor(firstChild(run, "a:solidFill"), theme),
    shadow: readTextShadow(firstChild(run, "a:effectLst", "a:outerShdw"), theme),
    latinFont: font("a:latin"),
    eaFont: font("a:ea"),
    csFont: font("a:cs"),
  });
  return Object.keys(level).length > 0 ? level : undefined;
}

function readTextShadow(
  element: XmlElement | undefined,
  theme: Theme | undefined,
): TextShadow | undefined {
  const color = resolveColor(element, theme);
  if (!element || color === undefined) return undefined;
  const { blurRad, dist, dir } = element.attributes;
  return {
    color,
    blurRad: parseIntOr(blurRad, 0),
    dist: parseIntOr(dist, 0),
    dirDeg: parseIntOr(dir, 0) / 60_000,
  };
}

/** A style that sets the same for every level. */
export function uniformListStyle(level: ListLevelStyle): ListStyle {
  return { levels: [level] };
}

/** The text styles of a master part; empty when it has none or cannot be read. */
export function parseMasterTextStyles(
  part: string | XmlElement,
  theme: Theme | undefined,
): MasterTextStyles {
  const master = rootOf(part);
  const styles = master?.name === "p:sldMaster" ? firstChild(master, "p:txStyles") : undefined;
  return defined<MasterTextStyles>({
    title: parseListStyle(firstChild(styles, "p:titleStyle"), theme),
    body: parseListStyle(firstChild(styles, "p:bodyStyle"), theme),
    other: parseListStyle(firstChild(styles, "p:otherStyle"), theme),
  });
}

/** The style that a presentation part gives to text outside placeholders. */
export function parseDefaultTextStyle(
  part: string | XmlElement,
  theme: Theme | undefined,
): ListStyle | undefined {
  return parseListStyle(firstChild(rootOf(part), "p:defaultTextStyle"), theme);
}

const singleFields = [
  "fontSize",
  "bold",
  "italic",
  "cap",
  "color",
  "shadow",
  "latinFont",
  "eaFont",
  "csFont",
  "align",
  "bullet",
  "marL",
  "indent",
] as const satisfies readonly (keyof ListLevelStyle)[];

/**
 * The format of one level, from 0, under a chain of styles: the first that sets a value wins. A style without that
 * level answers with its first one. Nothing when no style has a level to offer.
 */
export function mergeLevelStyles(
  chain: readonly (ListStyle | undefined)[],
  level: number,
): ListLevelStyle | undefined {
  const offered = chain.flatMap(style => style?.levels[level] ?? style?.levels[0] ?? []);
  if (offered.length < 2) return offered[0];
  const merged: Record<string, unknown> = { ...mergeSpacing(offered) };
  for (const field of singleFields)
    for (const style of offered)
      if (style[field] !== undefined) {
        merged[field] = style[field];
        break;
      }
  return merged;
}
