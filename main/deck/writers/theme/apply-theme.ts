import { type OpenedDeck, reparseDeck } from "../../reader/index.ts";
import { commitDeck } from "../file/slide-xml.ts";
import { opaque } from "../paint/fill.ts";
import { writeSlideBackground } from "../slide/background.ts";
import { recolorSlidesToTheme } from "./recolor.ts";
import { inOwnSlots, nameGround, nameWords, schemesShown } from "./scheme-roles.ts";
import { rewriteAllThemes, type ThemeEdit } from "./theme-edit.ts";

/** How many themes, colours of slides and backgrounds a new theme changed. */
export interface ThemeChanges {
  readonly patched: number;
  readonly remapped: number;
  readonly backgrounds: number;
}

/** Gives a deck new colours and fonts, also where its slides name colours by value. The slides are read again. */
export function applyThemeEdit(opened: OpenedDeck, edit: ThemeEdit): ThemeChanges {
  commitDeck(opened);
  const before = schemesShown(opened);
  const colors = inOwnSlots(edit.colors);
  const patched = rewriteAllThemes(opened, { ...edit, colors });
  nameWords(opened, edit.colors);
  const remapped = recolorSlidesToTheme(opened, before, schemesShown(opened, colors));
  opened.deck.slides = reparseDeck(opened).deck.slides;
  const { lt1 } = edit.colors;
  const bare = lt1 === undefined ? [] : opened.deck.slides.filter(slide => !slide.background);
  for (const slide of bare) writeSlideBackground(opened, slide, opaque(lt1 as string));
  if (lt1 !== undefined) nameGround(opened);
  return { patched, remapped, backgrounds: bare.length };
}
