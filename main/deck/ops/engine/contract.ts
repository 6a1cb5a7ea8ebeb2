import type { SlideModel } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";

/** What an op is about; each op says which of these it reads. */
export interface OpTarget {
  /** A slide's place in the deck from 0, or its key. */
  readonly slide?: number | string;
  /** An element's model id or one of its keys. */
  readonly el?: string;
  /** The path of a master or layout, in the place of a slide. */
  readonly part?: string;
}

/** One change to a deck, as a page, the assistant or a peer sends it. Nothing in it is trusted. */
export interface EditOp {
  readonly op: string;
  readonly target?: OpTarget;
  /** The group of which `target.el` is a child. */
  readonly group?: string;
  /** Where the numbers of what it makes begin. Peers need it: each would count on from its own deck. */
  readonly firstNumber?: number;
  readonly [field: string]: unknown;
}

/** What an op says it has done. */
export interface OpOutcome {
  readonly before?: unknown;
  readonly after?: unknown;
  /** The ids of new elements or slides. */
  readonly created?: readonly string[];
  /** What the op has chosen: peers are told of it, and each would choose for itself. */
  readonly chosen?: Readonly<Record<string, unknown>> | undefined;
  /** The elements whose words have changed, of an op that does not name them. */
  readonly reworded?: readonly ElementOnSlide[];
}

/** An element by one of its keys, on a slide by its key. */
export interface ElementOnSlide {
  readonly slideId: string;
  readonly elementKey: string;
}

export interface OpRecord extends Omit<OpOutcome, "chosen"> {
  /** With all that it has chosen. */
  readonly op: EditOp;
  /** The key of the slide that the op addressed. */
  readonly slideId?: string;
  /** A key of the element that it addressed, by which a peer with the same deck finds it too. */
  readonly elementKey?: string;
}

export interface OpFailure {
  /** The op's place in the request. */
  readonly index: number;
  readonly op: EditOp;
  readonly error: string;
}

export interface TxnRequest {
  readonly ops: readonly EditOp[];
  /** Models of masters and layouts, by path, that are edited in the place of newly read ones. */
  readonly parts?: Iterable<readonly [string, SlideModel]>;
  /** All or nothing, which is the default, or each op on its own. */
  readonly isolation?: "atomic" | "per_op";
  /** Only check the ops. */
  readonly dryRun?: boolean;
}

export interface TxnResult {
  /** At least one op was applied and kept. */
  readonly applied: boolean;
  readonly records?: readonly OpRecord[];
  /** By rising index; absent when there are none. */
  readonly failures?: readonly OpFailure[];
  readonly dryRun?: true;
  /** Of a dry run: a line for each op that passed. */
  readonly plan?: readonly string[];
}

/** What the ops of one transaction work on. */
export interface OpContext {
  readonly opened: OpenedDeck;
  /** The masters and layouts that were addressed or handed in, by path. */
  readonly parts: Map<string, SlideModel>;
  /** Those of them that are written back at the end. */
  readonly touchedParts: Set<string>;
}

/**
 * An op. It checks its fields and finds its target, changing nothing, and gives the function that makes the change.
 * Either step may throw an `OpError`; what a failed change has done so far is undone by the engine. It is called once
 * to validate and again, on the deck as earlier ops left it, to apply.
 */
export type OpSpec = (op: EditOp, context: OpContext) => () => OpOutcome;

/** Why an op cannot run, in words for whoever wrote it. */
export class OpError extends Error {}

/** Fails with `op "setFill": <reason>`. */
export function refuse(op: EditOp, reason: string): never {
  throw new OpError(`op "${op.op}": ${reason}`);
}

/** Fails with `op "setFill" needs <what>`. */
export function needs(op: EditOp, what: string): never {
  throw new OpError(`op "${op.op}" needs ${what}`);
}
