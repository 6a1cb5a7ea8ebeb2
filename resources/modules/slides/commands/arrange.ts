/*
 * Builds the menu entries that reorder, flip, group, ungroup and place the selected elements, and
 * the arrow-key commands that nudge them. Both functions read the selection from the Context when
 * the commands are listed, to decide which of them apply. The run functions then work on the
 * target that `edit` or `tryEdit` hands them. The form for place and size shows centimetres while
 * requests carry pixels, so the ruler of the scene converts both ways. That form and the nudges
 * both end in askToPlace, with a list of boxes.
 */
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { type Command, command, type Entry, field, say } from "../../common/index.ts";
import { moved } from "../canvas/geometry.ts";
import { askToPlace } from "../canvas/placing.ts";
import { nodesOf } from "../deck/edit.ts";
import { tavri } from "../tavri.ts";
import { type Context, rulerOf } from "./context.ts";

type Direction = Parameters<typeof tavri.elements.reorder>[0]["dir"];

export function arrangeMenu(c: Context): Entry[] {
  const { nodes, top, hasTop, onSlide, scene, edit, tryEdit } = c;
  // Depends on `top`, so an element selected inside a group is not offered a new place in the
  // order.
  const order = (label: string, dir: Direction): Command => ({
    label,
    when: !!top,
    run: () => tryEdit(target => tavri.elements.reorder({ ...target, dir })),
  });
  const flip = (label: string, axis: "h" | "v"): Command => ({
    label,
    when: onSlide && nodes.length > 0,
    run: () => edit(target => tavri.elements.flip({ ...target, axis })),
  });
  const { cm, px } = rulerOf(scene);
  // At scale 1 a value of 100 px is shown as 2.65 cm, since `cm` rounds to hundredths, and `px`
  // turns that back into about 100.16.
  const length = (label: string, value: number, min?: number) =>
    field.number(`${label} (cm)`, cm(value), { min, step: "any" });
  return [
    order(say("Đưa lên trên cùng", "Bring to the front"), "front"),
    order(say("Đưa lên một lớp", "Bring forward"), "forward"),
    order(say("Đưa xuống một lớp", "Send backward"), "backward"),
    order(say("Đưa xuống dưới cùng", "Send to the back"), "back"),
    "-",
    {
      label: say("Nhóm lại", "Group"),
      keys: "Ctrl+G",
      when: hasTop && nodes.length > 1,
      run: () => edit(tavri.elements.group),
    },
    {
      label: say("Bỏ nhóm", "Ungroup"),
      keys: "Ctrl+Shift+G",
      when: top?.type === "group",
      run: () => edit(tavri.elements.ungroup),
    },
    "-",
    flip(say("Lật ngang", "Flip left and right"), "h"),
    flip(say("Lật dọc", "Flip upside down"), "v"),
    command({
      label: say("Vị trí và kích thước", "Place and size"),
      when: nodes.length === 1,
      fields() {
        // The condition above admits exactly one node, which is why the first can be taken without
        // a check.
        const { box } = nodes[0] as RenderNode;
        return {
          x: length(say("Cách mép trái", "From the left"), box.x),
          y: length(say("Cách mép trên", "From the top"), box.y),
          w: length(say("Rộng", "Width"), box.w, 0),
          h: length(say("Cao", "Height"), box.h, 0),
          rotationDeg: field.number(say("Xoay (độ)", "Turn (degrees)"), box.rotationDeg, {
            step: "any",
          }),
        };
      },
      run: ({ x, y, w, h, rotationDeg }) =>
        edit(target =>
          askToPlace(target, [{ x: px(x), y: px(y), w: px(w), h: px(h), rotationDeg }]),
        ),
    }),
  ];
}

const ARROWS = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
} as const;

/** The arrow keys move what is selected, with Shift in long steps. */
export function nudges(c: Context): Command[] {
  // Each arrow gives two commands, eight in all: ArrowLeft has a step of 2 and passes x as -2,
  // Shift+ArrowLeft has a step of 20 and passes -20.
  return Object.entries(ARROWS).flatMap(([arrow, [x, y]]) =>
    Object.entries({ [arrow]: 2, [`Shift+${arrow}`]: 20 }).map(([keys, step]) => ({
      label: keys,
      keys,
      when: c.nodes.length > 0,
      // The boxes come from the target given at the run, not from `c.nodes`, which date from when
      // the command was listed.
      run: () =>
        c.tryEdit(target =>
          askToPlace(
            target,
            nodesOf(target).map(({ box }) => moved(box, { x: x * step, y: y * step })),
          ),
        ),
    })),
  );
}
