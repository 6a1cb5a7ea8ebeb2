import { PRESET_COLORS } from "../../../common/preset-colors.ts";
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import { lookup } from "../values.ts";
import { applyColorTransforms } from "./color-math.ts";
import type { Theme } from "./theme.ts";

const defaultSlots: Readonly<Record<string, string>> = {
  tx1: "dk1",
  bg1: "lt1",
  tx2: "dk2",
  bg2: "lt2",
};

/** The colour that a theme colour's name stands for; "phClr" is the colour of the style reference being read. */
export function resolveSchemeColor(
  name: string,
  theme: Theme | undefined,
  phClr?: Color,
): Color | undefined {
  if (name === "phClr") return phClr;
  const slot = lookup(theme?.clrMap, name) ?? lookup(defaultSlots, name) ?? name;
  return lookup(theme?.colors, slot);
}

/** Colour elements, in the order in which they are looked for, and what each stands for without its transforms. */
const sources: readonly (readonly [
  element: string,
  read: (colour: XmlElement, theme: Theme | undefined, phClr?: Color) => Color | undefined,
])[] = [
  ["a:srgbClr", ({ attributes }) => attributes.val ?? ""],
  [
    "a:schemeClr",
    (colour, theme, ph) => resolveSchemeColor(colour.attributes.val ?? "", theme, ph),
  ],
  ["a:sysClr", ({ attributes }) => attributes.lastClr ?? "000000"],
  ["a:prstClr", ({ attributes }) => PRESET_COLORS.get(attributes.val ?? "")],
];

/** The colour inside an element such as a:solidFill or a:fontRef, with its transforms; nothing when it has none. */
export function resolveColor(
  holder: XmlElement | undefined,
  theme: Theme | undefined,
  phClr?: Color,
): Color | undefined {
  if (!holder) return undefined;
  for (const [name, read] of sources) {
    const element = firstChild(holder, name);
    if (!element) continue;
    const base = read(element, theme, phClr);
    return base === undefined ? undefined : applyColorTransforms(base, element);
  }
  return undefined;
}

/** What the colours of an element depend on. */
export interface ColorContext {
  /** With the slide's colour map. */
  readonly theme?: Theme | undefined;
  /** The colour that "phClr" means while a theme style is read through a reference. */
  readonly phClr?: Color | undefined;
}

/** `resolveColor` with the theme and the reference colour of a reading context. */
export function resolveContextColor(
  holder: XmlElement | undefined,
  ctx: ColorContext,
): Color | undefined {
  return resolveColor(holder, ctx.theme, ctx.phClr);
}
