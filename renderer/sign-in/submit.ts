/*
 * Turns what was typed at one step of the card into a bridge call, and the reply into an Outcome.
 * The step picks the submitter; a successful sign-in yields the session, and other replies yield a
 * partial card with a message or the next step. Login, mfa and the check after registration all
 * end in afterSignIn, so each can lead to a session, an error or an mfa challenge. A rejected call
 * is not caught here and reaches the caller.
 */
import type { MainBridge } from "../../bridge/main.ts";
import type { AccountError, LoginResult, PublicSession } from "../../bridge/records/index.ts";
import type { Card, Fields, Step } from "./steps.ts";

/** What a request changes on the card, or the account it signed in. */
export type Outcome = { signedIn: PublicSession } | { card: Partial<Card> };

type Auth = MainBridge["auth"];

/** Sends what a step has collected, and tells what the card shows next. */
export const submitters: Record<Step, (auth: Auth, card: Card) => Promise<Outcome>> = {
  "dang-nhap": async (auth, { fields, mode }) =>
    afterSignIn(fields, await auth.login(fields.username.trim(), fields.password, mode)),

  mfa: async (auth, { fields, mode, challenge = "", recovery }) => {
    const code = fields.code.trim();
    // The code travels as either the third or the second argument, and the other one is undefined,
    // so the main process can tell a recovery code from an ordinary one.
    const reply = recovery
      ? await auth.loginMfa(challenge, undefined, code, mode)
      : await auth.loginMfa(challenge, code, undefined, mode);
    return afterSignIn(fields, reply);
  },

  "dang-ky": async (auth, { fields }) => {
    const { username, fullName, email, password } = fields;
    // The password goes out exactly as typed, since spaces at its ends may belong to it.
    const reply = await auth.register(username.trim(), fullName.trim(), email.trim(), password);
    if (reply.status === "error") return failed(reply);
    return {
      card: { step: "xac-minh", sentTo: reply.email, fields: { ...fields, code: "" } },
    };
  },

  "xac-minh": async (auth, { fields, mode }) =>
    afterSignIn(fields, await auth.registerVerify(fields.email.trim(), fields.code.trim(), mode)),

  quen: async (auth, { fields }) => {
    const reply = await auth.forgot(fields.username.trim());
    if (reply.status === "error") return failed(reply);
    // The username outlives this step, because the reset sends it again beside the code.
    return { card: { step: "dat-lai", fields: withoutSecrets(fields) } };
  },

  "dat-lai": async (auth, { fields }) => {
    const { username, code, password } = fields;
    const reply = await auth.resetPassword(username.trim(), code.trim(), password);
    if (reply.status === "error") return failed(reply);
    const message = reply.message ? ({ tone: "success", text: reply.message } as const) : undefined;
    return { card: { step: "dang-nhap", fields: withoutSecrets(fields), message } };
  },
};

const failed = ({ message }: AccountError): Outcome => ({
  card: { message: { tone: "danger", text: message } },
});

const withoutSecrets = (fields: Fields): Fields => ({ ...fields, code: "", password: "" });

function afterSignIn(fields: Fields, reply: LoginResult): Outcome {
  if (reply.status === "ok") return { signedIn: reply.auth };
  if (reply.status === "error") return failed(reply);
  // With "ok" and "error" gone, the reply carries a challenge, which the mfa submitter hands back
  // with the code.
  return {
    card: { step: "mfa", challenge: reply.challenge, fields: withoutSecrets(fields) },
  };
}
