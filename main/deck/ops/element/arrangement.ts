/** Ops that stack, group, link and delete elements. */
import { z } from "zod";
import {
  findElementByRef,
  groupSlideElements,
  materializeSlide,
  removeSlideElement,
  reorderSlideElement,
  setShapeLink,
  ungroupSlideElement,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { refuse } from "../engine/contract.ts";
import { resolveOpElement, resolveOpSlide } from "../engine/targets.ts";
import { checked, elementRefs, linkTarget } from "../engine/values.ts";

const direction = z.enum(["front", "back", "forward", "backward"]);

export const arrangementOps = {
  deleteElement(op, context) {
    const { slide, el } = resolveOpElement(context, op, { allowPart: true });
    return () => {
      removeSlideElement(context.opened, slide, el.id);
      return { before: { type: el.type } };
    };
  },

  reorderElement(op, context) {
    const { slide, el } = resolveOpElement(context, op);
    const dir = checked(op, op.dir, direction, `"dir": front/back/forward/backward.`);
    return () => {
      // The writer returns false when there is nowhere left to go, as with `front` on the topmost
      // element, and that becomes a refusal instead of a silent no-op.
      if (!reorderSlideElement(slide, el, dir))
        refuse(op, `element "${el.id}" is already at that extreme.`);
      return { after: dir };
    };
  },

  groupElements(op, context) {
    const { slide, index } = resolveOpSlide(context, op);
    const refs = checked(op, op.els, elementRefs.min(2), `"els": at least two element ids.`);
    return () => {
      // Ids that are not on the slide drop out in `flatMap`, and the set removes repeats but keeps
      // the order of first mention: e_3, e_2, e_3 gives e_3, e_2. The minimum of two counts ids,
      // not elements found, so the list that reaches the writer can be shorter.
      const elements = new Set(refs.flatMap(ref => findElementByRef(slide, ref) ?? []));
      const id = groupSlideElements(context.opened, index, [...elements]);
      if (!id)
        refuse(op, "the elements could not be grouped (check the ids exist and are groupable).");
      return { created: [id] };
    };
  },

  ungroupElement(op, context) {
    const { index, el } = resolveOpElement(context, op, { types: ["group"] });
    return () => {
      if (!ungroupSlideElement(context.opened, index, el))
        refuse(op, `group "${el.id}" could not be dissolved.`);
      return { before: { group: el.id } };
    };
  },

  setLink(op, context) {
    const place = resolveOpElement(context, op);
    const wanted = `"link": {kind:"url",url}, {kind:"slide",slideIndex}, or null to remove it.`;
    // An op without `link` means the same as one with null: both remove the link, and both are
    // recorded as null.
    const link = checked(op, op.link, linkTarget.nullish(), wanted) ?? null;
    return () => {
      if (!setShapeLink(context.opened, place, link))
        refuse(op, `element "${place.el.id}" does not accept links.`);
      // Reached only when the link was taken, because `refuse` does not return.
      materializeSlide(context.opened, place.index);
      return { after: link };
    };
  },
} satisfies OpGroup;
