/*
 * Connects the pages' account channels to the functions that do the work. Handlers ignore their
 * first argument and take the page's data from the second, renaming fields where the server
 * expects other names. Password, second factor and registration code all go through one sign-in
 * path, while other forms return only a status and message and leave the session untouched.
 */
import { answer } from "../../common/channels.ts";
import { readAccountSession } from "../../common/session.ts";
import { notLoggedIn } from "./account-fetch.ts";
import { deviceName, keyStatus, mintAccountKey, revokeKey } from "./device-key.ts";
import { submit, submitSignedIn } from "./forms.ts";
import { refreshAccount, register, sessionStatus, signIn, signInToDemo } from "./sign-in.ts";
import { signOut } from "./sign-out.ts";

export { lendAccount } from "./lend-account.ts";

/** Answers the channels of the account: signing in and out, passwords, addresses, device keys. */
export function registerAccountChannels(): void {
  answer("auth:status", sessionStatus);
  answer("auth:me", refreshAccount);

  answer("auth:login", (_, { username, password, mode }) =>
    signIn("/v1/auth/login", { username, password }, mode),
  );
  // The page may leave either code empty; an empty string becomes undefined, so "123456" with an
  // empty recovery code passes on only the first.
  answer("auth:loginMfa", (_, { challenge, code, recoveryCode, mode }) =>
    signIn(
      "/v1/auth/login/mfa",
      { challenge, code: code || undefined, recoveryCode: recoveryCode || undefined },
      mode,
    ),
  );
  answer("auth:register", (_, account) => register(account));
  // The mode goes along inside the form and also decides the kind of session made from the reply.
  answer("auth:registerVerify", (_, form) => signIn("/v1/dang-ky/xac-minh", form, form.mode));
  answer("auth:demo", (_, person) => signInToDemo(person));
  answer("auth:logout", signOut);

  answer("auth:forgot", (_, { danhTinh }) => submit("/v1/quen-mat-khau", { username: danhTinh }));
  answer("auth:resetPassword", (_, { danhTinh, code, newPassword }) =>
    submit("/v1/quen-mat-khau/dat-lai", { username: danhTinh, code, newPassword }),
  );
  answer("auth:changePassword", (_, form) => submitSignedIn("/v1/auth/password/change", form));
  // Needs a stored session, whose token is sent along; without one the answer is notLoggedIn and
  // no request is made.
  answer("auth:emailStart", (_, { email }) =>
    submitSignedIn("/v1/auth/profile/email/change/start", { newEmail: email }),
  );
  answer("auth:emailVerify", (_, { email, code }) =>
    submitSignedIn("/v1/auth/profile/email/change/verify", { newEmail: email, code }),
  );

  answer("auth:deviceName", deviceName);
  answer("auth:keyStatus", keyStatus);
  answer("auth:revokeKey", (_, prefix) => revokeKey(prefix));
  // The session is read at the call and handed over, because minting compares it again once the
  // server has replied.
  answer("auth:mintKey", () => {
    const session = readAccountSession();
    return session ? mintAccountKey(session) : notLoggedIn;
  });
}
