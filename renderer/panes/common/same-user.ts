import type { AppStore } from "../../store/index.ts";

/**
 * Remembers who is signed in. The function that it gives fails once somebody else is: an answer that comes late must not
 * have one user's words sent with the key of the next.
 */
export function sameUser(store: AppStore): () => void {
  const { account } = store.state();
  return () => {
    if (store.state().account !== account) throw new Error("Người dùng khác đã đăng nhập.");
  };
}
