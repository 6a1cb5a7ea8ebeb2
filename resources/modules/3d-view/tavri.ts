import type { ThreedBridge } from "../../../bridge/threed.ts";
import type { FailedReply } from "../../../main/common/failures.ts";
import { errorOf } from "../common/index.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: ThreedBridge };

/** What the host has answered; its refusal is thrown. */
export function accepted<T extends { ok: true }>(reply: T | FailedReply): T {
  if (!reply.ok) throw errorOf(reply);
  return reply;
}
