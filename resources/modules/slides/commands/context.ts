import type {
  RenderFill,
  RenderNode,
  SlideRender,
} from "../../../../main/deck/render/scene/index.ts";
import type { Saving } from "../../common/index.ts";
import { edit, editEach, tryEdit } from "../deck/edit.ts";
import type { DeckState } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import type { typing } from "../text/session.ts";

/** What the page shows while it lists its commands. */
export interface Situation extends DeckState {
  readonly scene: SlideRender | undefined;
  readonly text: typeof typing.now;
  readonly saving: Saving;
  /** The keyboard is in the list of slides. */
  readonly isInStrip: boolean;
}

/** With the answers by which commands say when they apply. */
export interface Context extends Situation {
  readonly nodes: readonly RenderNode[];
  /** A slide stands in the middle, and no master. */
  readonly onSlide: boolean;
  /** The only selected element, on a slide. */
  readonly one: RenderNode | undefined;
  /** The same, unless it is in a group: most channels do not look into groups. */
  readonly top: RenderNode | undefined;
  /** Any elements of a slide are selected, and not in a group. */
  readonly hasTop: boolean;
  /** These act on what was chosen when the command was listed, or on the result of an edit before them. */
  readonly tryEdit: typeof tryEdit;
  readonly edit: typeof edit;
  readonly editEach: typeof editEach;
}

export function contextOf(situation: Situation): Context {
  const { nodes, group } = situation.selection;
  const onSlide = situation.scene !== undefined && !situation.masters;
  const one = onSlide && nodes.length === 1 ? nodes[0] : undefined;
  const hasTop = onSlide && nodes.length > 0 && !group;
  return {
    ...situation,
    nodes,
    onSlide,
    one,
    top: group ? undefined : one,
    hasTop,
    tryEdit: (ask, given = situation) => tryEdit(ask, given),
    edit: (ask, given = situation) => edit(ask, given),
    editEach: (ask, given = situation) => editEach(ask, given),
  };
}

/** A colour of the deck as a form's field takes it. */
export const hex = (color: string | undefined, usual = "#000000"): string =>
  /^#[\da-f]{6}/i.exec(color ?? "")?.[0].toLowerCase() ?? usual;

/** The first and last colour of a fill. */
export function coloursOf(fill: RenderFill | undefined, usual: string): [string, string] {
  const stops = fill?.kind === "gradient" ? fill.stops : [];
  const first = fill?.kind === "solid" ? fill.color : stops[0]?.color;
  return [hex(first, usual), hex(stops.at(-1)?.color, "#ffffff")];
}

/** The first colour of the theme, in which new shapes come. */
export async function firstAccent(): Promise<string> {
  const schemes = await tavri.charts.colorSchemes();
  return hex(schemes?.find(({ key }) => key === "colorful")?.colors[0], "#4472c4");
}

/** For a field that shows only with some choices of the field `kind`. */
export const forKind = (...kinds: string[]) => ({
  when: ({ kind }: Readonly<Record<string, unknown>>) => kinds.includes(String(kind)),
});

/** Between the pixels of a scene and centimetres. */
export function rulerOf(scene: SlideRender | undefined) {
  const perCm = ((scene?.scale ?? 1) * 96) / 2.54;
  return {
    cm: (px: number) => Math.round((px / perCm) * 100) / 100,
    px: (cm: number) => cm * perCm,
  };
}

/** A box of some shares of the slide's width and height, in its middle, and a little beside what begins there. */
export function middleBox(scene: SlideRender | undefined, across: number, down: number) {
  const { widthPx = 0, heightPx = 0, nodes = [] } = scene ?? {};
  const [wPx, hPx] = [widthPx * across, heightPx * down];
  let [xPx, yPx] = [(widthPx - wPx) / 2, (heightPx - hPx) / 2];
  const isTaken = () =>
    nodes.some(({ box }) => Math.abs(box.x - xPx) < 1 && Math.abs(box.y - yPx) < 1);
  while (widthPx && isTaken()) [xPx, yPx] = [xPx + widthPx / 25, yPx + widthPx / 25];
  return { xPx, yPx, wPx, hPx };
}
