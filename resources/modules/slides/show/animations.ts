/** Plays the animations of a slide on the layers of its drawing. */
import type { AnimationItem } from "../../../../bridge/records/slides-structure.ts";
import type {
  RenderNode,
  SlideRender,
  TextLine,
} from "../../../../main/deck/render/scene/index.ts";
import {
  ANIMATION_PRESETS,
  DEFAULT_MOTION_PATH,
} from "../../../../main/deck/writers/animation/entries.ts";
import { isShape } from "../deck/nodes.ts";
import { type TimedAnimation, timeline } from "./show-state.ts";

/**
 * The clip ends a little outside the box, so that lines or glyphs reaching over its edge are not
 * cut.
 */
const WHOLE = "inset(-5%)";
/**
 * Gives a copy, which matters because `fade` and `zoom` are shared. It suits only frames without
 * offsets: reversed offsets would fall, and the browser rejects those.
 */
const backwards = (frames: Keyframe[]) => frames.toReversed();
const fade = [{ opacity: 0 }, { opacity: 1 }];
const zoom = [{ scale: 0 }, { scale: 1 }];
const wipeFrom = (clipPath: string) => [{ clipPath }, { clipPath: WHOLE }];
const fly = ({ heightPx }: SlideRender) => [{ translate: `0 ${heightPx}px` }, { translate: "0 0" }];

/**
 * Keyed by every effect, so an effect without frames does not compile. An empty list means that
 * nothing moves and only the visibility set in `start` changes.
 */
const FRAMES: Record<
  AnimationItem["effect"],
  (scene: SlideRender, item: AnimationItem) => Keyframe[]
> = {
  appear: () => [],
  fade: () => fade,
  flyIn: fly,
  // The top inset shrinks from 100%, so the layer is uncovered from the bottom up; `wipeDown` does
  // the reverse, and `splitIn` opens from the middle line both ways.
  wipe: () => wipeFrom("inset(100% 0 0)"),
  wipeDown: () => wipeFrom("inset(0 0 100%)"),
  splitIn: () => wipeFrom("inset(50% 0)"),
  // Pairs of time and height above the resting place, as a share of the slide. On a slide 540
  // high, 0.25 starts it 135px up.
  bounce: ({ heightPx }) =>
    [
      [0, 0.25],
      [0.55, 0],
      [0.7, 0.08],
      [0.85, 0],
      [0.92, 0.03],
      [1, 0],
    ].map(([offset, up = 0]) => ({ offset, translate: `0 ${-up * heightPx}px` })),
  flipIn: () => [
    { opacity: 0, scale: "0 1" },
    { opacity: 1, scale: "1 1" },
  ],
  zoom: () => zoom,
  pulse: () => [1, 1.06, 1].map(scale => ({ scale })),
  spin: () => [{ rotate: "0deg" }, { rotate: "360deg" }],
  grow: () => [{ scale: 1 }, { scale: 1.5 }],
  teeter: () => [0, -9, 9, -6, 3, 0].map(degrees => ({ rotate: `${degrees}deg` })),
  disappear: () => [],
  fadeOut: () => backwards(fade),
  flyOut: scene => backwards(fly(scene)),
  wipeOut: () => backwards(wipeFrom("inset(100% 0 0)")),
  shrink: () => [
    { scale: 1, rotate: "0deg" },
    { scale: 0, rotate: "-90deg" },
  ],
  zoomOut: () => backwards(zoom),
  motionPath: alongPath,
};

/** A path's numbers are shares of the slide. */
function alongPath(
  { widthPx, heightPx }: SlideRender,
  { motionPath = DEFAULT_MOTION_PATH }: AnimationItem,
): Keyframe[] {
  // Only measured, never put into the document. Signs stay outside the matched numbers, so "-0.25"
  // becomes "-250.00".
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path");
  // The browser measures a path of this size too coarsely.
  const scaled = motionPath
    .replace(/E\s*$/i, "")
    .replace(/[\d.]+(e-?\d+)?/gi, share => (Number(share) * 1000).toFixed(2));
  path.setAttribute("d", scaled);
  const length = path.getTotalLength();
  // 41 points bound 40 equal pieces, both ends included. A path without length gives no frames. On
  // a slide 960 wide, a measured x of 250 is a shift of 240px.
  return Array.from({ length: length ? 41 : 0 }, (_, i) => {
    const { x, y } = path.getPointAtLength((length * i) / 40);
    return { translate: `${(x * widthPx) / 1000}px ${(y * heightPx) / 1000}px` };
  });
}

/**
 * These names link the nodes made by `layered` to the layers that `animate` looks up, so both must
 * build them here.
 */
const layerOf = (sourceId: string, paragraph?: number) =>
  paragraph === undefined ? sourceId : `${sourceId}¶${paragraph}`;
const classOf = ({ effect }: AnimationItem) => ANIMATION_PRESETS[effect][1];

/** The scene in which every paragraph that moves by itself is a node of its own. */
export function layered(scene: SlideRender, animations: readonly AnimationItem[]): SlideRender {
  const split = (node: RenderNode): RenderNode[] => {
    const moving = new Set(
      animations.flatMap(item => (item.sourceId === node.sourceId ? (item.paragraph ?? []) : [])),
    );
    // Nodes without a moving paragraph, and those that are no shape with text, pass through
    // unchanged.
    if (!moving.size || !isShape(node) || !node.text) return [node];
    const { text, box, sourceId } = node;
    // A paragraph may wrap over several lines; only its first has `paraStart`.
    const paragraphs: TextLine[][] = [];
    for (const line of text.lines) {
      if (line.paraStart) paragraphs.push([]);
      paragraphs.at(-1)?.push(line);
    }
    // Each part keeps the full box and has no fill, so its lines stay in place and cover nothing.
    const parts = [...moving].map((p): RenderNode => {
      const id = layerOf(sourceId, p);
      return {
        type: "shape",
        id,
        sourceId: id,
        box,
        fill: { kind: "none" },
        text: { ...text, lines: paragraphs[p] ?? [] },
      };
    });
    // With paragraphs 0, 1 and 2 and only 1 moving, the shape keeps 0 and 2, and the part follows
    // it.
    return [
      { ...node, text: { ...text, lines: paragraphs.filter((_, p) => !moving.has(p)).flat() } },
      ...parts,
    ];
  };
  return { ...scene, nodes: scene.nodes.flatMap(split) };
}

/** Puts the layers as they stand after some clicks; what the last one started plays, or has ended. */
export function animate(
  root: Element,
  scene: SlideRender,
  items: readonly AnimationItem[],
  step: number,
  plays: boolean,
): void {
  const all = timeline(items);
  for (const layer of root.querySelectorAll<SVGElement>("[data-layer]")) {
    // Starting afresh makes the result depend on `step` alone, so going back works like going on.
    for (const running of layer.getAnimations()) running.cancel();
    const name = layer.dataset.layer ?? "";
    // An animation of the whole shape also moves its split paragraphs. The "¶" keeps "a1" from
    // matching a layer of "a12".
    const own = all.filter(
      ({ sourceId, paragraph }) =>
        name === layerOf(sourceId, paragraph) ||
        (paragraph === undefined && name.startsWith(`${sourceId}¶`)),
    );
    // The first entrance or exit decides: what enters first is hidden until then, what leaves
    // first is visible.
    const comes = own.map(classOf).find(kind => kind === "entr" || kind === "exit") === "entr";
    layer.style.visibility = comes ? "hidden" : "";
    for (const item of own.filter(item => item.step <= step)) {
      for (const started of start(layer, scene, item))
        if (item.step < step || !plays) started.finish();
    }
  }
}

function start(layer: Element, scene: SlideRender, item: TimedAnimation): Animation[] {
  const { startMs: delay, durationMs: duration, effect } = item;
  const kind = classOf(item);
  // These two end away from the natural state, so their last frame must be held.
  const stays = effect === "grow" || effect === "motionPath";
  const frames = FRAMES[effect](scene, item);
  const moving = layer.animate(frames, {
    delay,
    duration,
    easing: "ease-out",
    fill: stays ? "forwards" : "none",
  });
  if (kind !== "entr" && kind !== "exit") return [moving];
  const visibility = kind === "entr" ? "visible" : "hidden";
  // An exit hides only once its movement is over: delay 500 and duration 1000 give 1500. An
  // entrance, or an exit without frames, switches at 500.
  const at = kind === "exit" && frames.length ? delay + duration : delay;
  return [
    moving,
    layer.animate({ visibility: [visibility, visibility] }, { delay: at, fill: "forwards" }),
  ];
}
