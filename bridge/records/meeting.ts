/** What can be asked of the meeting service: open a room, join one, close one. */
export type MeetingJob = "tao" | "vao" | "dong";

/** The meeting service's answer; `trangThai` is its HTTP status, 0 when none came. */
export interface MeetingReply {
  ok: boolean;
  trangThai: number;
  than: unknown;
}

declare module "../define.ts" {
  interface Requests {
    "parlo:may-chu": (job: MeetingJob, body?: Record<string, unknown>) => MeetingReply;
    "parlo:dong": () => { ok: true };
    "parlo:window:minimize": () => void;
    "parlo:window:maximize": () => void;
    "parlo:window:isMaximized": () => boolean;
  }
}
