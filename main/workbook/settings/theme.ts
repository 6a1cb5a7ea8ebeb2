/*
 * Puts a new palette, new heading and body typefaces, or both into a theme's XML. Colours are
 * applied first and the fonts then work on that result, each edit replacing only the element it
 * concerns. Missing slots and fonts raise an error, so a theme is not returned half changed.
 */
import {
  childXml,
  editChildren,
  editElement,
  elementXml,
  replaceContent,
  withAttributes,
} from "../../common/xml/patch.ts";
import { ThemeError } from "../errors.ts";
import type { WorkbookThemeState } from "../records/save.ts";
import { toRgbColor } from "../styles/colors.ts";

/** In the order in which cell formats count theme colours. */
const THEME_COLOR_SLOTS = [
  "lt1",
  "dk1",
  "lt2",
  "dk2",
  "accent1",
  "accent2",
  "accent3",
  "accent4",
  "accent5",
  "accent6",
  "hlink",
  "folHlink",
];

/** A theme with new colours, new Latin typefaces, or both. */
export function applyThemeState(xml: string, { colors, fonts }: WorkbookThemeState): string {
  const colored = colors ? setColors(xml, colors.name, colors.values) : xml;
  if (!fonts) return colored;
  const typefaces = setTypeface(
    setTypeface(colored, "a:majorFont", fonts.major),
    "a:minorFont",
    fonts.minor,
  );
  return editElement(typefaces, "a:fontScheme", scheme =>
    withAttributes(scheme, { name: fonts.name }),
  );
}

function setColors(theme: string, name: string, values: readonly string[]): string {
  if (values.length !== THEME_COLOR_SLOTS.length)
    throw new ThemeError("A theme palette needs 12 colors.");
  // Palette position picks the slot by name, so the order of the slots in the XML does not matter:
  // value 0 goes to lt1 even where dk1 is stored first.
  const colored = THEME_COLOR_SLOTS.reduce((xml, slot, index) => {
    const rgb = toRgbColor(values[index] as string);
    if (!/^[\dA-F]{6}$/.test(rgb))
      throw new ThemeError(`Theme color ${slot} is not a valid #RRGGBB value.`);
    if (!elementXml(xml, `a:${slot}`))
      throw new ThemeError(`The theme has no ${slot} color scheme slot.`);
    // The slot element stays and its content is swapped, so a system colour turns into a plain RGB
    // one.
    return editElement(xml, `a:${slot}`, old => replaceContent(old, `<a:srgbClr val="${rgb}"/>`));
  }, theme);
  return editElement(colored, "a:clrScheme", scheme => withAttributes(scheme, { name }));
}

function setTypeface(theme: string, font: string, typeface: string): string {
  // Checked up front because there would be no Latin entry to edit. Typefaces for other scripts
  // stay as they are.
  if (!childXml(elementXml(theme, font), "a:latin"))
    throw new ThemeError("The theme has no font scheme to rewrite.");
  return editElement(theme, font, old =>
    editChildren(old, "a:latin", latin => withAttributes(latin, { typeface })),
  );
}
