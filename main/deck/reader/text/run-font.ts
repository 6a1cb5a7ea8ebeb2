import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ScriptHint, TextRun } from "../../model/index.ts";
import { resolveThemeFont, type Theme } from "../theme/theme.ts";
import { integerOf, notEmpty } from "../values.ts";
import type { ListLevelStyle } from "./list-style.ts";

/** Chinese, Japanese and Korean characters. */
export const CJK_CHARS =
  /[\u1100-\u11ff\u2e80-\u303e\u3041-\u33ff\u3400-\u9fff\ua960-\ua97f\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uffef]/;

/** Scripts whose letters join, stack or run from right to left. */
export const COMPLEX_SCRIPT_CHARS =
  /[\u0590-\u07bf\u08a0-\u08ff\u0900-\u0dff\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff\ufb1d-\ufdff\ufe70-\ufeff]/;

const symbolsOnly = /^[\uf000-\uf0ff]+$/;

/** A language tells in which country's forms its characters are drawn. The first prefix that fits decides. */
const languageHints: readonly (readonly [prefix: RegExp, hint: ScriptHint])[] = [
  [/^ja/i, "ja"],
  [/^ko/i, "ko"],
  [/^zh-(tw|hk|mo|hant)/i, "tc"],
  [/^zh/i, "sc"],
];

const charsetHints: Readonly<Partial<Record<number, ScriptHint>>> = {
  128: "ja",
  129: "ko",
  130: "ko",
  134: "sc",
  136: "tc",
};

type RunFont = Pick<
  TextRun,
  "latinFont" | "eaFont" | "csFont" | "fontImplicit" | "fontFamily" | "fontScriptHint"
>;

/** The typefaces a run names itself, and the one that applies to its text. */
export function readRunFont(
  text: string,
  properties: XmlElement | undefined,
  inherited: ListLevelStyle | undefined,
  theme: Theme | undefined,
): RunFont {
  const slot = (name: string, otherwise: string | undefined) => {
    const element = firstChild(properties, name);
    const own = notEmpty(element?.attributes.typeface);
    return { element, own, font: resolveThemeFont(own, theme) ?? otherwise };
  };
  const latin = slot("a:latin", inherited?.latinFont);
  const ea = slot("a:ea", inherited?.eaFont);
  const cs = slot("a:cs", inherited?.csFont);
  const named: RunFont = {
    latinFont: latin.own,
    eaFont: ea.own,
    csFont: cs.own,
    fontImplicit: latin.own === undefined && ea.own === undefined ? true : undefined,
  };

  const symbol = resolveThemeFont(firstChild(properties, "a:sym")?.attributes.typeface, theme);
  if (symbol !== undefined && symbolsOnly.test(text.replace(/\s/g, "")))
    return { ...named, fontFamily: symbol };

  const isCjk = CJK_CHARS.test(text);
  const slots = COMPLEX_SCRIPT_CHARS.test(text)
    ? [cs, latin, ea]
    : isCjk
      ? [ea, latin]
      : [latin, ea];
  const chosen = slots.find(({ font }) => font !== undefined);
  if (!chosen) return { ...named, fontFamily: theme?.minorFont };
  return {
    ...named,
    fontFamily: chosen.font,
    fontScriptHint: isCjk ? (languageHint(properties) ?? charsetHint(chosen.element)) : undefined,
  };
}

function languageHint(properties: XmlElement | undefined): ScriptHint | undefined {
  const { altLang = "", lang = "" } = properties?.attributes ?? {};
  const hintOf = (language: string) => languageHints.find(([prefix]) => prefix.test(language))?.[1];
  return hintOf(altLang) ?? hintOf(lang);
}

function charsetHint(font: XmlElement | undefined): ScriptHint | undefined {
  const charset = font?.attributes.typeface ? integerOf(font.attributes.charset) : undefined;
  // Written as a signed byte: -128 means 128.
  return charset === undefined ? undefined : charsetHints[charset & 0xff];
}
