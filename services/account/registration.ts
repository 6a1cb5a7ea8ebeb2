/*
 * Creates personal accounts in two steps. The first checks the fields and keeps the finished
 * account in memory beside its code. The second redeems the code, stores the account and signs it
 * in.
 */
import { Refusal, type Route } from "../json-server.ts";
import { CODE_SECONDS, Codes } from "./codes.ts";
import { field, type Server, text } from "./server.ts";
import { type Account, hashPassword } from "./store.ts";

/** A new personal account, made when the code sent to its address comes back. */
export function registrationRoutes(server: Server): Record<string, Route> {
  const waiting = new Codes<Account>();

  const refuseTaken = ({ user, email }: { user: string; email: string }) => {
    if (server.store.find(user)) {
      throw new Refusal(409, "trung_ten", "Tên đăng nhập đã có người dùng.");
    }
    if (server.store.find(email)) {
      throw new Refusal(409, "trung_email", "Địa chỉ email đã có tài khoản.");
    }
  };

  return {
    "POST /v1/dang-ky": async ({ body }) => {
      const account: Account = {
        user: field(body.username, "username"),
        displayName: field(body.displayName, "displayName"),
        email: field(body.email, "email"),
        password: await hashPassword(field(body.password, "password")),
        school: null,
        loai: "ca_nhan",
      };
      refuseTaken(account);
      const code = waiting.issue(account.email, account);
      server.deliver({ to: account.email, code, about: "new account" });
      return { email: account.email, hanGiay: CODE_SECONDS };
    },

    "POST /v1/dang-ky/xac-minh": ({ body }) => {
      // Trimmed and lowercased as `field` did, or the name would not match the issued one.
      const account = waiting.redeem(text(body.email).trim().toLowerCase(), body.code);
      // Checked again, since somebody else may have taken the name or address while the code was
      // on its way.
      refuseTaken(account);
      // This changes memory only; `welcome` starts a session, and that saves both.
      server.store.add(account);
      return server.welcome(account);
    },
  };
}
