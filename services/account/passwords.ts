/*
 * Replaces an account's password, either against a delivered code or against the current password.
 * Both ways end in `change`, which hashes the new one, ends sessions and saves.
 */
import { Refusal, type Route } from "../json-server.ts";
import { Codes } from "./codes.ts";
import { field, type Server, text } from "./server.ts";
import { type Account, hashPassword, isPassword } from "./store.ts";

/** A forgotten password, and a new one for somebody who is signed in. */
export function passwordRoutes(server: Server): Record<string, Route> {
  const resets = new Codes<Account>();

  const change = async (account: Account, password: string, keptSession?: string) => {
    account.password = await hashPassword(password);
    // Without this, the next start would put a newly made password over the one chosen for a
    // sample account.
    delete account.unclaimed;
    // After a reset `keptSession` is undefined and all sessions end; a signed-in change keeps the
    // session that asked.
    server.store.endSessions(account, keptSession);
    await server.store.save();
  };

  return {
    // The same answer for a name that nobody has: the reply does not tell who has an account.
    "POST /v1/quen-mat-khau": ({ body }) => {
      const account = server.store.find(text(body.username));
      if (account) {
        // Issued under the user name, so asking by e-mail address replaces the same code.
        const code = resets.issue(account.user, account);
        server.deliver({ to: account.email, code, about: "new password" });
      }
      return { message: "Nếu tài khoản tồn tại, mã đã được gửi tới email của tài khoản." };
    },

    "POST /v1/quen-mat-khau/dat-lai": async ({ body }) => {
      // Checked before `redeem`, so a password that breaks the rule does not use up the code.
      const password = field(body.newPassword, "password");
      const name = server.store.find(text(body.username))?.user ?? "";
      await change(resets.redeem(name, body.code), password);
      return { message: "Đã đặt mật khẩu mới. Hãy đăng nhập." };
    },

    "POST /v1/auth/password/change": async request => {
      const account = server.signedIn(request);
      if (!(await isPassword(text(request.body.currentPassword), account.password))) {
        throw new Refusal(400, "sai_mat_khau", "Mật khẩu hiện tại không đúng.");
      }
      await change(account, field(request.body.newPassword, "password"), request.bearer);
      return { message: "Đã đổi mật khẩu." };
    },
  };
}
