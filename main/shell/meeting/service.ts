/*
 * Sends a meeting job to the account server with the stored sign-in and folds the answer, or
 * whatever went wrong, into one reply shape.
 */
import type { MeetingJob, MeetingReply } from "../../../bridge/records/meeting.ts";
import { accountUrl } from "../../common/brand.ts";
import { failureText, httpRequest } from "../../common/http.ts";
import { authHeaders, readSession } from "../../common/session.ts";

const paths: Readonly<Record<MeetingJob, string>> = {
  tao: "/v1/parlo/phong",
  vao: "/v1/parlo/phong/vao",
  dong: "/v1/parlo/phong/dong",
};
const PARLO_SERVER_TIMEOUT_MS = 15_000;

/** Asks the meeting service for the signed-in user. Never fails: every outcome is a reply. */
export async function callParloServer(job: MeetingJob, body: unknown = {}): Promise<MeetingReply> {
  try {
    // The throw lands in the catch below, so an unknown job also comes back as a reply.
    if (!Object.hasOwn(paths, job)) throw new Error(`[parlo] viec la: ${job}`);
    const session = readSession();
    const { Authorization } = session?.accessToken ? authHeaders(session) : {};
    const { ok, status, text, json } = await httpRequest(`${accountUrl()}${paths[job]}`, {
      headers: Authorization ? { Authorization } : {},
      json: body,
      timeoutMs: PARLO_SERVER_TIMEOUT_MS,
    });
    // Text that did not parse becomes an error marker, while an empty body gives null.
    const unread = text ? { error: "than_khong_phai_json" } : null;
    return { ok, trangThai: status, than: json === undefined ? unread : json };
  } catch (error) {
    const late = error instanceof Error && error.name === "TimeoutError";
    const reason = late ? "[parlo] may chu khong tra loi trong 15 giay" : failureText(error);
    // Status 0 tells a caller that no answer was obtained, as after 15 seconds of waiting.
    return { ok: false, trangThai: 0, than: { error: `Error: ${reason}` } };
  }
}
