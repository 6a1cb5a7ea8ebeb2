/*
 * Pairs the texts of a document with the font they are set in, to find text in old Vietnamese
 * fonts and to rewrite it in today's letters. One generator walks the raw XML by regular
 * expression and yields font and decoded text; both the search and the rewriting draw on it. The
 * map that the search returns is an input of the rewriting, so the search comes first.
 */
import {
  fontOfLetters,
  type OldFonts,
  oldFontsOf,
  vietnameseText,
} from "../../common/fonts/vietnamese-fonts.ts";
import { decodeXml } from "../../common/xml/tags.ts";
import type { RunContext } from "../context.ts";
import type { DocxPackage } from "../package/package.ts";
import { rawAttribute } from "../xml/raw.ts";
import { resolveRunFonts } from "./fonts.ts";

type Fonts = Pick<RunContext, "styles" | "docDefaults" | "themeFonts">;

const besideText = /^word\/(?:header|footer|footnotes|endnotes|comments)\d*\.xml$/;
/**
 * The quote before the name lets one pattern serve both XML attributes and the JSON of the
 * inherited fonts.
 */
const oldFont = /"(?:vni[- ]|\.vn)/i;
const steps = /<w:(p|r|pStyle|rStyle|rFonts|t)(?=[\s/>])[^<>]*>([^<]*)/g;
const slots = ["w:ascii", "w:hAnsi", "w:asciiTheme", "w:hAnsiTheme"] as const;

/** Those of a document's text, and of what stands beside it on its pages. */
export async function readOldFonts(
  zip: DocxPackage,
  { documentXml, ...fonts }: Fonts & { readonly documentXml: string },
): Promise<OldFonts> {
  const paths = zip.paths.filter(path => besideText.test(path));
  // A part that cannot be read counts as empty text and does not stop the others.
  const parts = await Promise.all(paths.map(path => zip.text(path).catch(() => undefined)));
  return oldFontsIn([documentXml, ...parts.map(xml => xml ?? "")], fonts);
}

/** The same of texts in the form of a DOCX. */
export function oldFontsIn(xmls: readonly string[], fonts: Fonts): OldFonts {
  const { styles, docDefaults, themeFonts } = fonts;
  // A Map would become an empty object in JSON, so the styles are spread into an array first.
  const inherited = JSON.stringify([[...styles.values()], docDefaults, themeFonts]);
  if (![inherited, ...xmls].some(xml => oldFont.test(xml))) return new Map();
  return oldFontsOf(xmls.flatMap(xml => [...textsIn(xml, fonts)]));
}

/** What an element of such a document says, in letters of today. */
export const wordsOfToday = (xml: string, fonts: Fonts, oldFonts: OldFonts): string =>
  Array.from(textsIn(xml, fonts), ([font, text]) =>
    vietnameseText(text, fontOfLetters(font, oldFonts, text)),
  ).join("");

function* textsIn(xml: string, { styles, docDefaults, themeFonts }: Fonts) {
  const usual = styles.values().find(style => style.isDefault && style.type === "paragraph");
  const fontOf = (style = usual) => style?.display?.fontAscii ?? docDefaults?.asciiFont;
  let paragraph = fontOf();
  // The paragraph mark may name fonts too: they land here, and the next `w:r` clears them before
  // any text of that run.
  let run: string | undefined;
  for (const [tag, name, text = ""] of xml.matchAll(steps)) {
    const style = () => styles.get(rawAttribute(tag, "w:val") ?? "");
    if (name === "p") paragraph = fontOf();
    else if (name === "pStyle") paragraph = fontOf(style());
    else if (name === "r") run = undefined;
    else if (name === "rStyle") run = style()?.display?.fontAscii;
    else if (name === "rFonts") {
      const written = Object.fromEntries(slots.map(slot => [slot, rawAttribute(tag, slot) ?? ""]));
      // A `w:rFonts` that yields no Latin font leaves the one from the character style in force.
      run = resolveRunFonts(written, themeFonts).latin ?? run;
    } else yield [run ?? paragraph ?? "", decodeXml(text)] as const;
  }
}
