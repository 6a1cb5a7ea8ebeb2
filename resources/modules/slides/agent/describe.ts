/** The deck in words for a model. */
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import type { ToldElement, ToldSlide } from "../../../../main/deck/told/index.ts";
import { wordsNotDrawn } from "../../../../main/deck/told/not-drawn.ts";
import { isShape, isTitle, layoutOf, nodesIn, pointsOf, runsOf } from "../deck/nodes.ts";
import { deck } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { noteNumbers } from "./slide-numbers.ts";

const GIST_CHARS = 300;

/** The id that outlasts edits, where there is one. */
export const idOf = ({ durableId, sourceId }: RenderNode): string => durableId ?? sourceId;

/**
 * Takes a present place in the deck, so a number that the agent remembers must go through placeOf
 * first. With 3 slides, index 3 finds nothing and the error names 0 to 2.
 */
export function sceneAt(slideIndex: number): SlideRender {
  const { slides } = deck.now;
  const scene = slides[slideIndex];
  if (!scene) throw new Error(`No slide ${slideIndex}: they count from 0 to ${slides.length - 1}.`);
  return scene;
}

export async function describeDeck() {
  // Noted before the first await, in one go with the reading of deck.now below. If the user could
  // move a slide between the two, the numbers told to the agent would not match the order that
  // placeOf looks them up in.
  noteNumbers();
  const { slides, slideIndex, selection, sections } = deck.now;
  // The first slide's size is told for the whole deck, so a deck without slides fails here.
  const { widthPx, heightPx } = sceneAt(0);
  const told = await tavri.slides.getTold([...slides.keys()]);
  return {
    sizePx: { widthPx, heightPx },
    sizeEmu: await tavri.deck.getSize(),
    user: { slideIndex, selected: selection.nodes.map(idOf) },
    sections,
    slides: slides.map((scene, slideIndex) => ({
      slideIndex,
      title: titleIn(scene, told[slideIndex]),
      text: beginningOf(told[slideIndex]?.text ?? ""),
      hidden: scene.hidden,
    })),
  };
}

/**
 * Undefined when the slide has no title node, but an empty string when it has one for which no
 * words were told.
 */
function titleIn(scene: SlideRender, told: ToldSlide | null | undefined) {
  const title = nodesIn(scene).find(isTitle);
  return title && wordsOf(title, told);
}

/** What a node says. Its slide may have been read again since its scene was made. */
function wordsOf(node: RenderNode, told: ToldSlide | null | undefined): ToldElement["words"] {
  // The sourceId is tried first, then the durableId. The durableId must be present to count, or
  // two nodes that both lack one would match as undefined equals undefined.
  const own =
    told?.elements.find(({ sourceId }) => sourceId === node.sourceId) ??
    told?.elements.find(({ durableId }) => durableId && durableId === node.durableId);
  return own?.words ?? "";
}

const beginningOf = (text: string) =>
  text.length > GIST_CHARS ? `${text.slice(0, GIST_CHARS)}…` : text;

export async function describeSlide(slideIndex: number) {
  const scene = sceneAt(slideIndex);
  const keys = await tavri.slides.getShapeKeys(slideIndex);
  const [told] = await tavri.slides.getTold([slideIndex]);
  // All elements are begun at once and awaited together below; their order stays that of nodesIn,
  // whichever chart answers first.
  const elements = nodesIn(scene).map(async node => {
    // Only charts cost this further call. Their data is spread in last and blanks the text; for
    // other nodes the false spreads to nothing.
    const chart = node.type === "chart" && (await tavri.charts.data(slideIndex, node.sourceId));
    return {
      ...describeNode(node, scene, told),
      name: keys.find(({ sourceId }) => sourceId === node.sourceId)?.name,
      ...(chart && { chart, text: undefined }),
    };
  });
  const links = [
    ...(await tavri.links.ofSlide(slideIndex)),
    ...(await tavri.links.ofRuns(slideIndex)),
  ];
  return {
    background: scene.background.kind === "solid" ? scene.background.color : scene.background.kind,
    elements: await Promise.all(elements),
    notDrawn: told ? wordsNotDrawn(told, scene) : undefined,
    links: links.map(({ target }) => target),
    notes: await tavri.slides.getNotes(slideIndex),
    comments: await tavri.comments.list(slideIndex),
  };
}

/**
 * Calls itself for the children of a group. These get no name and no chart data inside the group's
 * entry, since describeSlide adds both only to the nodes it goes through itself.
 */
function describeNode(
  node: RenderNode,
  scene: SlideRender,
  told: ToldSlide | null | undefined,
): object {
  const { x, y, w, h, rotationDeg } = node.box;
  // The first run of the first line that has one speaks for the whole node's font; a node without
  // text layout gets none.
  const [run] = layoutOf(node)?.lines.flatMap(runsOf) ?? [];
  return {
    id: idOf(node),
    type: (isShape(node) && (node.placeholder ?? node.presetGeometry)) || node.type,
    boxPx: [x, y, w, h].map(Math.round),
    rotation: rotationDeg || undefined,
    font:
      run &&
      `${run.srcFontFamily ?? run.fontFamily} ${pointsOf(run.fontSizePx, scene)}pt ${run.color}`,
    [node.type === "table" ? "rows" : "text"]: wordsOf(node, told) || undefined,
    fill: isShape(node) && node.fill.kind === "solid" ? node.fill.color : undefined,
    ...(node.type === "group" && {
      children: node.children.map(child => describeNode(child, scene, told)),
    }),
  };
}
