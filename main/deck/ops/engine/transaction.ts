/*
 * Runs the ops of a request on an opened deck and reports what they throw as failures. All ops are
 * checked first without changing anything, then applied either together or one by one, with a
 * snapshot taken beforehand to go back to. One context runs through it all: resolving a target
 * notes which masters and layouts are touched, and these are written once, after the last op. Each
 * op is checked again right before its change, since earlier ops may have altered the deck.
 */
import { attempt } from "../../../common/attempt.ts";
import { errorMessage } from "../../../common/loose-values.ts";
import type { SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { defined } from "../../reader/values.ts";
import {
  commitSlide,
  ensureCreationId,
  keepPackage,
  keepSlide,
  materializeSlide,
  numberingFrom,
  sharedKey,
  slideKey,
} from "../../writers/index.ts";
import { staysOnItsSlide, usageOf } from "../catalogue.ts";
import { getOp } from "../registry.ts";
import {
  type EditOp,
  type OpContext,
  OpError,
  type OpFailure,
  type OpRecord,
  type TxnRequest,
  type TxnResult,
} from "./contract.ts";
import { isGroupForm, resolveOpElement, resolveOpPlace, resolveOpSlide } from "./targets.ts";

const ATOMIC_SUFFIX =
  " Nothing was applied (atomic) — fix this op and resend the whole transaction.";

/** Some programs read the numbers of elements as signed. */
const LARGEST_NUMBER = 2 ** 30;

/**
 * Checks all ops against the deck as it stands, then applies them in order. Never throws for a bad op, and an op that
 * fails leaves no trace.
 */
export function applyOps(opened: OpenedDeck, request: TxnRequest): TxnResult {
  const { ops, isolation = "atomic" } = request;
  if (!Array.isArray(ops) || ops.length === 0) {
    const error = "ops must be a non-empty array.";
    return { applied: false, failures: [{ index: 0, op: { op: "(none)" }, error }] };
  }
  // The map is new, so parts loaded later do not reach the caller's collection; the models in it
  // are still the caller's own objects.
  const context: OpContext = { opened, parts: new Map(request.parts), touchedParts: new Set() };
  const failures = validate(ops, context);
  // Compared by index, as the same op object may occur twice. The original indexes go on into
  // plans and failures.
  const passed = [...ops.entries()].filter(([at]) => !failures.some(({ index }) => index === at));
  if (request.dryRun)
    return { applied: false, dryRun: true, plan: passed.map(planLine), ...ifAny(failures) };
  // The check has marked parts as touched, even for ops that failed. Only what is applied may
  // count from here; the models loaded so far stay in `parts`, where `keepState` finds them.
  context.touchedParts.clear();
  if (isolation !== "atomic") return applyEach(passed, context, failures);
  if (failures.length === 0) return applyAll(ops, context);
  return {
    applied: false,
    failures: failures.map(one => ({ ...one, error: one.error + ATOMIC_SUFFIX })),
  };
}

const ifAny = (failures: readonly OpFailure[]) => (failures.length > 0 ? { failures } : {});

/**
 * `op` can be null here, as requests are not checked for their form before. An op without a usage
 * text gets the message alone.
 */
function failureOf(index: number, op: EditOp, thrown: unknown, suffix = ""): OpFailure {
  const message = errorMessage(thrown) + suffix;
  const usage = typeof op?.op === "string" && usageOf(op.op);
  return { index, op, error: usage ? `${message}\n${usage}` : message };
}

function validate(ops: readonly EditOp[], context: OpContext): OpFailure[] {
  // The copy turns holes in the array into undefined, which then fail; `flatMap` would skip them.
  return [...ops].flatMap((op, index) => {
    try {
      if (typeof op?.op !== "string")
        throw new OpError(`each op must be an object with an "op" name field.`);
      // The function that it returns is not called, so nothing changes yet.
      getOp(op.op)(op, context);
      return [];
    } catch (thrown) {
      return failureOf(index, op, thrown);
    }
  });
}

/**
 * An op on slide 0 gives `[1] setFill s0/e_2`; for a master or layout its path stands in the place
 * of `s0`.
 */
function planLine([index, { op, target }]: [number, EditOp]): string {
  const place = target ? ` ${target.part || `s${target.slide}`}` : "";
  return `[${index}] ${op}${place}${target?.el ? `/${target.el}` : ""}`;
}

function applyAll(ops: readonly EditOp[], context: OpContext): TxnResult {
  const rollBack = keepState(ops, context);
  const records: OpRecord[] = [];
  try {
    for (const op of ops) records.push(applyOneOp(op, context));
  } catch (thrown) {
    rollBack();
    // Each op that succeeds adds one record, so their number is the index of the one that threw:
    // with one record, it was `ops[1]`.
    const index = records.length;
    return {
      applied: false,
      failures: [failureOf(index, ops[index] as EditOp, thrown, ATOMIC_SUFFIX)],
    };
  }
  commitTouchedParts(context);
  return { applied: true, records };
}

function applyEach(ops: [number, EditOp][], context: OpContext, invalid: OpFailure[]): TxnResult {
  const failures = [...invalid];
  const records: OpRecord[] = [];
  for (const [index, op] of ops) {
    // A snapshot for each op, so that a failure undoes this op and keeps the ones before it.
    const rollBack = keepState([op], context);
    try {
      records.push(applyOneOp(op, context));
    } catch (thrown) {
      rollBack();
      failures.push(failureOf(index, op, thrown));
    }
  }
  if (records.length > 0) commitTouchedParts(context);
  // Failures of the check were put in first, so those from applying are out of order until now.
  failures.sort((one, other) => one.index - other.index);
  return { applied: records.length > 0, records, ...ifAny(failures) };
}

/** Keeps all that some ops can change, and gives the function that puts it back. A drag pays for one slide only. */
function keepState(ops: readonly EditOp[], context: OpContext): () => void {
  // An op whose slide cannot be resolved adds nothing here; masters and layouts come in through
  // `context.parts`. One op that may reach beyond its slide makes it keep all slides.
  const slides: SlideModel[] = ops.every(({ op }) => staysOnItsSlide(op))
    ? ops.flatMap(op => attempt(() => resolveOpSlide(context, op).slide) ?? [])
    : context.opened.deck.slides;
  // A set, so that a slide addressed by several ops is kept once.
  const models = new Set([...slides, ...context.parts.values()]);
  const steps = [keepPackage(context.opened), ...[...models].map(keepSlide)];
  return () => {
    for (const putBack of steps) putBack();
  };
}

function applyOneOp(op: EditOp, context: OpContext): OpRecord {
  // Taken first: the op may remove or replace what it addresses.
  const slide = op.target && attempt(() => resolveOpSlide(context, op).slide);
  const keys = { slideId: slide && slideKey(slide), elementKey: sharedKeyOf(op, context) };
  // A missing number becomes NaN and fails the test below, as do 0, fractions and 2 ** 30 itself;
  // numbering then gets undefined.
  const first = Number(op.firstNumber);
  const isNumber = Number.isInteger(first) && first > 0 && first < LARGEST_NUMBER;
  const { chosen, ...outcome } = numberingFrom(isNumber ? first : undefined, () =>
    getOp(op.op)(op, context)(),
  );
  stampCreationId(op, context);
  // The op's choices override its own fields, so the recorded op carries what was really used.
  return defined({ op: chosen ? { ...op, ...chosen } : op, ...outcome, ...keys });
}

function sharedKeyOf(op: EditOp, context: OpContext): string | undefined {
  // Parts are allowed here but not in the slide lookup of `applyOneOp`, so an op on a master can
  // have an element key without a slide id.
  const place =
    op.target?.el && attempt(() => resolveOpPlace(context, op, { allowPart: true }).place);
  return (place && sharedKey(place.el, place.group ?? place.slide)) || undefined;
}

/** What an op touched keeps its key from now on. In a room that is its number, which everybody has. */
function stampCreationId(op: EditOp, context: OpContext): void {
  if (op.firstNumber || !op.target?.el || isGroupForm(op)) return;
  // The op may have deleted its element, in which case there is nothing to stamp.
  const target = attempt(() => resolveOpElement(context, op, { allowPart: true }));
  if (target && ensureCreationId(target.el)) target.slide.structureDirty = true;
}

/** Writes the edited masters and layouts, and reads every slide again so that it shows them. */
function commitTouchedParts({ opened, parts, touchedParts }: OpContext): void {
  if (touchedParts.size === 0) return;
  // Must come before the slides are read again, or they would still show the old masters.
  for (const [path, part] of parts) if (touchedParts.has(path)) commitSlide(opened.archive, part);
  // A slide that cannot be read again keeps its model.
  for (const index of opened.deck.slides.keys()) attempt(() => materializeSlide(opened, index));
}
