/*
 * Changes an account's e-mail address in two steps: the first sends a code to the new address, the
 * second redeems it and saves. Both build the same name from user and address to find the code.
 */
import { Refusal, type Route } from "../json-server.ts";
import { Codes } from "./codes.ts";
import { field, type Server } from "./server.ts";

/** A new e-mail address, taken over when the code sent to it comes back. */
export function profileRoutes(server: Server): Record<string, Route> {
  const changes = new Codes<string>();
  // Ties a code to one user and one address. Neither part can contain a space, so two pairs cannot
  // give the same name.
  const name = (user: string, email: string) => `${user} ${email}`;

  return {
    "POST /v1/auth/profile/email/change/start": request => {
      const { user } = server.signedIn(request);
      const email = field(request.body.newEmail, "email");
      if (server.store.find(email)) {
        throw new Refusal(409, "trung_email", "Địa chỉ email đã có tài khoản.");
      }
      // Wrong tries count against the user, so naming another address gives no new ones.
      const code = changes.issue(name(user, email), email, user);
      server.deliver({ to: email, code, about: "new e-mail address" });
      return { message: "Đã gửi mã tới địa chỉ mới." };
    },

    "POST /v1/auth/profile/email/change/verify": async request => {
      const account = server.signedIn(request);
      const email = field(request.body.newEmail, "email");
      account.email = changes.redeem(name(account.user, email), request.body.code);
      await server.store.save();
      return { message: "Đã đổi email." };
    },
  };
}
