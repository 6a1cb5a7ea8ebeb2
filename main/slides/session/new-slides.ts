/** Where a new slide comes when others have added some and deleted others: behind the nearest of those before it. */
import type { EditOp } from "../../deck/ops/index.ts";
import type { OpenedDeck } from "../../deck/reader/index.ts";
import { slideKey } from "../../deck/writers/index.ts";

/** The slides before the one that an op makes, the nearest first; they begin with the one whose place it takes. */
export function slidesBefore({ deck }: OpenedDeck, op: EditOp): string[] | undefined {
  const keys = deck.slides.map(slideKey);
  const last = lastBefore(op, keys);
  return last === undefined ? undefined : keys.slice(0, last + 1).reverse();
}

function lastBefore({ op, target, ...fields }: EditOp, keys: readonly string[]) {
  const { afterIndex, mode, at, replace } = fields;
  switch (op) {
    case "addBlankSlide":
    case "addSlideWithLayout":
      return keys.findIndex((key, index) => target?.slide === index || target?.slide === key);
    case "pasteSlide":
      return mode === "picture" ? undefined : Number(afterIndex);
    case "insertSlidePptx":
      return at === undefined ? undefined : Number(at) - Number(!replace);
    default:
      return undefined;
  }
}

/** The op for the deck as it is, where `before` were the slides before the new one. */
export function behindNearest({ deck }: OpenedDeck, op: EditOp, before: readonly string[]): EditOp {
  const keys = deck.slides.map(slideKey);
  const nearest = before.find(key => keys.includes(key));
  const place = nearest === undefined ? -1 : keys.indexOf(nearest);
  const isSame = nearest === before[0];
  if (op.op === "pasteSlide") return place === op.afterIndex ? op : { ...op, afterIndex: place };
  if (op.op !== "insertSlidePptx")
    return isSame ? op : { ...op, target: { slide: nearest ?? keys[0] } };
  const replace = op.replace === true && isSame;
  const at = place + Number(!replace);
  return at === op.at && replace === Boolean(op.replace) ? op : { ...op, at, replace };
}
