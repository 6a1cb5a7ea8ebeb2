/** Ops that set how a text stands in its box. */
import { z } from "zod";
import {
  type ElementPlace,
  type TextBodyPropsPatch,
  writeTextBodyProps,
} from "../../writers/index.ts";
import type { OpGroup } from "../catalogue.ts";
import { type EditOp, refuse } from "../engine/contract.ts";
import { resolveOpElement } from "../engine/targets.ts";
import { checked, distance, optional, saysAnything, textAnchor } from "../engine/values.ts";

const inset = optional(distance);
/**
 * Lets a value of any type through but turns empty ones such as "" and null into undefined. Which
 * words are allowed is decided later by oneOf, whose refusal can list them.
 */
const word = z
  .unknown()
  .transform(value => value || undefined)
  .optional();
/**
 * The refinement sees the values after their transforms, so a vert of "" counts there as
 * undefined.
 */
const bodyProps = z
  .object({
    vert: word,
    autofit: word,
    insets: optional(z.object({ l: inset, t: inset, r: inset, b: inset })),
    wrap: optional(z.boolean()),
  })
  .refine(saysAnything);

/**
 * Undefined means the field was not sent and passes. The const type parameter keeps the literal
 * words, so the result has the type the writer takes.
 */
function oneOf<const Word>(
  op: EditOp,
  field: string,
  value: unknown,
  words: readonly Word[],
): Word | undefined {
  if (value === undefined) return undefined;
  return (
    words.find(known => known === value) ?? refuse(op, `"${field}" must be ${words.join("/")}.`)
  );
}

function write(op: EditOp, place: ElementPlace, props: TextBodyPropsPatch): void {
  if (!writeTextBodyProps(place, props)) refuse(op, `element "${place.el.id}" has no text body.`);
}

export const textFrameOps = {
  setTextAnchor(op, context) {
    const place = resolveOpElement(context, op);
    const anchor = checked(op, op.anchor, textAnchor, `"anchor": top/middle/bottom.`);
    return () => {
      write(op, place, { anchor });
      return { after: anchor };
    };
  },

  setTextBodyProps(op, context) {
    const place = resolveOpElement(context, op);
    const props = checked(
      op,
      op.props,
      bodyProps,
      `"props" with at least one of vert/autofit/insets/wrap.`,
    );
    // Both words are checked before the function is returned, so a wrong one is refused with
    // nothing written.
    const vert = oneOf(op, "vert", props.vert, [
      "horz",
      "eaVert",
      "vert",
      "vert270",
      "wordArtVert",
    ]);
    const autofit = oneOf(op, "autofit", props.autofit, ["none", "shrink", "resize"]);
    return () => {
      // The checked words must follow the spread, as they replace the untyped values in props.
      write(op, place, { ...props, vert, autofit });
      return { after: op.props };
    };
  },
} satisfies OpGroup;
