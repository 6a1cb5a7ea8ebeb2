import type { AppliedOp } from "../../../bridge/records/slides.ts";
import type { OpSource, SlidesSession } from "./session.ts";

const OP_LOG_LIMIT = 200;

/** Notes a transaction among the latest ones of a session. */
export function logAppliedOps(
  session: SlidesSession,
  source: OpSource,
  ops: readonly AppliedOp[],
): void {
  const seq = (session.opLog.at(-1)?.seq ?? 0) + 1;
  session.opLog = [...session.opLog, { seq, source, ops }].slice(-OP_LOG_LIMIT);
}
