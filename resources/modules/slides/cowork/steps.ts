/**
 * A deck in a room. The room never holds the deck, which everybody has from Drive: its steps are ops, and marks that
 * say how the deck looked when it was saved. Whoever comes in catches up from the last mark that fits their copy.
 */
import type { ShownDeck } from "../../../../bridge/records/slides.ts";
import { attempt } from "../../../../main/common/attempt.ts";
import { base64Of } from "../../../../main/common/base64.ts";
import { jsonWithBytes, parsedWithBytes } from "../../../../main/common/json-bytes.ts";
import { isRecord } from "../../../../main/common/loose-values.ts";
import type { EditOp } from "../../../../main/deck/ops/index.ts";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { textOf } from "../deck/nodes.ts";

export interface Mark {
  /** How the deck looks. */
  readonly mark: string;
  /** What cannot be seen in it; earlier versions do not tell. */
  readonly unseen?: string;
  /** The room begins again with this deck. */
  readonly isAnew?: true;
}
/** `ops`: one transaction, as JSON. */
export type Step = { readonly ops: string } | Mark;

/** Stands for what nobody can read: all pass over it, and their histories stay alike. */
const nothing: Step = { ops: "[]" };

/** A step as a member has sent it, by hand too. */
export function readStep(json: unknown): Step {
  if (!isRecord(json)) return nothing;
  if (typeof json.mark === "string")
    return {
      mark: json.mark,
      ...(typeof json.unseen === "string" && { unseen: json.unseen }),
      ...(json.isAnew === true && { isAnew: true }),
    };
  if (typeof json.ops !== "string") return nothing;
  const step = { ops: json.ops };
  return attempt(() => opsOf(step).every(isRecord)) ? step : nothing;
}

export const isMark = (step: Step | undefined): step is Mark => !!step && "mark" in step;

export const isBeginning = (step: Step): step is Mark & { isAnew: true } =>
  isMark(step) && step.isAnew === true;

export function stepOf(ops: readonly EditOp[]): Step {
  return { ops: jsonWithBytes(ops) };
}

export function opsOf(step: Step): EditOp[] {
  if (!("ops" in step)) return [];
  return parsedWithBytes(step.ops);
}

/** Alike for two copies of a deck, whatever fonts their computers have: so without heights and line breaks. */
export async function markOf({ slides, notes, digest: unseen }: ShownDeck): Promise<Mark> {
  const gist = (node: RenderNode) => [
    [node.box.x, node.box.y, node.box.w].map(Math.round),
    textOf(node).replace(/\s/g, ""),
    "fill" in node && node.fill?.kind === "solid" && node.fill.color.toUpperCase(),
  ];
  const said = notes.map(text => text.replace(/\s/g, ""));
  const text = JSON.stringify([slides.map(({ nodes }) => nodes.map(gist)), said]);
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(text));
  return { mark: base64Of(new Uint8Array(digest)), unseen };
}

export const isOfSameDeck = (one: Mark, other: Mark): boolean =>
  one.mark === other.mark && (one.unseen ?? other.unseen) === (other.unseen ?? one.unseen);

/** What a copy with this mark lacks; nothing when the room's present deck has never been such a copy. */
export function stepsAfter(history: readonly Step[], own: Mark): Step[] | undefined {
  const at = history.findLastIndex(
    step => isMark(step) && (isBeginning(step) || isOfSameDeck(step, own)),
  );
  const found = history[at];
  return isMark(found) && isOfSameDeck(found, own) ? history.slice(at + 1) : undefined;
}

/** What has come since a member had this much of the history; nothing when it is not a part of it. */
export function stepsSince(history: readonly Step[], known: readonly Step[]): Step[] | undefined {
  const isKnown = known.length > 0 && known.every((step, i) => isSame(step, history[i]));
  return isKnown ? history.slice(known.length) : undefined;
}

/** Ops carry numbers of their own. */
export const isSame = (one: Step, other: Step | undefined): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
