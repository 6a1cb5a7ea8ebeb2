/*
 * Signs people in and out and reports the current session. A right password gives a session at
 * once or, for an account with `secondFactor`, a challenge that the second route turns into a
 * session. Counted tries and pending challenges live in memory, apart from the stored sessions.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { Refusal, type Route } from "../json-server.ts";
import { Codes } from "./codes.ts";
import { profileOf, type Server, text } from "./server.ts";
import { type Account, isPassword } from "./store.ts";

const MAX_WRONG_PASSWORDS = 10;
const PAUSE_MS = 60_000;

/** Password, second factor, the session's own state, and signing out. */
export function signInRoutes(server: Server): Record<string, Route> {
  const secondFactor = new Codes<Account>();
  const recoveryCodes = new Map<string, string>();
  const tries = new Map<string, { count: number; at: number }>();

  return {
    "POST /v1/auth/login": async ({ body }) => {
      const account = server.store.find(text(body.username));
      // User name and e-mail address share one count; names that nobody has are counted too.
      const identity = account?.user ?? text(body.username).trim().toLowerCase();
      const last = tries.get(identity);
      // Each counted try moves `at`, so the pause runs from the last one: after ten wrong tries, a
      // call 59 seconds later is refused, and one 60 seconds later starts from 0.
      const count = last && Date.now() - last.at < PAUSE_MS ? last.count : 0;
      if (count >= MAX_WRONG_PASSWORDS) {
        throw new Refusal(429, "thu_lai_sau", "Sai quá nhiều lần. Hãy thử lại sau một phút.");
      }
      // Counted before the password is looked at: guesses may come side by side.
      tries.set(identity, { count: count + 1, at: Date.now() });
      if (!account || !(await isPassword(text(body.password), account.password))) {
        throw new Refusal(401, "sai_mat_khau", "Tên đăng nhập hoặc mật khẩu không đúng.");
      }
      tries.delete(identity);
      if (!account.secondFactor) return server.welcome(account);

      const challenge = randomUUID();
      const recovery = randomBytes(5).toString("hex");
      recoveryCodes.set(challenge, recovery);
      const to = account.email;
      // Wrong codes count against the user, so a new challenge brings no new guesses.
      const code = secondFactor.issue(challenge, account, account.user);
      server.deliver({ to, code, about: "sign-in code" });
      server.deliver({ to, code: recovery, about: "recovery code" });
      return { mfaRequired: true, challenge };
    },

    "POST /v1/auth/login/mfa": ({ body }) => {
      const challenge = text(body.challenge);
      // The first test matters: without it, a missing recovery code and an unknown challenge would
      // both be `undefined` and compare as equal.
      const recovered =
        text(body.recoveryCode) && recoveryCodes.get(challenge) === body.recoveryCode;
      const account = recovered
        ? secondFactor.take(challenge)
        : secondFactor.redeem(challenge, body.code);
      recoveryCodes.delete(challenge);
      return server.welcome(account);
    },

    "GET /v1/me": request => {
      const account = server.signedIn(request);
      const { expiresAt = 0 } = server.store.session(request.bearer) ?? {};
      return { user: profileOf(account), expiresAt: new Date(expiresAt).toISOString() };
    },

    "POST /v1/auth/logout": async request => {
      server.signedIn(request);
      server.store.endSession(request.bearer);
      await server.store.save();
    },
  };
}
