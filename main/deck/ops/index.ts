/**
 * Every change to an open deck is a named op, checked and applied in a transaction. `catalogue.ts` lists the ops,
 * `registry.ts` the modules that hold them, and `engine/` what they all share.
 */
export { type CanvasEditScript, opsFromCanvasEdits } from "./canvas-script.ts";
export { type OpName, staysOnItsSlide, usageOf } from "./catalogue.ts";
export type { EditOp, ElementOnSlide, OpRecord, TxnRequest, TxnResult } from "./engine/contract.ts";
export { resolveGroupChildId } from "./engine/targets.ts";
export { applyOps } from "./engine/transaction.ts";
export { readOpBox } from "./engine/values.ts";
