import type { MeetingBridge } from "../../../bridge/meeting.ts";
import type { MeetingJob } from "../../../bridge/records/meeting.ts";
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
  const { ok, trangThai, than } = await tavri.mayChu(job, body);
  const { phong, toi, message } = (than ?? {}) as { phong?: Room; toi?: string; message?: string };
  if (ok && phong) return { room: phong, me: toi ?? "" };
  return { error: (trangThai && message) || texts.noServer, gone: trangThai === 404 };
}

export async function closeRoom({ ma }: Room): Promise<void> {
  await tavri.mayChu("dong", { ma });
}
