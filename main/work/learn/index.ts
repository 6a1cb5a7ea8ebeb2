/**
 * Learn for teachers. Classes and grades are the account server's; the Learn server only sends parents their
 * codes, and never gets the teacher's token.
 */
import type { LearnCall, LearnTicketStep, ServiceReply } from "../../../bridge/records/work.ts";
import { accountUrl, brand } from "../../common/brand.ts";
import { answer } from "../../common/channels.ts";
import { failureText } from "../../common/http.ts";
import { recordOf, stringOf } from "../../common/loose-values.ts";
import { readAccountSession } from "../../common/session.ts";
import {
  foreignReplyText,
  type SiteReply,
  type SiteRequest,
  siteRequest,
} from "../site-request.ts";
import { learnRouteAllowed } from "./routes.ts";

/** Answers the Learn channels of the main page. Called once, during load. */
export function registerLearnIpc(): void {
  // Answers from the stored session alone; no server is asked.
  answer("learn:status", () => {
    const session = readAccountSession();
    if (session) return { noiDuoc: true as const, user: session.user, fullName: session.fullName };
    const lyDo = "Chưa đăng nhập bằng tài khoản KORVO thật, nên chưa gọi được máy chủ Learn.";
    return { noiDuoc: false as const, lyDo };
  });
  answer("learn:goi", (_page, call) => callAsTeacher(call));
  answer("learn:ve", (_page, step) => takeTicketStep(step));
}

async function callAsTeacher({ method, duong, than }: LearnCall): Promise<ServiceReply> {
  const session = readAccountSession();
  if (!session) return { ok: false, error: "Chưa đăng nhập bằng tài khoản KORVO thật." };
  // This has to come before the request is built, since the token goes along with whatever path
  // the page has named.
  if (!learnRouteAllowed(method, duong)) {
    return { ok: false, error: `Đường không nằm trong hợp đồng Learn: ${method} ${duong}` };
  }
  const headers = { Authorization: `Bearer ${session.accessToken}` };
  return learnRequest({ base: accountUrl(), method, path: duong, json: than, headers });
}

/**
 * Needs no session: these requests carry no Authorization header, and they go to the Learn server
 * instead of the account server.
 */
function takeTicketStep(step: LearnTicketStep): Promise<ServiceReply> {
  const { phone } = step;
  // Whatever is not "xin-ma" is taken as the confirming step, which sends the code in place of the
  // subject.
  const request =
    step.buoc === "xin-ma"
      ? { path: "/v1/gv/xin-ma", json: { phone, mon: step.mon } }
      : { path: "/v1/gv/xac-nhan", json: { phone, code: step.code } };
  return learnRequest({ base: brand.learnApiUrl, method: "POST", ...request });
}

/**
 * Does not reject when the request fails: the error becomes an answer without a status, whereas a
 * refusal by the server keeps its status.
 */
async function learnRequest(request: SiteRequest): Promise<ServiceReply> {
  try {
    const reply = await siteRequest(request);
    // A success code is not enough. A maintenance page in HTML sent with 200 counts as foreign and
    // must not reach the pane as data.
    if (reply.ok && reply.isForeign) return { ok: false, error: foreignReplyText };
    return reply.ok
      ? { ok: true, data: reply.json }
      : { ok: false, error: learnErrorMessage(reply), status: reply.status };
  } catch (error) {
    return { ok: false, error: `Không gọi được ${request.base}: ${failureText(error)}` };
  }
}

/**
 * Prefers the server's own message, then its error code, then the bare status. A 400 with only
 * {"error": "sai"} gives "Máy chủ từ chối (sai).", and a blank message or error counts as absent.
 */
function learnErrorMessage({ json, status }: SiteReply): string {
  const { message, error } = recordOf(json);
  if (stringOf(message).trim()) return stringOf(message);
  return stringOf(error).trim() ? `Máy chủ từ chối (${error}).` : `Máy chủ trả mã lỗi ${status}.`;
}
