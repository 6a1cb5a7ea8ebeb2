import type {
  AccountMode,
  LoginResult,
  PublicSession,
  RegisterReply,
} from "../../../bridge/records/account.ts";
import { accountUrl } from "../../common/brand.ts";
import {
  isCurrentSession,
  readAccountSession,
  readSession,
  writeSession,
} from "../../common/session.ts";
import { sendWaiting } from "../../work/drive/index.ts";
import { tellOfLeft } from "../leaving.ts";
import {
  type AccountServerReply,
  accountError,
  accountFetch,
  fieldsOf,
  refusal,
  unreachable,
} from "./account-fetch.ts";
import { mintAccountKey } from "./device-key.ts";
import { isSessionLapsed, publicSession, serverUser, sessionFromLogin } from "./make-session.ts";
import { forgetAccount, makeRoomFor } from "./sign-out.ts";

/** Sends one of the three forms that end in a session: password, second factor, registration code. */
export async function signIn(
  path: string,
  form: unknown,
  mode?: AccountMode,
): Promise<LoginResult> {
  try {
    const reply = await accountFetch(path, { method: "POST", body: form });
    return reply.ok ? await acceptSession(reply, mode ?? "personal") : refusal(reply);
  } catch (error) {
    return unreachable(error);
  }
}

async function acceptSession(reply: AccountServerReply, mode: AccountMode): Promise<LoginResult> {
  const { mfaRequired, challenge, token, expiresAt, ...fields } = fieldsOf(reply);
  const user = serverUser.safeParse(fields.user).data;
  if (mfaRequired && typeof challenge === "string") return { status: "mfa", challenge };
  if (typeof token !== "string" || !token || !user) {
    return accountError("bad_response", "Máy chủ trả về phản hồi đăng nhập không hiểu được.");
  }
  const session = sessionFromLogin({
    siteUrl: accountUrl(),
    token,
    expiresAt,
    user,
    mode,
  });
  if (!(await makeRoomFor(session))) {
    return accountError(
      "documents_open",
      "Tài liệu của tài khoản trước còn đang mở. Hãy lưu hoặc đóng chúng rồi đăng nhập lại.",
    );
  }
  writeSession(session);
  void sendWaiting();
  tellOfLeft();
  // The page gets its session at once; the key follows when the server gives it.
  mintAccountKey(session).then(minted => {
    if (minted.status === "error") {
      console.warn(`[tavri] khong xin duoc khoa Korvo: ${minted.code} ${minted.message}`);
    }
  });
  return { status: "ok", auth: publicSession(session) };
}

/** Asks for a new account; the server mails a code to its address. */
export async function register(account: {
  username: string;
  displayName: string;
  email: string;
  password: string;
}): Promise<RegisterReply> {
  try {
    const reply = await accountFetch("/v1/dang-ky", { method: "POST", body: account });
    if (!reply.ok) return refusal(reply);
    const { email, hanGiay } = fieldsOf(reply);
    return {
      status: "sent",
      email: typeof email === "string" ? email : account.email,
      hanGiay: Number(hanGiay ?? 300),
    };
  } catch (error) {
    return unreachable(error);
  }
}

/** The session as it is stored; one whose time is over is removed. */
export function sessionStatus(): PublicSession {
  const session = readSession();
  if (!session || !isSessionLapsed(session)) return publicSession(session);
  forgetAccount();
  return { ...publicSession(null), expired: true };
}

/**
 * Refreshes the account's own data from the server; null when nothing could be decided. The reply may come after
 * a sign-out or another sign-in, and then changes nothing.
 */
export async function refreshAccount(): Promise<PublicSession | null> {
  const session = readAccountSession();
  if (!session) return null;
  const reply = await accountFetch("/v1/me", { method: "GET", token: session.accessToken }).catch(
    () => undefined,
  );
  if (!reply || !isCurrentSession(session)) return null;
  if (reply.status === 401 || reply.status === 403) {
    forgetAccount();
    return publicSession(null);
  }
  const user = serverUser.safeParse(fieldsOf(reply).user).data;
  if (!reply.ok || !user) return null;
  const refreshed = sessionFromLogin({
    siteUrl: session.siteUrl,
    token: session.accessToken,
    expiresAt: session.expiresAt,
    user,
    mode: session.mode,
  });
  writeSession(refreshed);
  return publicSession(refreshed);
}

/** Signs in without a server, to look around. */
export async function signInToDemo(
  person: { fullName?: string; roleLabel?: string } = {},
): Promise<PublicSession> {
  const user = "co.mai@demo.example";
  const session = {
    siteUrl: "https://demo.korvo.example",
    user,
    fullName: person.fullName || "Cô Mai",
    email: null,
    school: null,
    mode: "personal",
    roleLabel: person.roleLabel || "Giáo viên · Tổ Toán",
    kind: "demo",
    accessToken: `demo:${user}`,
  } as const;
  if (!(await makeRoomFor(session))) return publicSession(null);
  writeSession(session);
  tellOfLeft();
  return publicSession(session);
}
