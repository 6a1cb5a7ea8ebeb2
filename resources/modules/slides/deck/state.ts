/** All that the page knows of its deck, and where the user is in it. */
import type { MasterItem } from "../../../../bridge/records/slides-edits.ts";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import type { DeckSection } from "../../../../main/deck/writers/index.ts";
import { Store } from "../../common/store.ts";
import { type Cell, cellAgain, nodesIn } from "./nodes.ts";
import { findSame, replace } from "./same.ts";

/** Every scene is made this wide and scaled to its place, so a resized window asks the host nothing. */
export const fitWidthPx = 1280;

export interface Selection {
  readonly nodes: readonly RenderNode[];
  /** The group of which they are children. */
  readonly group?: RenderNode;
  /** Of the one selected table. */
  readonly cell?: Cell;
}

export interface DeckState {
  readonly isOpen: boolean;
  readonly path: string | null;
  readonly defaultFont?: string;
  /** Downloaded at any time, or installed in this tab. */
  readonly addedFonts: readonly string[];
  readonly isDirty: boolean;
  readonly savesOnClose: boolean;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  readonly slides: readonly SlideRender[];
  readonly sections: readonly DeckSection[];
  /** While the master view is open: its parts stand in the place of the slides. */
  readonly masters?: readonly MasterItem[];
  readonly masterIndex: number;
  readonly slideIndex: number;
  readonly selection: Selection;
  /** Grows whenever the user goes elsewhere or selects something else. */
  readonly moves: number;
  /** Grows with every change, also of what no scene shows. */
  readonly revision: number;
  /** Others edit too: what no op describes, such as undo, would not reach them. */
  readonly isShared: boolean;
  /** Names the deck as it was before the latest change of the agent. */
  readonly beforeAgent?: number;
}

export const nothing: Selection = { nodes: [] };

export const deck = new Store<DeckState>({
  isOpen: false,
  path: null,
  addedFonts: [],
  isDirty: false,
  savesOnClose: false,
  canUndo: false,
  canRedo: false,
  slides: [],
  sections: [],
  masterIndex: 0,
  slideIndex: 0,
  selection: nothing,
  moves: 0,
  revision: 0,
  isShared: false,
});

/** The slide, master or layout in the middle. */
export function sceneOf(state: DeckState): SlideRender | undefined {
  return state.masters ? state.masters[state.masterIndex]?.slide : state.slides[state.slideIndex];
}

/** A new deck, as long as it is one slide with nothing on it. */
export function isBlank({ path, slides }: DeckState): boolean {
  return !path && slides.length === 1 && !slides[0]?.nodes.length;
}

function scenesByKey({ slides, masters = [] }: DeckState): Map<unknown, SlideRender> {
  return new Map([
    ...slides.map(scene => [scene.durableId, scene] as const),
    ...masters.map(({ partPath, slide }) => [partPath, slide] as const),
  ]);
}

/** Takes new scenes of the same deck; what was selected stays so. */
export function showScenes(changes: Partial<DeckState>): void {
  const next = { ...deck.now, ...changes };
  const slideIndex = Math.max(Math.min(next.slideIndex, next.slides.length - 1), 0);
  const scenes = scenesByKey(next);
  for (const [key, scene] of scenesByKey(deck.now)) {
    const successor = scenes.get(key);
    if (successor && successor !== scene) replace(scene, successor);
  }
  const selection = selectedAgain(next.selection, sceneOf({ ...next, slideIndex }));
  deck.set({ ...changes, slideIndex, selection });
}

/** Takes all slides anew, and stays on the one in the middle wherever it has gone. */
export function showSlides(slides: readonly SlideRender[]): void {
  const { slideIndex } = deck.now;
  const moved = indexOfSlide(deck.now.slides[slideIndex], slides);
  // Keys of elements repeat from slide to slide: on another one they would select a stranger.
  showScenes(moved < 0 ? { slides, selection: nothing } : { slides, slideIndex: moved });
}

/** Where the slide of a scene stands; -1 when it is gone. */
export function indexOfSlide(
  scene: Pick<SlideRender, "durableId"> | undefined,
  slides = deck.now.slides,
): number {
  return slides.findIndex(({ durableId }) => durableId && durableId === scene?.durableId);
}

/**
 * The deck as it is now, with the slide in the middle that was there in an earlier state, and with the same elements
 * selected, as far as they are still there. Nothing when the slide is gone.
 */
export function chosenAgain(given: DeckState): DeckState | undefined {
  const { slides, masters = [] } = deck.now;
  const { moves } = given;
  const before = sceneOf(given);
  if (!before) return deck.now;
  const shown = masters.map(({ slide }) => slide);
  const scene = findSame([...shown, ...slides], before);
  if (!scene) return undefined;
  const chosen = { ...deck.now, moves, selection: selectedAgain(given.selection, scene) };
  return shown.includes(scene) ? chosen : { ...chosen, slideIndex: slides.indexOf(scene) };
}

function selectedAgain(old: Selection, scene: SlideRender | undefined): Selection {
  const group = old.group && findSame(nodesIn(scene), old.group);
  if (old.group && !group) return nothing;
  const now = nodesIn(scene, group?.sourceId);
  const nodes = old.nodes.flatMap(node => findSame(now, node) ?? []);
  const [before, first] = [old.nodes[0], nodes[0]];
  if (!before || !first) return nothing;
  return { nodes, group, cell: cellAgain(before, first, old.cell) };
}
