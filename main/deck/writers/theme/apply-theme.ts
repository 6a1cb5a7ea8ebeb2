import type { Color, SlideModel, TextRun } from "../../model/index.ts";
import { type OpenedDeck, reparseDeck } from "../../reader/index.ts";
import { groundsOf, type RunOnGround } from "../../render/grounds.ts";
import { commitDeck } from "../file/slide-xml.ts";
import { opaque } from "../paint/fill.ts";
import { writeSlideBackground } from "../slide/background.ts";
import { listMastersAndLayouts } from "../slide/master-view.ts";
import { chartWordsOf, keepChartsLegible } from "./chart-words.ts";
import { fillEmbeddedObjects } from "./embedded-objects.ts";
import { editedSinceTheme, noteTheme, takeBackTheme } from "./first-colors.ts";
import { isOpaquePicture } from "./opaque-picture.ts";
import { paintStyles, paintWords, readPage, runsIn } from "./paint-words.ts";
import { recolorSlidesToTheme } from "./recolor.ts";
import { inOwnSlots, isDarkScheme, nameGround, nameWords, schemesShown } from "./scheme-roles.ts";
import { isWholeScheme, rewriteAllThemes, type ThemeEdit } from "./theme-edit.ts";
import { chooseWordColors, type Seen } from "./word-colors.ts";

/** How many themes, colours of slides and backgrounds a new theme changed. */
export interface ThemeChanges {
  readonly patched: number;
  readonly remapped: number;
  readonly backgrounds: number;
}

/**
 * Gives a deck new colours and fonts, also where its slides name colours by value, and keeps its words legible. The
 * slides are read again. With `fromNow` it does not matter what was done to the deck before.
 */
export function applyThemeEdit(
  opened: OpenedDeck,
  edit: ThemeEdit,
  { fromNow = false } = {},
): ThemeChanges {
  const { archive, deck } = opened;
  commitDeck(opened);
  const found = new Map(archive.entries);
  const edited = !fromNow && isWholeScheme(edit.colors) ? editedSinceTheme(archive) : undefined;
  const before = edited ? lookAt(opened, path => edited.has(path)) : new Map<string, Page>();
  const keepFonts = edited && takeBackTheme(archive);
  if (edited) deck.slides = reparseDeck(opened).deck.slides;
  for (const [path, page] of lookAt(opened, path => !before.has(path))) before.set(path, page);
  const first = new Map(archive.entries);
  keepFonts?.();

  const { dk1, lt1 } = edit.colors;
  const colors = inOwnSlots(edit.colors);
  const patched = rewriteAllThemes(opened, { ...edit, colors });
  nameWords(opened, edit.colors, pagesOnPictures(opened, before));
  const schemes = deck.slides.map(({ path }) => before.get(path)?.scheme ?? {});
  const schemesNow = schemesShown(opened, colors);
  const remapped = recolorSlidesToTheme(opened, schemes, schemesNow);
  for (const [i, { path }] of deck.slides.entries()) {
    const ground = schemes[i]?.lt1;
    if (ground && lt1 && isDarkScheme(schemes[i] ?? {}) !== isDarkScheme(schemesNow[i] ?? {}))
      fillEmbeddedObjects(archive, path, opaque(ground));
  }

  const theme = [dk1, lt1].flatMap(color => (color ? opaque(color) : []));
  const keepLegible = (page: SlideModel, paint: typeof paintWords) => {
    const [was, now] = [before.get(page.path), wordsOf(opened, page)];
    if (!was) return false;
    const colors = colorsFor(page, now.words, was.words, theme);
    if (colors.size > 0) paint(archive, page, colors);
    return keepChartsLegible(archive, was.charts, now.charts, theme) || colors.size > 0;
  };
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
  const isChanged = [...archive.entries].some(
    ([path, bytes]) => bytes !== found.get(path) && !sameBytes(bytes, found.get(path)),
  );
  noteTheme(archive, first);
  return isChanged
    ? { patched, remapped, backgrounds: bare.length }
    : { patched: 0, remapped: 0, backgrounds: 0 };
}

const sameBytes = (one: Uint8Array, other: Uint8Array | undefined) =>
  other !== undefined && Buffer.compare(one, other) === 0;

/** A slide, layout or master as a change of theme finds it. */
interface Page {
  readonly words: readonly RunOnGround[];
  readonly charts: ReadonlyMap<string, readonly Seen[]>;
  /** Of a slide. */
  readonly scheme?: ThemeEdit["colors"] | undefined;
}

function lookAt(opened: OpenedDeck, isMeant: (path: string) => boolean): Map<string, Page> {
  const { archive, deck } = opened;
  const schemes = schemesShown(opened);
  const behind = listMastersAndLayouts(archive).flatMap(({ partPath }) =>
    isMeant(partPath) ? (readPage(archive, partPath) ?? []) : [],
  );
  return new Map([
    ...behind.map((page): [string, Page] => [page.path, wordsOf(opened, page)]),
    ...deck.slides.flatMap((slide, i): [string, Page][] =>
      isMeant(slide.path) ? [[slide.path, { ...wordsOf(opened, slide), scheme: schemes[i] }]] : [],
    ),
  ]);
}

function wordsOf({ archive, deck }: OpenedDeck, page: SlideModel): Page {
  const isOpaque = (path: string) => isOpaquePicture(path, archive.readBytes(path));
  const { runs, charts } = groundsOf(page, deck.size, isOpaque);
  return { words: runs, charts: chartWordsOf(archive, page, charts) };
}

/**
 * The slides, layouts and masters on which many words stand on pictures. Those stay as they are, and so does the ground
 * around them; where it is the master's picture on most of its slides, then on all.
 */
function pagesOnPictures(
  { archive, deck }: OpenedDeck,
  pages: ReadonlyMap<string, Page>,
): ReadonlySet<string> {
  const found = new Set<string | undefined>();
  for (const [path, { words }] of pages)
    if (words.filter(({ grounds }) => grounds.includes(undefined)).length > words.length / 4)
      found.add(path);
  const masterOf = (path: string) =>
    archive.firstTarget(archive.firstTarget(path, "slideLayout") ?? path, "slideMaster") ?? path;
  const onInherited = ({ path, bgOwn, elements }: SlideModel) =>
    found.has(path) && !bgOwn && !elements.some(({ type }) => type === "picture");
  for (const [master, slides] of Map.groupBy(deck.slides, ({ path }) => masterOf(path)))
    if (slides.filter(onInherited).length > slides.length / 2) found.add(master);
  for (const { path, layoutPath } of deck.slides) if (found.has(layoutPath)) found.add(path);
  return new Set([...pages.keys()].filter(path => found.has(path) || found.has(masterOf(path))));
}

/** The colours of their own that some words of a page need now. */
function colorsFor(
  page: SlideModel,
  now: readonly RunOnGround[],
  before: readonly RunOnGround[],
  theme: readonly Color[],
): Map<TextRun, Color> {
  if (now.length !== before.length) return new Map();
  const seen = ({ run, grounds }: RunOnGround): Seen => ({
    color: run.color ?? "#000000",
    grounds,
  });
  const words = now.map((one, i) => ({
    now: seen(one),
    was: seen(before[i] as RunOnGround),
    isMarked: !one.run.colorInherited,
    text: one.text,
  }));
  const chosen = chooseWordColors(words, theme);
  // Where a diagram names no colour, programs differ: some take that of the theme's words.
  const inDiagrams = runsIn(page.elements.filter(({ type }) => type === "passthrough"));
  const unnamed = new Set(inDiagrams.filter(run => run.colorInherited));
  return new Map(
    now.flatMap(({ run }, i): [TextRun, Color][] => {
      const color = chosen[i];
      const shown = unnamed.has(run) ? theme[0] : words[i]?.now.color;
      return color && color !== shown ? [[run, color]] : [];
    }),
  );
}
