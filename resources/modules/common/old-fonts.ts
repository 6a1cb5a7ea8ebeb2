/**
 * Fonts from before Unicode, in which many old papers of schools are written. Few computers have them, and no browser
 * draws all of their letters: pages draw such texts with fonts made for them, and leave the texts as they are.
 */
import {
  fontForWords,
  fontOfLetters,
  type OldFonts,
} from "../../../main/common/fonts/vietnamese-fonts.ts";
import { host } from "./host.ts";

/** Some of these fonts have ư there, where a browser expects no letter. */
const softHyphen = "U+AD";
const inPlaceOf = (family: string) => `in place of ${family}`;
const softHyphenOf = (family: string) => `soft hyphen of ${family}`;

const loading = new Map<string, Promise<unknown>>();
let shown: OldFonts = new Map();

/** Loads what is needed to draw the texts of a document. To be called before they are shown. Never fails. */
export async function loadOldFonts(fonts: OldFonts): Promise<void> {
  shown = fonts;
  const needed = [...fonts].filter(([, isWrittenFor]) => isWrittenFor);
  await Promise.all(needed.map(([family]) => loadOldFont(family)));
}

/** The same for one of them. */
export const loadOldFont = (family: string) => loading.getOrInsertComputed(family, load);

const load = (family: string) =>
  Promise.allSettled(
    [false, true].flatMap(bold => [false, true].map(italic => loadFace(family, bold, italic))),
  );

async function loadFace(family: string, bold: boolean, italic: boolean): Promise<void> {
  const bytes = (await host.fontInPlaceOf(family, bold, italic)) as Uint8Array<ArrayBuffer> | null;
  if (!bytes) return;
  const style = {
    weight: bold ? "bold" : "normal",
    style: italic ? "italic" : "normal",
  };
  const faces = [
    new FontFace(inPlaceOf(family), bytes, style),
    new FontFace(softHyphenOf(family), bytes, { ...style, unicodeRange: softHyphen }),
  ];
  for (const face of faces) document.fonts.add(await face.load());
}

/** A family as styles name it, with those that draw its letters in its place. */
export const familyInStyles = (name: string): string => namesOf(fontOfLetters(name, shown));

/** The same for a text that is read by just that family. */
export function namesOf(name: string): string {
  const family = name.replace(/["\\\n]/g, "");
  const names = fontForWords(family) ? [softHyphenOf(family), family, inPlaceOf(family)] : [family];
  return names.map(one => `"${one}"`).join(",");
}
