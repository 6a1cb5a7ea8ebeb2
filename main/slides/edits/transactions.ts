/** The channels that take ops as they are: from the assistant, from the canvas and from peers. */
import type { TxnReply } from "../../../bridge/records/slides.ts";
import { defined } from "../../common/values.ts";
import {
  applyOps,
  type OpRecord,
  opsFromCanvasEdits,
  type TxnResult,
} from "../../deck/ops/index.ts";
import type { DeckChannels } from "../channels.ts";
import { applyOfPeer, applyOrExplain, followMaster, isApplied } from "../session/apply.ts";
import { earlierSteps } from "../session/before-room.ts";
import { confirmOwn, inRoomOrder, keepTyped } from "../session/room-order.ts";
import { telling } from "../session/said.ts";
import { renderAllSlides, renderSessionSlide } from "../session/scenes.ts";
import { noteConfirmed, othersDeck, takeOthersDeck } from "../session/steps-ahead.ts";

/**
 * The error text below spells out the same number, so the two must change together.
 */
const TXN_OP_LIMIT = 50;

export const transactionChannels = {
  async "slides:apply-txn"(session, request) {
    // The ops are checked here although they have a type: a missing request or a value that is no
    // array counts as empty and is refused.
    const ops = Array.isArray(request?.ops) ? request.ops : [];
    if (ops.length === 0 || ops.length > TXN_OP_LIMIT) {
      const error = "ops must be a non-empty array (at most 50 per transaction).";
      return { applied: false, failures: [{ index: 0, error }] };
    }
    // Anything but "per_op" means all or nothing.
    const isolation = request.isolation === "per_op" ? "per_op" : "atomic";
    if (request.dryRun) {
      // A trial goes to applyOps directly and not through the session's own way of applying. Its
      // answer says applied: false even when the plan would work.
      const trial = applyOps(session.opened, { ops, isolation, dryRun: true });
      return { applied: false, dryRun: true, plan: trial.plan ?? [], ...failuresOf(trial) };
    }
    const result = applyOrExplain(session, { ops, isolation, source: "batch" });
    if (!isApplied(result)) return { applied: false, ...failuresOf(result) };
    const records = result.records.map(summaryOf);
    // Failures are told beside the records, since with "per_op" some ops may fail while others are
    // applied.
    return {
      applied: true,
      records,
      ...failuresOf(result),
      slides: await renderAllSlides(session),
    };
  },

  async "slides:apply-edit-script"(session, script) {
    const ops = opsFromCanvasEdits(session.opened, script);
    if (ops.length === 0) return null;
    const result = applyOrExplain(session, { ops, source: "script" });
    // Only the first failure is told, as one text for the canvas.
    if (!isApplied(result))
      return { error: result.failures?.[0]?.error ?? "the transaction could not be applied" };
    const slide = await renderSessionSlide(session, script.slideIndex);
    return slide && { slide };
  },

  async "slides:cowork-ap"(session, ops, typedIn, isApart) {
    // Stays null unless inRoomOrder runs the change. The cast further down is needed because
    // TypeScript does not see an assignment made inside a callback.
    let result: TxnResult | null = null;
    const change = () => {
      result = applyOfPeer(session, ops);
    };
    const made = await inRoomOrder(session, change, typedIn, isApart ? "lines" : "letters");
    followMaster(session);
    if (!made.remade && !made.kept) return result;
    // The leading applied: false counts only while there is no result; otherwise the result's own
    // value replaces it. What inRoomOrder remade or kept is added last.
    return { applied: false, ...(result as TxnResult | null), ...made };
  },

  "slides:cowork-giu": keepTyped,

  "slides:cowork-xong"(session, count) {
    confirmOwn(session, count);
    noteConfirmed(session);
    return true;
  },

  "slides:cowork-dau": ({ opened }) => telling(opened),
  "slides:cowork-truoc": earlierSteps,
  "slides:cowork-ban-khac": othersDeck,
  "slides:cowork-theo-ban-khac": takeOthersDeck,
} satisfies DeckChannels;

/**
 * Passes on the index and error of each failure and nothing else. Without failures it gives an
 * empty object, so that spreading it adds no key.
 */
function failuresOf({ failures }: TxnResult): Pick<TxnReply, "failures"> {
  return failures ? { failures: failures.map(({ index, error }) => ({ index, error })) } : {};
}

/**
 * A part takes the place of the slide in the target, and only undefined is left out, so slide 0 is
 * kept: slide 0 with el "7" gives "0/7".
 */
function summaryOf({ op: { op, target }, created }: OpRecord) {
  const place = target && [target.part ?? target.slide, target.el].filter(ref => ref !== undefined);
  return defined({ op, target: place?.join("/"), created });
}
