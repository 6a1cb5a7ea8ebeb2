import { type JsonRequest, Refusal } from "../json-server.ts";
import type { LocalAccount } from "../service.ts";
import type { Account, AccountStore } from "./store.ts";

/** Something the server sends to a person. */
export interface Letter {
  readonly to: string;
  readonly code: string;
  readonly about: string;
}

/** What the routes share. */
export class Server {
  readonly store: AccountStore;
  readonly deliver: (letter: Letter) => void;
  /** Whose ticket into another site of the maker this is, while it counts. */
  readonly tickets = new Map<string, { account: Account; until: number }>();

  constructor(store: AccountStore, deliver: (letter: Letter) => void) {
    this.store = store;
    this.deliver = deliver;
  }

  /** The signed-in account of a request, or a refusal. */
  signedIn({ bearer }: JsonRequest): Account {
    const session = this.store.session(bearer);
    if (!session) throw new Refusal(401, "het_phien", "Phiên đăng nhập đã hết. Hãy đăng nhập lại.");
    return session.account;
  }

  /** Knows access tokens, device keys and tickets. */
  accountOf(token: string): LocalAccount | undefined {
    const ticket = this.tickets.get(token);
    const account =
      this.store.session(token)?.account ??
      this.store.keyOwner(token) ??
      (ticket && ticket.until > Date.now() ? ticket.account : undefined);
    return (
      account && {
        user: account.user,
        fullName: account.displayName,
        email: account.email,
        school: account.school,
      }
    );
  }

  /** The reply to every successful sign-in. */
  async welcome(account: Account) {
    return { ...(await this.store.startSession(account)), user: profileOf(account) };
  }
}

/** An account as its owner may see it. */
export function profileOf({ user, displayName, email, school, role, loai }: Account) {
  return { username: user, displayName, email, school, role, loai };
}

const rules = {
  username: [/^[a-z0-9._-]{3,40}$/, "Tên đăng nhập cần từ 3 ký tự: chữ thường, số, dấu chấm."],
  displayName: [/^.{2,80}$/, "Họ tên cần từ 2 ký tự."],
  email: [/^[^\s@]+@[^\s@]+\.[^\s@]+$/, "Địa chỉ email không hợp lệ."],
  password: [/^.{10,200}$/s, "Mật khẩu cần từ 10 ký tự."],
  may: [/^.{1,40}$/, "Thiếu tên máy."],
} as const;

/** A field of a request that keeps its rule, or a refusal that says what is wrong with it. */
export function field(value: unknown, rule: keyof typeof rules): string {
  const text = typeof value === "string" ? value.trim() : "";
  const [pattern, message] = rules[rule];
  const kept = rule === "email" || rule === "username" ? text.toLowerCase() : text;
  if (!pattern.test(kept)) throw new Refusal(400, `${rule}_khong_hop_le`, message);
  return rule === "password" ? String(value) : kept;
}

/** A field of any text; empty when it is missing. */
export function text(value: unknown): string {
  return typeof value === "string" ? value : "";
}
