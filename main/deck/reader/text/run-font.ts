/*
 * Decides in which typeface a run is shown, and which regional forms its East Asian characters
 * take. The run's own typefaces are resolved against the theme, with gaps filled from the
 * inherited level. The characters of the text then choose the order in which those fonts are
 * tried. The names as written are returned beside the result.
 */
import { hasSigns } from "../../../common/fonts/symbol-font.ts";
import { fontOfLetters, fontOfText } from "../../../common/fonts/vietnamese-fonts.ts";
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ScriptHint, TextRun } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveThemeFont } from "../theme/theme.ts";
import { flag, integerOf, notEmpty } from "../values.ts";
import type { ListLevelStyle } from "./list-style.ts";

/** Chinese, Japanese and Korean characters. */
const CJK_CHARS =
  /[\u1100-\u11ff\u2e80-\u303e\u3041-\u33ff\u3400-\u9fff\ua960-\ua97f\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]/;

/** Scripts whose letters join, stack or run from right to left. */
const COMPLEX_SCRIPT_CHARS =
  /[\u0590-\u07bf\u08a0-\u08ff\u0900-\u0dff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\ufb1d-\ufdff\ufe70-\ufeff]/;

/**
 * Needs at least one character, so an empty text does not count as symbols.
 */
const symbolsOnly = /^[\uf000-\uf0ff]+$/;

/** A language tells in which country's forms its characters are drawn. The first prefix that fits decides. */
const languageHints: readonly (readonly [prefix: RegExp, hint: ScriptHint])[] = [
  [/^ja/i, "ja"],
  [/^ko/i, "ko"],
  [/^zh-(tw|hk|mo|hant)/i, "tc"],
  [/^zh/i, "sc"],
];

/**
 * Keys are unsigned bytes, as `charsetHint` makes them; a number that is not listed gives no hint.
 */
const charsetHints: Readonly<Partial<Record<number, ScriptHint>>> = {
  128: "ja",
  129: "ko",
  130: "ko",
  134: "sc",
  136: "tc",
};

/**
 * These names are also the keys of `fonts` and, after `a:`, the names of the elements, so they
 * must stay the same in all three places.
 */
type Script = "latin" | "ea" | "cs";

/** Whose font a text takes, by what it holds: the first that is set. */
const complexOrder: readonly Script[] = ["cs", "latin", "ea"];
/**
 * A complex script font is not tried here: if it is the only one set, the text takes the theme's
 * minor font.
 */
const cjkOrder: readonly Script[] = ["ea", "latin"];
const latinOrder: readonly Script[] = ["latin", "ea"];

type RunFont = Pick<
  TextRun,
  "latinFont" | "eaFont" | "csFont" | "fontImplicit" | "fontFamily" | "signFont" | "fontScriptHint"
>;

/** The typefaces a run names itself, and the one that applies to its text. */
export function readRunFont(
  text: string,
  properties: XmlElement | undefined,
  inherited: ListLevelStyle | undefined,
  { theme, oldFonts = new Map() }: Pick<SlideReadContext, "theme" | "oldFonts">,
): RunFont {
  // Kept unresolved for the result: a reference such as `+mj-lt` stays one, while `fontFamily`
  // gets the theme's real name.
  const latinFont = typefaceOf(properties, "a:latin");
  const eaFont = typefaceOf(properties, "a:ea");
  const csFont = typefaceOf(properties, "a:cs");
  const fonts = {
    latin: resolveThemeFont(latinFont, theme) ?? inherited?.latinFont,
    ea: resolveThemeFont(eaFont, theme) ?? inherited?.eaFont,
    cs: resolveThemeFont(csFont, theme) ?? inherited?.csFont,
  };
  // Unlike the three fonts above, this one is not inherited from the level.
  const symbol = resolveThemeFont(typefaceOf(properties, "a:sym"), theme);
  const isSymbol = symbol !== undefined && symbolsOnly.test(text.replace(/\s/g, ""));
  const isCjk = CJK_CHARS.test(text);
  // One matching character anywhere is enough, and complex scripts are tested first, so a text
  // that mixes Arabic with Chinese follows `complexOrder`.
  const order = COMPLEX_SCRIPT_CHARS.test(text) ? complexOrder : isCjk ? cjkOrder : latinOrder;
  // Stays undefined for symbols and when no font is set; then there is no script hint either.
  const script = isSymbol ? undefined : order.find(name => fonts[name] !== undefined);
  return {
    latinFont,
    eaFont,
    csFont,
    fontImplicit: flag(latinFont === undefined && eaFont === undefined),
    fontFamily: fontOfText(
      text,
      fontOfLetters(isSymbol ? symbol : script ? fonts[script] : theme?.minorFont, oldFonts),
    ),
    signFont: hasSigns(text) ? symbol : undefined,
    fontScriptHint:
      script && isCjk
        ? (languageHint(properties) ?? charsetHint(firstChild(properties, `a:${script}`)))
        : undefined,
  };
}

function typefaceOf(properties: XmlElement | undefined, name: string): string | undefined {
  return notEmpty(firstChild(properties, name)?.attributes.typeface);
}

/**
 * `altLang` goes first, but one without a matching prefix, such as `en-US`, leaves the choice to
 * `lang`.
 */
function languageHint(properties: XmlElement | undefined): ScriptHint | undefined {
  const { altLang = "", lang = "" } = properties?.attributes ?? {};
  const hintOf = (language: string) => languageHints.find(([prefix]) => prefix.test(language))?.[1];
  return hintOf(altLang) ?? hintOf(lang);
}

/**
 * Reads the element of the script that was chosen. When that font was inherited, the run has no
 * such element and this gives no hint.
 */
function charsetHint(font: XmlElement | undefined): ScriptHint | undefined {
  const charset = font?.attributes.typeface ? integerOf(font.attributes.charset) : undefined;
  // Written as a signed byte: -128 means 128.
  return charset === undefined ? undefined : charsetHints[charset & 0xff];
}
