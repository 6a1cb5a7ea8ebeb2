import type { ThreedBridge } from "../../../bridge/threed.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: ThreedBridge };

/** What the host has answered; its refusal is thrown. */
export function accepted<T extends { ok: true }>(reply: T | { ok: false; error: string }): T {
  if (!reply.ok) throw new Error(reply.error);
  return reply;
}
