/** What is seen on the slides, layouts and masters of a deck, before and after a change of theme. */
import type { SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { groundsOf, type RunOnGround } from "../../render/grounds.ts";
import { listMastersAndLayouts } from "../slide/master-view.ts";
import { chartWordsOf } from "./chart-words.ts";
import { isOpaquePicture } from "./opaque-picture.ts";
import { readPage } from "./paint-words.ts";
import { masterOf, schemesShown } from "./scheme-roles.ts";
import type { ThemeEdit } from "./theme-edit.ts";
import type { Seen } from "./word-colors.ts";

/** A slide, layout or master as a change of theme finds it. */
export interface Page {
  readonly words: readonly RunOnGround[];
  readonly charts: ReadonlyMap<string, readonly Seen[]>;
  /** Of a slide. */
  readonly scheme?: ThemeEdit["colors"] | undefined;
}

/** The pages that are meant, by their paths. */
export function lookAt(opened: OpenedDeck, isMeant: (path: string) => boolean): Map<string, Page> {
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

export function wordsOf({ archive, deck }: OpenedDeck, page: SlideModel): Page {
  const isOpaque = (path: string) => isOpaquePicture(path, archive.readBytes(path));
  const { runs, charts } = groundsOf(page, deck.size, isOpaque);
  return { words: runs, charts: chartWordsOf(archive, page, charts) };
}

/**
 * The slides, layouts and masters on which many words stand on pictures. Those stay as they are, and so does the ground
 * around them; where it is the master's picture on most of its slides, then on all. A deck of which most stays as it is
 * stays so whole.
 */
export function pagesOnPictures(
  { archive, deck }: OpenedDeck,
  pages: ReadonlyMap<string, Page>,
): ReadonlySet<string> {
  const found = new Set<string | undefined>();
  for (const [path, { words }] of pages)
    if (words.filter(({ grounds }) => grounds.includes(undefined)).length > words.length / 4)
      found.add(path);
  const onInherited = ({ path, bgOwn, elements }: SlideModel) =>
    found.has(path) && !bgOwn && !elements.some(({ type }) => type === "picture");
  for (const [master, slides] of Map.groupBy(deck.slides, ({ path }) => masterOf(archive, path)))
    if (slides.filter(onInherited).length > slides.length / 2) found.add(master);
  for (const { path, layoutPath } of deck.slides) if (found.has(layoutPath)) found.add(path);
  const isFound = (path: string) => found.has(path) || found.has(masterOf(archive, path));
  const isMost = deck.slides.filter(({ path }) => isFound(path)).length > deck.slides.length / 2;
  return new Set([...pages.keys()].filter(path => isMost || isFound(path)));
}
