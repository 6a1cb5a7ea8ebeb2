import type { PublicSession } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import type { AppStore } from "../store/index.ts";

/** Asks the account server about the signed-in account; no answer leaves the page as it is. */
export async function refreshSession(dispatch: AppStore["dispatch"]): Promise<void> {
  const auth = await tavri()
    ?.auth.me()
    .catch(() => null);
  if (auth) show(auth, dispatch);
}

/** After a request that was refused: where nobody is signed in any more, the page asks to sign in again. */
export async function checkSession(dispatch: AppStore["dispatch"]): Promise<void> {
  const auth = await tavri()
    ?.auth.status()
    .catch(() => undefined);
  if (auth?.loggedIn) await refreshSession(dispatch);
  else if (auth) show(auth, dispatch);
}

/** Whoever was signed in and is not any more has to be told why. */
const show = (auth: PublicSession, dispatch: AppStore["dispatch"]) =>
  dispatch({ type: "ready", auth: auth.loggedIn ? auth : { ...auth, expired: true } });
