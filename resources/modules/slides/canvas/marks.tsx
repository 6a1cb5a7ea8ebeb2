/** What the editor lays over the slide: frames, handles, and hints in empty boxes. */
import type { CSSProperties, ReactNode } from "react";
import type {
  Point,
  Rect,
  RenderNode,
  ShapeNode,
  SlideRender,
} from "../../../../main/deck/render/scene/index.ts";
import { useStore } from "../../common/store.ts";
import { cellOf, isShape, isTitle, nodesIn, textOf } from "../deck/nodes.ts";
import type { Selection } from "../deck/state.ts";
import { texts } from "../texts.ts";
import { routeOf } from "./geometry.ts";
import { dragged } from "./gestures.ts";

/**
 * Eight pairs, as the centre is dropped. Each is also written into its handle's `data-handle`,
 * from which a press reads it back.
 */
const HANDLES = [-1, 0, 1]
  .flatMap(x => [-1, 0, 1].map(y => ({ x, y })))
  .filter(({ x, y }) => x || y);
/**
 * In eighths of a turn, clockwise from the right side. Opposite handles share a cursor, so four do
 * for eight.
 */
const CURSORS = ["ew-resize", "nwse-resize", "ns-resize", "nesw-resize"];
/** Where the slide's number, date and footer stand: nobody is asked to type there. */
const FURNITURE = ["sldNum", "dt", "ftr"];

export const ANCHORS = { top: "start", middle: "center", bottom: "end" };

/**
 * CSS turns an element about its centre by default, as the geometry here does, so the unturned x,
 * y, w and h go in as they are.
 */
export function placed({
  x,
  y,
  w,
  h,
  rotationDeg = 0,
}: Rect & { rotationDeg?: number }): CSSProperties {
  return {
    position: "absolute",
    left: x,
    top: y,
    width: w,
    height: h,
    rotate: `${rotationDeg}deg`,
  };
}

/** Places its content as a group places its children. */
export function WithinGroup({ group, children }: { group?: RenderNode; children: ReactNode }) {
  if (!group) return children;
  // CSS applies `scale` before `rotate`: the children are mirrored in the group's own box, then
  // turned with it. `inGroup` goes the other way, turning a point back first and mirroring it
  // after.
  const scale = `${group.box.flipH ? -1 : 1} ${group.box.flipV ? -1 : 1}`;
  return (
    <div className="group-frame" style={{ ...placed(group.box), scale }}>
      {children}
    </div>
  );
}

/** `except`: the element that is being typed in. */
export function Hints({ scene, except }: { scene: SlideRender; except?: RenderNode }) {
  const { boxes } = useStore(dragged);
  // Hints take their places from the scene and not from the dragged boxes, so they would stay
  // behind during a drag.
  if (boxes) return null;
  // An empty text box that is no placeholder passes too, but its hint has no words.
  return nodesIn(scene)
    .filter(isShape)
    .filter(node => node !== except && (node.placeholder ?? node.txBox) && !textOf(node))
    .filter(node => node.fill.kind !== "image" && !FURNITURE.includes(node.placeholder ?? ""))
    .map(node => (
      <div key={node.id} className="hint" data-title={isTitle(node)} style={hintStyle(node)}>
        {node.placeholder !== undefined && (isTitle(node) ? texts.addTitle : texts.addText)}
      </div>
    ));
}

/** The hint stands where the first letter will. */
function hintStyle({ box, text }: ShapeNode): CSSProperties {
  const { l = 0, t = 0, r = 0, b = 0 } = text?.insets ?? {};
  return {
    ...placed(box),
    padding: `${t}px ${r}px ${b}px ${l}px`,
    alignContent: ANCHORS[text?.anchor ?? "middle"],
    textAlign: text?.lines[0]?.align,
  };
}

export function SelectionMarks({
  selection,
  canRoute,
}: {
  selection: Selection;
  canRoute: boolean;
}) {
  const { boxes, frame, line } = useStore(dragged);
  const { nodes, cell } = selection;
  // Only a single line or connector has a route to show. While its box is being dragged the route
  // is left empty, so that the usual frame below follows the dragged box.
  const route = nodes.length === 1 && canRoute && !boxes ? routeOf(nodes[0] as RenderNode) : [];
  if (route.length) return <LineEnds route={line ?? route} isDragged={line !== undefined} />;
  return (
    <>
      {frame && <div className="framing" style={placed(frame)} />}
      {nodes.map((node, i) => {
        // Dragged boxes are matched to the nodes by index, so a gesture must list them in the
        // order of the selection.
        const box = boxes?.[i] ?? node.box;
        const chosen = !boxes && cellOf(node, cell);
        return (
          <div key={node.id} className="selected" style={placed(box)}>
            {chosen && <div className="selected-cell" style={placed(chosen)} />}
            {nodes.length === 1 && <Handles node={node} rotationDeg={box.rotationDeg} />}
          </div>
        );
      })}
    </>
  );
}

function Handles({ node, rotationDeg }: { node: RenderNode; rotationDeg: number }) {
  const turns = node.type !== "table" && node.type !== "chart";
  return (
    <>
      {["top", "right", "bottom", "left"].map(side => (
        <div key={side} className="edge" data-handle="edge" data-side={side} />
      ))}
      {turns && <div className="handle handle-turn" data-handle="turn" />}
      {HANDLES.map(({ x, y }) => {
        // The handles turn with their parent, but a cursor does not, so the turn is added here.
        // The right handle is 0; at 90° it becomes 2, "ns-resize". `& 3` also brings negative
        // values into range: the top left one is -3, which gives 1.
        const eighths = Math.round((Math.atan2(y, x) * 4) / Math.PI + rotationDeg / 45);
        const style = {
          left: `${50 + 50 * x}%`,
          top: `${50 + 50 * y}%`,
          cursor: CURSORS[eighths & 3],
        };
        return <div key={`${x} ${y}`} className="handle" data-handle={`${x} ${y}`} style={style} />;
      })}
    </>
  );
}

/**
 * The route must not be empty. Of a bent connector only the two ends count, and a drag shows a
 * straight line between them.
 */
function LineEnds({ route, isDragged }: { route: readonly Point[]; isDragged: boolean }) {
  const [start, end] = [route[0] as Point, route.at(-1) as Point];
  return (
    <>
      {isDragged && (
        <svg className="routing" aria-hidden="true">
          <line x1={start.x} y1={start.y} x2={end.x} y2={end.y} />
        </svg>
      )}
      <div className="handle" data-handle="start" style={{ left: start.x, top: start.y }} />
      <div className="handle" data-handle="end" style={{ left: end.x, top: end.y }} />
    </>
  );
}
