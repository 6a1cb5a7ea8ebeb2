/*
 * Connects the signed-in account to the notes site, either by a ticket got with the account's
 * session or by the site's own name and password. Both ways end with an API key and secret, which
 * go through one function that stores them and answers with the new status. Failed requests come
 * back as values with `ok: false` and a text for the user. Who is signed in is checked again after
 * the last request, just before the key is stored.
 */
import { hostname } from "node:os";
import type { NotesStatus } from "../../../bridge/records/work.ts";
import { notesSiteUrl } from "../../common/brand.ts";
import { failureText } from "../../common/http.ts";
import { recordOf, stringOf } from "../../common/loose-values.ts";
import {
  type AccountSession,
  isCurrentSession,
  readAccountSession,
  sameAccount,
} from "../../common/session.ts";
import { firstText, innerRecord, requestTicket } from "../site-ticket.ts";
import { type NotesConnection, notesStatus, storedConnection } from "./connection.ts";
import { frappeErrorMessage, frappeRequest } from "./site.ts";

type Outcome = NotesStatus | { ok: false; error: string };

const refused = (error: string): Outcome => ({ ok: false, error });
const signInFirst = refused("Đăng nhập Tavri rồi mở Fennik.");

/** Only for who is still there: whoever signs in next must not find the key of somebody who has signed out meanwhile. */
function keep(connection: NotesConnection): Outcome {
  storedConnection.write(connection);
  return notesStatus();
}

/** Swaps the account's session for a key of the notes site. */
export async function connectNotesWithSession(): Promise<Outcome> {
  const session = readAccountSession();
  if (!session) return signInFirst;
  return enterByTicket(session).catch(error =>
    refused(`Không vào được Fennik: ${failureText(error)}`),
  );
}

async function enterByTicket(session: AccountSession): Promise<Outcome> {
  const { ve, error } = await requestTicket(session.accessToken, {
    route: "/v1/ve-fennik",
    may: notesDeviceName(),
    refused: "Không xin được vé vào Fennik.",
  });
  if (ve === undefined) return refused(error);

  const siteUrl = notesSiteUrl();
  const site = { siteUrl, siteName: notesSiteName(siteUrl) };
  // The method name goes into the request path as it stands, so the ticket has to be encoded here.
  const query = new URLSearchParams({ ve, dinh_dang: "json" });
  const entry = await frappeRequest(site, `rilla.api.ve_fennik.vao?${query}`, {
    method: "GET",
  }).catch(() => undefined);
  if (!entry) return refused("Không gọi được máy chủ Fennik. Thử lại sau.");
  const reply = innerRecord(entry.text);
  // Only an explicit `ok: false` counts as a refusal; a reply without that field goes on to the
  // check for the key. An empty body is refused even with status 200.
  if (!entry.ok || !entry.text || reply.ok === false) {
    return refused(
      firstText(reply.thong_diep, reply.thongDiep, reply.loi) ?? "Không vào được Fennik.",
    );
  }
  const [user, apiKey, apiSecret] = [reply.user, reply.api_key, reply.api_secret].map(stringOf);
  if (!user || !apiKey || !apiSecret)
    return refused("Fennik không trả về tài khoản sau khi đổi vé.");
  if (!isCurrentSession(session)) return signInFirst;
  return keep({ ...site, user, apiKey, apiSecret, nguon: "phien-korvo" });
}

/** Signs in with the site's own name and password, and keeps the key that it issues. The password is not kept. */
export async function connectNotesWithPassword(
  given: Record<"siteUrl" | "siteName" | "usr" | "pwd", string>,
): Promise<Outcome> {
  const site = {
    siteUrl: given.siteUrl.trim().replace(/\/+$/, ""),
    siteName: given.siteName.trim(),
  };
  // The name loses its outer spaces, but the password keeps them, since they may belong to it.
  const form = { usr: given.usr.trim(), pwd: given.pwd };
  if (!site.siteUrl || !site.siteName || !form.usr || !form.pwd) {
    return refused("Thiếu địa chỉ máy chủ, tên site, tên đăng nhập hoặc mật khẩu.");
  }
  // Taken before the first request, so that the check after the last one compares with whoever was
  // signed in at the start.
  const isHers = sameAccount();
  try {
    const login = await frappeRequest(site, "login", { form });
    if (!login.ok)
      return refused(frappeErrorMessage(login) ?? `Đăng nhập thất bại (mã ${login.status}).`);
    // Sends back just the name and value of each cookie: `sid=1; Path=/` and `user=lan; HttpOnly`
    // become `sid=1; user=lan`.
    const cookie = login.setCookie.map(line => line.split(";")[0]).join("; ");
    const issued = await frappeRequest(site, "rilla.api.auth.issue_api_token", {
      headers: cookie ? { Cookie: cookie } : {},
    });
    if (!issued.ok)
      return refused(frappeErrorMessage(issued) ?? `Không cấp được token (mã ${issued.status}).`);
    const { api_key, api_secret } = recordOf(recordOf(issued.json).message);
    const [apiKey, apiSecret] = [api_key, api_secret].map(stringOf);
    if (!apiKey || !apiSecret)
      return refused("Máy chủ không trả về api_key/api_secret — có thể chưa cài rilla.api.auth.");
    if (!isHers()) return signInFirst;
    return keep({ ...site, user: form.usr, apiKey, apiSecret, nguon: "mat-khau" });
  } catch (error) {
    return refused(`Không nối được máy chủ ${given.siteUrl}: ${failureText(error)}`);
  }
}

function notesSiteName(siteUrl: string): string {
  return process.env.TAVRI_FENNIK_SITE || (URL.parse(siteUrl)?.hostname ?? siteUrl);
}

function notesDeviceName(): string {
  // Trimming comes before the cut, so outer spaces use up none of the 40 characters. A name with
  // nothing left gets the fixed text.
  return (
    hostname()
      .replace(/\p{Cc}/gu, "")
      .trim()
      .slice(0, 40) || "Máy chưa đặt tên"
  );
}
