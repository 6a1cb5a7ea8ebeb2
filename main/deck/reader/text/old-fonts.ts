/*
 * Collects the text of slides and notes together with the font that each piece is set in, and
 * hands the pairs to oldFontsOf. A first look for the typeface prefixes of old fonts ends the work
 * early with an empty map.
 */
import { type OldFonts, oldFontsOf } from "../../../common/fonts/vietnamese-fonts.ts";
import { decodeXml } from "../../../common/xml/tags.ts";
import type { PptxArchive } from "../package/archive.ts";

const withText = /^ppt\/(?:slides|notesSlides)\/[^/]+\.xml$/;
const withFonts = /^ppt\/(?:presentation|(?:theme|slideMasters|slideLayouts)\/[^/]+)\.xml$/;
const oldFont = /typeface="(?:vni[- ]|\.vn)/i;
const steps = /<a:(p|r|fld|endParaRPr|latin|t)(?=[\s/>])([^<>]*)>([^<]*)/g;

/** Those of all slides and their notes, as the deck was when it was first asked for them. */
export const oldFontsIn = (archive: PptxArchive): OldFonts =>
  archive.derive("old fonts", [], () => {
    const read = (paths: RegExp) =>
      [...archive.entries.keys()]
        .filter(path => paths.test(path))
        .map(path => archive.readText(path) ?? "");
    const [slides, others] = [read(withText), read(withFonts)];
    if (![...slides, ...others].some(xml => oldFont.test(xml))) return new Map();
    const texts: [font: string | undefined, text: string][] = [];
    /** They may be those of any run that names none. */
    const inherited = new Set<string>();
    // Inherited fonts are paired with text only after this loop, when all parts have added theirs.
    for (const xml of [...others, ...slides]) {
      let inRun = false;
      let font: string | undefined;
      for (const [, name, attributes = "", text = ""] of xml.matchAll(steps)) {
        // Names with a plus sign, such as "+mn-lt", refer to the theme and count as no font.
        const typeface = /\stypeface="([^"+]+)"/.exec(attributes)?.[1];
        if (name === "t") texts.push([font, decodeXml(text)]);
        else if (name !== "latin") [inRun, font] = [name !== "p", undefined];
        else if (inRun) font = typeface;
        else if (typeface) inherited.add(typeface);
      }
    }
    return oldFontsOf(
      texts.flatMap(([font, text]) =>
        (font ? [font] : [...inherited]).map(one => [one, text] as const),
      ),
    );
  });
