import { randomBytes } from "node:crypto";
import { type Account, type AccountStore, hashPassword } from "./store.ts";

/** An account to sign in with, for whoever starts the server. */
export interface SampleAccount {
  readonly user: string;
  readonly about: string;
  /** Absent once somebody has chosen another one. */
  readonly password?: string;
}

const school = { school: "THPT Sao Mai", loai: "to_chuc" } as const;

const samples: (Omit<Account, "password" | "unclaimed"> & { about: string })[] = [
  {
    ...school,
    user: "lan.nguyen",
    displayName: "Nguyễn Thị Lan",
    email: "lan.nguyen@saomai.example",
    role: "teacher",
    about: "a teacher",
  },
  {
    ...school,
    user: "minh.tran",
    displayName: "Trần Văn Minh",
    email: "minh.tran@saomai.example",
    role: "supervisor",
    secondFactor: true,
    about: "a head teacher with two-step sign-in",
  },
];

/**
 * Makes sure that a folder's server can be signed in to. No password is built in and none is kept readable: those
 * that nobody has changed are made anew at each start.
 */
export async function prepareSamples(store: AccountStore): Promise<SampleAccount[]> {
  const ready = await Promise.all(
    samples.map(async ({ about, ...sample }): Promise<SampleAccount> => {
      let account = store.find(sample.user);
      if (!account) {
        account = { ...sample, password: "", unclaimed: true };
        store.add(account);
      }
      const password = account.unclaimed ? newPassword() : undefined;
      if (password) account.password = await hashPassword(password);
      return { user: account.user, about, ...(password ? { password } : {}) };
    }),
  );
  await store.save();
  return ready;
}

/** Fifteen letters and digits in groups that can be read aloud. */
function newPassword(): string {
  const letters = "abcdefghjkmnpqrstuvwxyz23456789";
  const text = [...randomBytes(15)].map(byte => letters[byte % letters.length]).join("");
  return text.replace(/(.{5})(?=.)/g, "$1-");
}
