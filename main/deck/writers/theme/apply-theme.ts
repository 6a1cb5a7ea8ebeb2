/*
 * Applies a theme in one pass over the open deck: it records how each page looks, rewrites theme
 * parts and slide colours, then repaints words according to that record. The archive's parts and
 * the slide models take turns as the source of truth, so edits are committed before parts are
 * compared, and slides are parsed again after parts change beneath them. Choices made on the way
 * are returned, and passing them back in replaces the choosing.
 */
import type { SlideModel } from "../../model/index.ts";
import { type OpenedDeck, reparseDeck } from "../../reader/index.ts";
import { commitDeck } from "../file/slide-xml.ts";
import { opaque } from "../paint/fill.ts";
import { writeSlideBackground } from "../slide/background.ts";
import { listMastersAndLayouts } from "../slide/master-view.ts";
import { chooseColors, paintPage, type ThemeChoices } from "./choices.ts";
import { editedSinceTheme, noteTheme, takeBackTheme } from "./first-colors.ts";
import { lookAt, type Page, pagesOnPictures, wordsOf } from "./pages-seen.ts";
import { paintStyles, paintWords, readPage } from "./paint-words.ts";
import { fillPicturesOnPaper } from "./pictures-on-paper.ts";
import { recolorSlidesToTheme } from "./recolor.ts";
import {
  inOwnSlots,
  isDarkScheme,
  joinAlikeGrounds,
  nameGround,
  nameWords,
  schemesShown,
} from "./scheme-roles.ts";
import { isWholeScheme, rewriteAllThemes, type ThemeEdit } from "./theme-edit.ts";
import type { PlacedColors } from "./word-colors.ts";

/** How many themes, colours of slides and backgrounds a new theme changed. */
export interface ThemeChanges {
  readonly patched: number;
  readonly remapped: number;
  /**
   * Slides that had no background and were given one in the new `lt1`; 0 when the edit leaves
   * `lt1` out.
   */
  readonly backgrounds: number;
}

/**
 * Gives a deck new colours and fonts, also where its slides name colours by value, and keeps its words legible. The
 * slides are read again. With `fromNow` it does not matter what was done to the deck before, and with `choices` not how
 * it looks on this computer.
 */
export function applyThemeEdit(
  opened: OpenedDeck,
  edit: ThemeEdit,
  { fromNow = false, choices }: { fromNow?: boolean; choices?: ThemeChoices | undefined } = {},
): { changes: ThemeChanges; choices: ThemeChoices } {
  const { archive, deck } = opened;
  commitDeck(opened);
  const found = new Map(archive.entries);
  // Undefined with `fromNow`, with a partial scheme or when no earlier theme is noted; nothing is
  // taken back then, and the deck is themed as it stands.
  const edited = !fromNow && isWholeScheme(edit.colors) ? editedSinceTheme(archive) : undefined;
  // Edited pages have to be seen before `takeBackTheme` swaps parts; the remaining pages are seen
  // after it, in their first colours.
  const before = edited ? lookAt(opened, path => edited.has(path)) : new Map<string, Page>();
  const keepFonts = edited && takeBackTheme(archive);
  if (edited) deck.slides = reparseDeck(opened).deck.slides;
  for (const [path, page] of lookAt(opened, path => !before.has(path))) before.set(path, page);
  // Taken before `keepFonts` puts the present theme parts back, so the next theme also starts from
  // the first ones.
  const first = new Map(archive.entries);
  keepFonts?.();

  const { dk1, lt1 } = edit.colors;
  const colors = inOwnSlots(edit.colors);
  if (lt1 !== undefined) joinAlikeGrounds(opened);
  const patched = rewriteAllThemes(opened, { ...edit, colors });
  const kept = choices?.kept ?? [...pagesOnPictures(opened, before)];
  nameWords(opened, edit.colors, new Set(kept));
  // Lined up with `deck.slides` by index, as is `schemesNow`.
  const schemes = deck.slides.map(({ path }) => before.get(path)?.scheme ?? {});
  const schemesNow = schemesShown(opened, colors);
  const remapped = recolorSlidesToTheme(opened, schemes, schemesNow);
  for (const [i, { path }] of deck.slides.entries()) {
    const ground = schemes[i]?.lt1;
    // Only a slide that turns from light to dark or back needs this; its pictures get the old
    // `lt1` behind them.
    if (ground && lt1 && isDarkScheme(schemes[i] ?? {}) !== isDarkScheme(schemesNow[i] ?? {}))
      fillPicturesOnPaper(archive, path, opaque(ground));
  }

  const theme = [dk1, lt1].flatMap(color => (color ? opaque(color) : []));
  const chosen: Record<string, PlacedColors> = {};
  const keepLegible = (page: SlideModel, paint: typeof paintWords) => {
    const was = before.get(page.path);
    if (!choices && was)
      Object.assign(chosen, chooseColors(page, was, wordsOf(opened, page), theme));
    return paintPage(archive, page, choices?.colors ?? chosen, paint);
  };
  // Masters and layouts come first because slides inherit from their styles; the parse that
  // follows lets slides show those colours before their own words are judged.
  for (const { partPath } of listMastersAndLayouts(archive)) {
    const page = readPage(archive, partPath);
    if (page) keepLegible(page, paintStyles);
  }
  deck.slides = reparseDeck(opened).deck.slides;
  const bare = lt1 === undefined ? [] : deck.slides.filter(slide => !slide.background);
  for (const slide of bare) writeSlideBackground(opened, slide, opaque(lt1 as string));
  if (lt1 !== undefined) nameGround(opened);
  commitDeck(opened);
  deck.slides = deck.slides.map(slide =>
    keepLegible(slide, paintWords) ? (readPage(archive, slide.path) ?? slide) : slide,
  );
  // Compares contents, so a part rewritten with equal bytes is no change.
  const isChanged = [...archive.entries].some(
    ([path, bytes]) => bytes !== found.get(path) && !sameBytes(bytes, found.get(path)),
  );
  // Stays after the last write: later edits are recognised by byte arrays that differ from those
  // noted here.
  noteTheme(archive, first);
  return {
    changes: isChanged
      ? { patched, remapped, backgrounds: bare.length }
      : { patched: 0, remapped: 0, backgrounds: 0 },
    choices: choices ?? { kept, colors: chosen },
  };
}

const sameBytes = (one: Uint8Array, other: Uint8Array | undefined) =>
  other !== undefined && Buffer.compare(one, other) === 0;
