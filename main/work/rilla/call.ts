import type { NotesCall, ServiceReply } from "../../../bridge/records/work.ts";
import { failureText } from "../../common/http.ts";
import { recordOf } from "../../common/loose-values.ts";
import { foreignReplyText } from "../site-request.ts";
import { storedConnection } from "./connection.ts";
import { frappeErrorMessage, frappeRequest } from "./site.ts";

/** Anything else could lead the request, with the user's token, to another path. */
const methodName = /^\w[\w.]*$/;

/** Calls a method of the notes site as the connected user. Never fails: the answer tells what went wrong. */
export async function callNotesMethod({
  method,
  args = {},
  http = "POST",
}: NotesCall): Promise<ServiceReply> {
  const connection = storedConnection.read();
  if (!connection) return { ok: false, error: "Chưa nối tới máy chủ Fennik." };
  if (typeof method !== "string" || !methodName.test(method)) {
    return { ok: false, error: `Tên phương thức Fennik không hợp lệ: ${method}` };
  }
  const headers = { Authorization: `token ${connection.apiKey}:${connection.apiSecret}` };
  try {
    const reply = await (http === "GET"
      ? frappeRequest(connection, method + queryOf(args), { method: "GET", headers })
      : frappeRequest(connection, method, { headers, json: args }));
    const { ok, status, json, isForeign } = reply;
    if (ok && isForeign) return { ok: false, error: foreignReplyText };
    if (ok) return { ok, data: recordOf(json).message ?? json };
    const error = frappeErrorMessage(reply) ?? refusalText(status);
    // It is not the site that says so: nothing of what was asked for need be missing.
    return status === 404 && isForeign ? { ok, error } : { ok, status, error };
  } catch (error) {
    return { ok: false, error: `Không gọi được máy chủ Fennik: ${failureText(error)}` };
  }
}

function refusalText(status: number): string {
  return status === 401 || status === 403
    ? "Máy chủ từ chối token — mở lại Fennik để vào bằng tài khoản Tavri."
    : `Máy chủ trả mã lỗi ${status}.`;
}

function queryOf(args: Record<string, unknown>): string {
  const query = new URLSearchParams();
  for (const [name, value] of Object.entries(args)) {
    if (value === null || value === undefined) continue;
    query.append(name, typeof value === "string" ? value : JSON.stringify(value));
  }
  return query.size ? `?${query}` : "";
}
