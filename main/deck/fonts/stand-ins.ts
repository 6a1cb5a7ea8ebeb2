/** Which families are tried when the one that a deck names is not found under that name. */
import { foldFontName } from "../../common/fonts/index.ts";
import type { ScriptHint } from "../model/index.ts";

/**
 * The order matters: the resolver looks for one name in all its places before it goes on to the
 * next, so the earliest name with a usable face wins.
 */
const YU_GOTHIC = ["YuGothM", "YuGothB", "YuGothR", "YuGothic"];
const YU_MINCHO = ["YuMin", "YuMinDB", "YuMincho"];
/**
 * The bare name comes first because the resolver appends style endings to it, "w7" or "w6" for
 * bold. An upright regular request also tries "w3" there, but an italic one does not, and reaches
 * the W3 file through the second name.
 */
const HIRAGINO_SANS = ["ヒラギノ角ゴシック", "ヒラギノ角ゴシック W3"];
const HIRAGINO_MINCHO = "ヒラギノ明朝 ProN";

/** Many of the names that are tried are those of files: the face is then chosen inside the file. */
// biome-ignore format: a table
const FONT_ALIAS_TABLE: readonly (readonly [names: string[], tried: string[]])[] = [
  [["宋体"], ["SimSun", "Songti"]],
  [["黑体"], ["SimHei", "Heiti SC"]],
  [["微软雅黑"], ["Microsoft YaHei", "MSYH"]],
  [["楷体"], ["KaiTi", "Kaiti SC"]],
  [["仿宋"], ["FangSong", "STFangsong"]],
  [["helvetica", "helvetica neue"], ["Arial"]],
  [["calibri", "calibri light"], ["Carlito", "Arial"]],
  [["lucida sans unicode", "lucida sans"], ["Lucida Grande", "Arial"]],
  [["yu gothic", "yu gothic ui", "游ゴシック", "游ゴシック体"], [...YU_GOTHIC, ...HIRAGINO_SANS]],
  [["yu mincho", "游明朝"], [...YU_MINCHO, HIRAGINO_MINCHO]],
  [["meiryo", "メイリオ", "meiryo ui"], ["Meiryo", ...HIRAGINO_SANS]],
  [["ms gothic", "ms pgothic", "ms ui gothic", "ms ゴシック", "ms pゴシック"], ["MSGothic", ...HIRAGINO_SANS]],
  [["ms mincho", "ms pmincho", "ms 明朝", "ms p明朝"], ["MSMincho", HIRAGINO_MINCHO]],
  [["hiragino sans", "hiragino kaku gothic pron", "hiragino kaku gothic pro", "ヒラギノ角ゴシック"], [...HIRAGINO_SANS]],
  [["hiragino mincho pron", "hiragino mincho pro", "ヒラギノ明朝"], [HIRAGINO_MINCHO]],
  [["malgun gothic"], ["Malgun", "MalgunBD"]],
  [["맑은 고딕"], ["Malgun Gothic", "Malgun"]],
  [["바탕", "바탕체", "batangche", "gungsuh", "궁서"], ["Batang"]],
  [["굴림", "gulimche", "dotum", "돋움"], ["Gulim"]],
  [["나눔고딕"], ["NanumGothic"]],
  [["나눔바른고딕"], ["NanumBarunGothic", "NanumGothic"]],
  [["나눔명조"], ["NanumMyeongjo"]],
  [["나눔스퀘어"], ["NanumSquare", "NanumGothic"]],
  [["microsoft jhenghei"], ["MSJH"]],
  [["微軟正黑體"], ["Microsoft JhengHei", "MSJH"]],
  [["pmingliu", "細明體"], ["MingLiU"]],
  [["新細明體"], ["PMingLiU", "MingLiU"]],
  [["dfkai-sb"], ["KaiU", "BiauKai"]],
  [["標楷體"], ["DFKai-SB", "KaiU", "BiauKai"]],
  [["pingfang tc", "pingfang sc"], ["PingFang"]],
  [["heiti tc", "heiti sc"], ["STHeiti Light", "STHeiti Medium"]],
  [["songti tc", "songti sc"], ["Songti"]],
  [["宋體"], ["Songti", "PMingLiU", "MingLiU"]],
];
/**
 * Keys are folded, so lookups must fold too. All names of a row share one list, which must not be
 * changed in place; a name put in two rows would get the later one.
 */
const aliases = new Map(
  FONT_ALIAS_TABLE.flatMap(([names, tried]) => names.map(name => [foldFontName(name), tried])),
);

/** Free fonts with the same widths, which a system without the originals draws in their place. */
const SAME_WIDTHS = new Map([
  ["arial", "Liberation Sans"],
  ["arialnarrow", "Liberation Sans Narrow"],
  ["timesnewroman", "Liberation Serif"],
  ["couriernew", "Liberation Mono"],
  ["cambria", "Caladea"],
]);

/** The family, then the names that count as the same font. */
export function withAliases(family: string): string[] {
  // Aliases are followed one step only. That is why the row of "微軟正黑體" lists "MSJH" itself,
  // although "Microsoft JhengHei" already leads there.
  const names = [family, ...(aliases.get(foldFontName(family)) ?? [])];
  // Twins go last, so that any listed font beats them: "Calibri" gives Calibri, Carlito, Arial,
  // Liberation Sans. The resolver does not mark a font found through this list for the requested
  // family as substituted.
  return [...names, ...names.flatMap(name => SAME_WIDTHS.get(foldFontName(name)) ?? [])];
}

/**
 * These lists are handed out uncopied, so callers must not change them. The resolver widens each
 * name by `withAliases`, which adds Liberation Sans after Arial.
 */
const GENERIC_FALLBACKS = {
  serif: ["Georgia", "Times New Roman"],
  sans: ["Arial", "Verdana"],
  mono: ["Courier New"],
};
/**
 * The lookbehind keeps "Lucida Sans Unicode" from counting as a "code" font. A `g` flag here or on
 * the patterns below would make `test` remember its position between calls.
 */
const MONO = /mono|courier|consolas|menlo|monaco|(?<!uni)code|typewriter/i;
/**
 * "Noto Serif" matches, "MS Sans Serif" does not. The East Asian words are here because the same
 * test picks the column in `SCRIPT_FALLBACKS`.
 */
const SERIF =
  /(?<!sans[ -]?)serif|roman|garamond|georgia|playfair|didot|bodoni|baskerville|caslon|palatino|antiqua|minion|lora|merriweather|crimson|spectral|charter|literata|song|songti|宋|mincho|明朝|ming|batang|바탕|myeongjo|명조|gungsuh|궁서|細明|標楷|儷宋/i;

/**
 * `scriptFallbackFamilies` computes the position in this tuple, so the order must stay in step
 * with its sum.
 */
type ByStyleAndSystem = [serifMac: string[], serif: string[], sansMac: string[], sans: string[]];

const SCRIPT_FALLBACKS: Readonly<Record<ScriptHint, ByStyleAndSystem>> = {
  sc: [
    ["Songti SC", "SimSun"],
    ["SimSun"],
    ["Microsoft YaHei", "PingFang SC", "Heiti SC"],
    ["Microsoft YaHei", "DengXian", "SimSun"],
  ],
  ja: [
    ["Hiragino Mincho ProN"],
    ["Yu Mincho", "MS Mincho"],
    ["Hiragino Sans"],
    ["Yu Gothic", "Meiryo", "MS Gothic"],
  ],
  ko: [
    ["Batang", "AppleMyungjo", "Apple SD Gothic Neo"],
    ["Batang", "Malgun Gothic"],
    ["Malgun Gothic", "Apple SD Gothic Neo", "AppleGothic"],
    ["Malgun Gothic", "Gulim"],
  ],
  tc: [
    ["Songti TC"],
    ["PMingLiU", "Microsoft JhengHei"],
    ["PingFang TC", "Heiti TC", "Songti TC"],
    ["Microsoft JhengHei"],
  ],
};

/**
 * The first matching row wins. Simplified Chinese has none and is reached by a hint alone: without
 * one, "宋体" gets the generic serif fonts.
 */
const LANGUAGE_PATTERNS: readonly (readonly [ScriptHint, RegExp])[] = [
  [
    "ja",
    /[\u3040-\u30FF]|mincho|meiryo|hiragino|osaka|yugoth|yu gothic|ms (ui )?p?gothic|明朝|biz ud|kozuka|小塚|(sans|serif) jp\b/i,
  ],
  [
    "ko",
    /[\uAC00-\uD7A3\u1100-\u11FF\u3130-\u318F]|malgun|batang|gulim|dotum|gungsuh|my(eo|u)ngjo|nanum|korean|hangul|apple (sd )?gothic|(sans|serif) kr\b/i,
  ],
  [
    "tc",
    /jhenghei|mingliu|biaukai|dfkai|kaiu|正黑|細明|標楷|蘋方|儷黑|儷宋|-繁|繁體|(heiti|songti|kaiti|lihei|lisong) tc|pingfang (tc|hk)|(sans|serif) (tc|hk)\b/i,
  ],
];

/** The families that stand in for one that is missing, the best first. */
export function scriptFallbackFamilies(
  family: string,
  hint: ScriptHint | undefined,
  system: string,
): string[] {
  // Turns half-width kana such as "ﾒｲﾘｵ" into the full-width "メイリオ", which the Japanese range
  // covers.
  const name = family.normalize("NFKC");
  // A hint overrules what the name suggests.
  const language = hint ?? LANGUAGE_PATTERNS.find(([, pattern]) => pattern.test(name))?.[0];
  const serif = SERIF.test(family);
  // Fixed-width fonts are considered only without a language: "Consolas" with the hint "ja" gets
  // the Japanese sans fonts. A name that matches both patterns counts as mono.
  if (!language)
    return MONO.test(family) ? GENERIC_FALLBACKS.mono : GENERIC_FALLBACKS[serif ? "serif" : "sans"];
  // "MS Mincho" on Windows gives 0 + 1, hence Yu Mincho, then MS Mincho; "Malgun Gothic" on a Mac
  // gives 2 + 0. Linux shares the columns of Windows.
  return SCRIPT_FALLBACKS[language][(serif ? 0 : 2) + (system === "darwin" ? 0 : 1)] ?? [];
}
