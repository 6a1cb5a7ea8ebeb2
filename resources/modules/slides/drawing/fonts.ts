/** The fonts that the host measured with and that the page cannot find by their names. */

import type { OpenDeckResult } from "../../../../bridge/records/slides.ts";
import { base64Of } from "../../../../main/common/base64.ts";
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import type { PrivateFontFace } from "../../../../main/deck/fonts/index.ts";
import { host } from "../../common/host.ts";
import { tavri } from "../tavri.ts";

interface Face {
  readonly family: string;
  readonly weight: string;
  readonly style: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
  rule?: string;
}

/** By id; nothing for one that does not load, whose text falls back to another font. */
const faces = new Map<string, Promise<Face | undefined>>();

/** Loads the faces that scenes have needed so far, or those that the host has sent along. */
export async function loadFonts(sent?: OpenDeckResult["privateFaces"]): Promise<void> {
  const needed: NonNullable<typeof sent> | PrivateFontFace[] =
    sent ?? (await tavri.fonts.privateFaces());
  for (const face of needed) if (!faces.has(face.id)) faces.set(face.id, load(face));
  await Promise.all(faces.values());
}

async function load(needed: PrivateFontFace & { bytes?: Uint8Array | null }) {
  const { id, family, bold, italic } = needed;
  const isMade = fontForWords(family) !== undefined;
  const bytes =
    needed.bytes ??
    (await (isMade ? host.fontInPlaceOf(family, bold, italic) : tavri.fonts.privateData(id)));
  if (!bytes) return undefined;
  const look = { weight: bold ? "bold" : "normal", style: italic ? "italic" : "normal" };
  const face = { family, ...look, bytes: bytes as Face["bytes"] };
  try {
    document.fonts.add(await new FontFace(family, face.bytes, look).load());
    return face;
  } catch (error) {
    console.warn(`[slides] the font ${family} did not load:`, error);
    return undefined;
  }
}

/** The style rules that a drawing needs as a picture, which sees none of the page's fonts. Each face costs time. */
export async function fontRulesFor(markup: string): Promise<string> {
  const loaded = (await Promise.all(faces.values())).filter(face => face !== undefined);
  const used = looksIn(markup).flatMap(({ families, weight, style }) => {
    const family = loaded.filter(face => families.includes(face.family));
    const exact = family.filter(face => face.weight === weight && face.style === style);
    // The browser makes a bold face that is missing from another one.
    return exact.length ? exact : family;
  });
  return [...new Set(used)].map(ruleOf).join("");
}

/** How the texts of a drawing look, each look once. */
function looksIn(markup: string) {
  const drawing = new DOMParser().parseFromString(markup, "image/svg+xml");
  const looks = new Map<string, { families: string; weight: string; style: string }>();
  for (const text of drawing.querySelectorAll("text, tspan")) {
    const said = (name: string) => text.closest(`[${name}]`)?.getAttribute(name);
    const families = said("font-family") ?? "";
    const weight = said("font-weight") ?? "normal";
    const style = said("font-style") ?? "normal";
    looks.set(`${families} ${weight} ${style}`, { families, weight, style });
  }
  return [...looks.values()];
}

function ruleOf(face: Face): string {
  const family = face.family.replace(/['\\<>&\p{Cc}]/gu, " ");
  const source = () => `url(data:font/ttf;base64,${base64Of(face.bytes)})`;
  face.rule ??= `@font-face{font-family:'${family}';font-weight:${face.weight};font-style:${face.style};src:${source()}}`;
  return face.rule;
}
