/**
 * Fonts from before Unicode, in which many old papers of schools are written. Few computers have them, and no browser
 * draws all of their letters: pages draw such texts with fonts made for them, and leave the texts as they are.
 */
import { fontForWords } from "../../../main/common/fonts/vietnamese-fonts.ts";
import { host } from "./host.ts";

/** Some of these fonts have ư there, where a browser expects no letter. */
const softHyphen = "U+AD";
const inPlaceOf = (family: string) => `in place of ${family}`;
const softHyphenOf = (family: string) => `soft hyphen of ${family}`;

const loading = new Map<string, Promise<unknown>>();

/** Loads what is needed to draw texts in some families. To be called before they are measured. Never fails. */
export async function loadOldFonts(families: Iterable<string>): Promise<void> {
  const old = [...families].filter(fontForWords);
  await Promise.all(old.map(family => loading.getOrInsertComputed(family, load)));
}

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
export function familyInStyles(name: string): string {
  const family = name.replace(/["\\\n]/g, "");
  const names = fontForWords(name) ? [softHyphenOf(family), family, inPlaceOf(family)] : [family];
  return names.map(one => `"${one}"`).join(",");
}
