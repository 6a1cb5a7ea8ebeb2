import type { MeetingBridge } from "../../../bridge/meeting.ts";
import type { MeetingJob, MeetingReply } from "../../../bridge/records/meeting.ts";
import { texts } from "./texts.ts";

/** The main process as this page reaches it. */
export const { tavri } = globalThis as unknown as { tavri: MeetingBridge };

export interface Room {
  ma: string;
  ten: string;
  chu: string;
  nguoi: { user: string; ten: string }[];
}

/** A room as the signed-in user sees it. */
export interface Visit {
  room: Room;
  me: string;
}

/** The room after the job, or the words that say why there is none. */
export async function askForRoom(
  job: MeetingJob,
  body: Record<string, unknown>,
): Promise<Visit | { error: string; gone: boolean }> {
  const reply = await tavri.mayChu(job, body);
  const { phong, toi } = (reply.than ?? {}) as { phong?: Room; toi?: string };
  if (reply.ok && phong) return { room: phong, me: toi ?? "" };
  return { error: reasonOf(reply), gone: reply.trangThai === 404 };
}

/** Undefined when the room is closed, else the words that say why it is still open. */
export async function closeRoom({ ma }: Room): Promise<string | undefined> {
  const reply = await tavri.mayChu("dong", { ma });
  return reply.ok || reply.trangThai === 404 ? undefined : reasonOf(reply);
}

function reasonOf({ trangThai, than }: MeetingReply): string {
  const { message } = (than ?? {}) as { message?: string };
  return (trangThai && message) || texts.noServer;
}
