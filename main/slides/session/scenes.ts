/** A deck as pages get it. A scene shows the deck as it is when its promise resolves. */
import { setImmediate as nextTurn } from "node:timers/promises";
import type { DeckChangedEvent, OpenDeckResult } from "../../../bridge/records/slides.ts";
import {
  getFontMetrics,
  listPrivateFontFaces,
  readPrivateFontFace,
} from "../../deck/fonts/index.ts";
import type { SlideModel } from "../../deck/model/index.ts";
import { renderSlide, type SlideRender } from "../../deck/render/index.ts";
import { findElementByRef, slideKey } from "../../deck/writers/index.ts";
import { makeMediaResolver } from "../media/resolver.ts";
import { type SlidesSession, slideAt } from "./session.ts";
import { themeOf } from "./theme.ts";

/** How long a large deck may keep others waiting at a time, in milliseconds. */
const longestTurn = 15;
/** From here on a user notices how long the pictures take to reach a page. */
const heavyDeckBytes = 2 * 1024 ** 2;

/** The scene of a slide, a layout or a master. */
export async function renderModel(
  session: SlidesSession,
  model: SlideModel,
  {
    fitWidthPx = session.fitWidthPx,
    slideNo = undefined as number | undefined,
    withPictures = true,
  } = {},
): Promise<SlideRender> {
  for (;;) {
    const { opened } = session;
    const { media, decoding } = makeMediaResolver(opened, slideNo ? model.path : undefined);
    const options = {
      fitWidthPx,
      metrics: getFontMetrics(),
      slideNo,
      ...(withPictures && { media }),
    };
    const scene = renderSlide(model, opened.deck.size, options);
    if (decoding.length === 0) return slideNo ? { durableId: slideKey(model), ...scene } : scene;
    await Promise.all(decoding);
  }
}

/** With `only`, the scene holds nothing but that element. */
export async function renderSessionSlide(
  session: SlidesSession,
  index: number,
  only?: string,
): Promise<SlideRender | null> {
  const slide = slideAt(session, index);
  if (!slide) return null;
  const element = only ? findElementByRef(slide, only) : undefined;
  const shown = element ? { ...slide, decorations: [], elements: [element] } : slide;
  return renderModel(session, shown, { slideNo: index + 1 });
}

/** Made a few at a time. An edit in between starts them again, then without a pause: a long drag must not starve them. */
export async function renderAllSlides(
  session: SlidesSession,
  fitWidthPx = session.fitWidthPx,
  hasPictures: (index: number) => boolean = () => true,
): Promise<SlideRender[]> {
  for (let mayPause = true; ; mayPause = false) {
    const { changes } = session;
    const scenes: SlideRender[] = [];
    let turn = performance.now();
    for (const slide of [...session.opened.deck.slides]) {
      const withPictures = hasPictures(scenes.length);
      const slideNo = scenes.length + 1;
      scenes.push(await renderModel(session, slide, { fitWidthPx, slideNo, withPictures }));
      if (!mayPause || performance.now() - turn < longestTurn) continue;
      await nextTurn();
      turn = performance.now();
    }
    if (session.changes === changes) return scenes;
  }
}

export async function renderDeck(
  session: SlidesSession,
  fitWidthPx?: number,
): Promise<DeckChangedEvent> {
  const slides = await renderAllSlides(session, fitWidthPx);
  return { slides, size: { ...session.opened.deck.size } };
}

/** A deck of which only the first slide is there: blank ones stand in the places of the others. */
export async function describeBeginning(session: SlidesSession): Promise<OpenDeckResult> {
  const { archive, deck } = session.opened;
  const [first] = await renderAllSlides(session);
  if (!first) throw new Error("pptx: the deck has no slide to begin with");
  const { widthPx, heightPx, scale } = first;
  const background = { kind: "solid", color: "#FFFFFF" } as const;
  const others = archive
    .readPresentation()
    .slidePaths.filter(path => archive.has(path) && path !== deck.slides[0]?.path)
    .map(path => ({
      durableId: slideKey({ path }),
      widthPx,
      heightPx,
      scale,
      background,
      nodes: [],
    }));
  const defaultFont = themeOf(session.opened)?.minorFont;
  return {
    path: session.path,
    slides: [first, ...others],
    size: { ...deck.size },
    ...(defaultFont && { defaultFont }),
    isBeginning: true,
    privateFaces: listPrivateFontFaces().map(face => ({
      ...face,
      bytes: readPrivateFontFace(face.id),
    })),
  };
}

/** What a page needs to show a deck that is new to it. It may wish to see the first slide before all photos have come. */
export async function describeDeck(
  session: SlidesSession,
  fitWidthPx?: number,
  picturesLater = false,
): Promise<OpenDeckResult> {
  const bytes = session.opened.archive.entries.values().reduce((sum, part) => sum + part.length, 0);
  const lacksPictures = picturesLater && bytes > heavyDeckBytes;
  const slides = await renderAllSlides(session, fitWidthPx, index => !lacksPictures || index === 0);
  const defaultFont = themeOf(session.opened)?.minorFont;
  return {
    path: session.path,
    slides,
    size: { ...session.opened.deck.size },
    ...(defaultFont && { defaultFont }),
    ...(lacksPictures && { lacksPictures }),
  };
}
