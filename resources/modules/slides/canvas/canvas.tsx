/*
 * Shows one slide and turns pointer, key and drop events on it into edits. SlideView draws a
 * derived scene, in which the first selected node may be swapped for a gesture's preview or for a
 * copy without the text being typed. The marks, hints and text field are laid over it and work
 * from the scene as given. Preview and typing session come from shared stores, so a change there
 * redraws the canvas without new props.
 */
import { type DragEvent, type KeyboardEvent, type ReactNode, useMemo, useRef } from "react";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { useStore } from "../../common/store.ts";
import { insertFiles } from "../commands/insert-files.ts";
import { type Cell, cellOf, isShape } from "../deck/nodes.ts";
import type { Selection } from "../deck/state.ts";
import { Fitted, pointOn } from "../drawing/fitted.tsx";
import { MediaBadges } from "../drawing/media-badges.tsx";
import { SlideView } from "../drawing/slide-view.tsx";
import { withField } from "../text/pane-field.ts";
import { typing } from "../text/session.ts";
import { TextField } from "../text/text-field.tsx";
import { typeByKey } from "../text/typing.ts";
import { texts } from "../texts.ts";
import "./canvas.css";
import { previewed } from "./gestures.ts";
import { Hints, SelectionMarks, WithinGroup } from "./marks.tsx";
import { press } from "./press.ts";
import { tabOn } from "./tab.ts";

interface CanvasProps {
  scene: SlideRender;
  selection: Selection;
  isMaster: boolean;
  /** Lies above the middle of the slide. */
  children: ReactNode;
}

/** The slide in the middle, which the mouse and the keys edit directly. */
export function Canvas({ scene, selection, isMaster, children }: CanvasProps) {
  const sheet = useRef<HTMLDivElement>(null);
  const { session } = useStore(typing);
  const [node] = selection.nodes;
  // While someone types this is the selection itself, so the memo below follows a change of cell.
  // Otherwise it is empty, and a new selection object around the same node does not rebuild the
  // scene.
  const typedIn = session && selection;
  const { node: preview } = useStore(previewed);
  // A preview wins over the copy without text. With neither, the scene itself is returned, and
  // SlideView gets the same object as before.
  const drawn = useMemo(() => {
    const shown = preview ?? (typedIn && node && withoutText(node, typedIn.cell));
    return node && shown ? { ...scene, nodes: replaced(scene.nodes, node, shown) } : scene;
  }, [scene, node, preview, typedIn]);

  const key = (event: KeyboardEvent) => {
    // Keys pressed in the text field bubble up to here, and are left to it.
    if (event.target !== event.currentTarget || event.defaultPrevented) return;
    // Shift is not among these, as Shift+Tab goes backwards.
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === "Tab") {
      // The default is held back only if tabOn took the key; otherwise Tab moves the focus on, out
      // of the canvas.
      if (tabOn(scene, selection, event.shiftKey)) event.preventDefault();
    } else if (/^(Enter|F2)$/.test(event.key) && typeByKey()) event.preventDefault();
  };
  const drop = (event: DragEvent) => {
    // Comes before the checks: on a master too, the browser would otherwise open the dropped file
    // itself.
    event.preventDefault();
    if (isMaster || !sheet.current) return;
    void insertFiles([...event.dataTransfer.files], pointOn(sheet.current, event).point);
  };
  return (
    <div
      ref={withField}
      className="canvas"
      role="application"
      aria-label={texts.slide}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys that edit the slide
      tabIndex={0}
      onKeyDown={key}
      onPointerDown={event => sheet.current && press(event, sheet.current)}
      onDragOver={event => event.dataTransfer.types.includes("Files") && event.preventDefault()}
      onDrop={drop}
    >
      <Fitted ref={sheet} size={scene}>
        <SlideView scene={drawn} />
        <div className="marks">
          <MediaBadges scene={scene} />
          <Hints scene={scene} except={session && node} />
          <WithinGroup group={selection.group}>
            <SelectionMarks selection={selection} canRoute={!isMaster && !selection.group} />
            {session && node && <TextField {...{ session, scene, node }} cell={selection.cell} />}
          </WithinGroup>
        </div>
      </Fitted>
      {children}
    </div>
  );
}

/** The field shows the text that is being typed, in the drawing's place. */
function withoutText(node: RenderNode, cell: Cell | undefined): RenderNode {
  if (isShape(node)) return { ...node, text: undefined };
  if (node.type !== "table") return node;
  // Cells are compared by identity. When cellOf finds none, no cell matches and all keep their
  // text.
  const own = cellOf(node, cell);
  return {
    ...node,
    cells: node.cells.map(one => (one === own ? { ...one, text: undefined } : one)),
  };
}

/** All others stay the nodes that they were, and are not drawn again. */
function replaced(nodes: RenderNode[], old: RenderNode, by: RenderNode): RenderNode[] {
  // Nodes are matched by identity too, so old must come from this very scene. In a, group(b, c),
  // replacing b keeps a and c as they are and copies only the group.
  return nodes.map(node => {
    if (node === old) return by;
    const isAround = node.type === "group" && node.children.includes(old);
    return isAround ? { ...node, children: replaced(node.children, old, by) } : node;
  });
}
