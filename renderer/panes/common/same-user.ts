import type { AppStore } from "../../store/index.ts";

/** Remembers who is signed in. The function that it gives tells whether she is so still. */
export function isStillSignedIn(store: AppStore): () => boolean {
  const { account } = store.state();
  return () => {
    const now = store.state();
    // The main process knows the next user before this page does: between the two, nobody is signed in here.
    return now.account === account && now.auth?.loggedIn !== false;
  };
}

/**
 * The same, with a function that fails once she is not: an answer that comes late must not have one user's words sent with
 * the key of the next.
 */
export function sameUser(store: AppStore): () => void {
  const isSignedIn = isStillSignedIn(store);
  return () => {
    if (!isSignedIn()) throw new Error("Bạn đã đăng xuất trước khi việc này xong.");
  };
}
