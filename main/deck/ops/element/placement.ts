/** Ops that move, size, turn and flip elements. */
import { z } from "zod";
import type { ConnectionEnd, SlideModel } from "../../model/index.ts";
import {
  elementShapeId,
  findChildByRef,
  findElementByRef,
  holdsTable,
  lineBetween,
  resizeTableGrid,
  setConnectorGlue,
  setElementTransform,
  toChildSpace,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { refuse } from "../engine/contract.ts";
import {
  childNotLocated,
  isGroupForm,
  noSuchChild,
  resolveOpElement,
  resolveOpGroup,
  resolveOpPlace,
  resolveOpSlide,
} from "../engine/targets.ts";
import { checked, elementRefs, point, readOpBox, whole } from "../engine/values.ts";

/**
 * Null and a missing end stay apart all the way to `setConnectorGlue`: null lets go of the shape,
 * undefined is passed on as undefined.
 */
const glue = z.object({ targetId: z.string(), idx: whole(0, 2 ** 31) }).nullish();

/** Glue to a shape that is not there is no glue. */
function connectionEndOf(
  slide: SlideModel,
  end: z.infer<typeof glue>,
): ConnectionEnd | null | undefined {
  if (!end) return end;
  const shape = findElementByRef(slide, end.targetId);
  const id = shape ? elementShapeId(shape) : null;
  return id === null ? null : { id, idx: end.idx };
}

export const placementOps = {
  setTransform(op, context) {
    // `absBox` counts only when the op names a group, and is then measured on the slide. A `box`
    // for a child is taken as already being in the group's space.
    const onSlide = isGroupForm(op) && op.absBox !== undefined && op.absBox !== null;
    const box = readOpBox(op, onSlide ? "absBox" : "box");
    const rotDeg = Number.isFinite(op.rotDeg) ? (op.rotDeg as number) : 0;
    const target = resolveOpPlace(context, op, { allowPart: true });
    return () => {
      const place =
        target.place ?? refuse(op, onSlide ? `${noSuchChild(target)}.` : childNotLocated(target));
      const { el, group } = place;
      const before = group ? undefined : { ...el.transform.offset, rot: el.transform.rot };
      // For a group at (1000, 2000) that shows its content at half size, a box on the slide at
      // (1100, 2200) of 500 by 400 becomes (200, 400) of 1000 by 800.
      const wanted = group && onSlide ? toChildSpace(group, box) : box;
      const offset = { ...wanted };
      // The grid is resized first. The size then comes from the element's transform and only x and
      // y from the box, so the frame follows the table and not the size asked for.
      if (!group && holdsTable(place) && op.resizeTableGrid === true) {
        resizeTableGrid(place, box.cx, box.cy);
        Object.assign(offset, el.transform.offset, { x: box.x, y: box.y });
      }
      // The model holds angles in 60,000ths of a degree: -15 gives -900,000. `|| 0` turns the -0
      // that -360 leaves into a plain 0.
      const rot = Math.round((rotDeg % 360) * 60_000) || 0;
      if (!setElementTransform(place, { offset, rot })) refuse(op, childNotLocated(target));
      return { before, after: { ...wanted, rotDeg } };
    };
  },

  setConnectorEndpoints(op, context) {
    const place = resolveOpElement(context, op);
    const pointIn = (field: string) =>
      checked(op, op[field], point, `"${field}": an EMU point {x, y}.`);
    const glueIn = (field: string) =>
      connectionEndOf(
        place.slide,
        checked(op, op[field], glue, `"${field}": {targetId, idx}, or null to let go.`),
      );
    const [p1, p2, start, end] = [pointIn("p1"), pointIn("p2"), glueIn("start"), glueIn("end")];
    return () => {
      // Copied, so the record keeps the old numbers even if the writer changes the transform in
      // place.
      const before = { ...place.el.transform.offset };
      setElementTransform(place, lineBetween(p1, p2));
      setConnectorGlue(place, { start, end });
      return { before, after: { p1, p2 } };
    };
  },

  flipElements(op, context) {
    const target = resolveOpSlide(context, op);
    const refs = checked(op, op.els, elementRefs.min(1), `"els": a non-empty element id array.`);
    const flip =
      checked(op, op.axis, z.enum(["h", "v"]), `"axis": "h" or "v".`) === "h" ? "flipH" : "flipV";
    return () => {
      const { slide, index } = target;
      const group = isGroupForm(op) ? resolveOpGroup(op, target) : undefined;
      // Ids that are not found drop out here. The set below matters too: an element named twice
      // would otherwise be flipped and then flipped back. The writing happens inside `filter`,
      // which keeps the elements that took the flip.
      const elements = refs.flatMap(
        ref => (group ? findChildByRef(group, ref) : findElementByRef(slide, ref)) ?? [],
      );
      // An element is flipped and turned about the centre of its box, so the box stays where it is.
      const flipped = [...new Set(elements)].filter(el =>
        setElementTransform({ slide, el, group }, { [flip]: !el.transform[flip] }),
      );
      // One flipped element is enough for the op to succeed, so unknown ids beside a good one pass
      // without a refusal.
      if (flipped.length === 0)
        refuse(op, `none of [${refs.join(", ")}] are flippable on slide ${index}.`);
      return { after: { flipped: flipped.length } };
    };
  },
} satisfies OpGroup;
