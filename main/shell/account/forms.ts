import type { AccountReply } from "../../../bridge/records/account.ts";
import { readAccountSession } from "../../common/session.ts";
import { accountFetch, fieldsOf, notLoggedIn, refusal, unreachable } from "./account-fetch.ts";

/** Sends a form that leaves the session as it is: a forgotten password. */
export async function submit(path: string, form: unknown, token?: string): Promise<AccountReply> {
  try {
    const reply = await accountFetch(path, {
      method: "POST",
      body: form,
      ...(token ? { token } : {}),
    });
    if (!reply.ok) return refusal(reply);
    const { message } = fieldsOf(reply);
    return { status: "ok", ...(typeof message === "string" ? { message } : {}) };
  } catch (error) {
    return unreachable(error);
  }
}

/** Like `submit`, for the forms of somebody who is signed in: a new password, a new address. */
export async function submitSignedIn(path: string, form: unknown): Promise<AccountReply> {
  const session = readAccountSession();
  return session ? submit(path, form, session.accessToken) : notLoggedIn;
}
