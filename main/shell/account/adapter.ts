import { readSession } from "../../common/session.ts";

/** The account as the document modules may use it. Every answer is read anew. */
export interface AccountAdapter {
  hasAccount(): boolean;
  peekAccessToken(): string | null;
  getAccessToken(): Promise<string>;
  currentUser(): { name: string; full_name: string; email: string | null } | null;
  /** The account has no change events: the listener is never called. */
  onChange(listener: () => void): () => void;
  login(): Promise<never>;
  logout(): Promise<never>;
  me(): Promise<never>;
}

/** Made once at start and handed to the document modules. */
export function createAccountAdapter(): AccountAdapter {
  const token = () => readSession()?.accessToken || null;
  const belongsToShell = (what: string) => async () => {
    throw new Error(`${what} belongs to the application's shell, not to a document module`);
  };
  return {
    hasAccount: () => token() !== null,
    peekAccessToken: token,
    getAccessToken: async () => {
      const held = token();
      if (!held) throw new Error("chưa đăng nhập tài khoản Telvo");
      return held;
    },
    currentUser: () => {
      const session = readSession();
      return (
        session && {
          name: session.user,
          full_name: session.fullName,
          email: session.email ?? null,
        }
      );
    },
    onChange: () => () => {},
    login: belongsToShell("Signing in"),
    logout: belongsToShell("Signing out"),
    me: belongsToShell("Asking who is signed in"),
  };
}
