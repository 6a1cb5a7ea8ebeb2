import type { Paragraph } from "../../deck/model/index.ts";
import type { EditOp } from "../../deck/ops/index.ts";
import { editsFrom, mergeEditParagraphs } from "../../deck/writers/index.ts";
import { editsIn } from "./as-of-now.ts";
import type { SharedTransaction } from "./session.ts";

/**
 * What was written in one text several times in a row, as one change from what it was to what it is. Each change has one
 * op there.
 */
export function writtenAtOnce(transactions: readonly SharedTransaction[]): SharedTransaction[] {
  const all: SharedTransaction[] = [];
  for (const one of transactions) {
    const place = textPlaceOf(one);
    const last = all.findLastIndex(earlier => [undefined, place].includes(textPlaceOf(earlier)));
    const earlier = place === undefined ? undefined : all[last];
    if (earlier && textPlaceOf(earlier)) all[last] = asOne(earlier, one);
    else all.push(one);
  }
  return all;
}

function textPlaceOf({ ops, found }: SharedTransaction): string | undefined {
  const [op] = ops;
  const [{ text } = {}, ...others] = found[0] ?? [];
  const isText = op && /^set(Text|Notes|TableCell)$/.test(op.op) && text !== undefined;
  if (!isText || ops.length > 1 || others.length) return undefined;
  // Nothing moves a row between two of these.
  return JSON.stringify([op.op, op.target, op.group, op.row, op.col]);
}

function asOne(first: SharedTransaction, last: SharedTransaction): SharedTransaction {
  const [before, between] = [first, last].map(({ found }) => found[0]?.[0]?.text);
  const op = last.ops[0] as EditOp;
  if (op.op !== "setText") return { ...last, found: first.found };
  const { paragraphs } = mergeEditParagraphs(
    between as Paragraph[],
    editsIn(op, between as Paragraph[]),
  );
  const edits = editsFrom(before as Paragraph[], paragraphs);
  return { ...last, found: first.found, ops: [{ ...op, paragraphs: edits, told: undefined }] };
}
