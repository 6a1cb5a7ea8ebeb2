import { tavri } from "../bridge.ts";
import type { AppStore } from "../store/index.ts";

/** Asks the account server about the signed-in account; no answer leaves the page as it is. */
export async function refreshSession(dispatch: AppStore["dispatch"]): Promise<void> {
  const auth = await tavri()
    ?.auth.me()
    .catch(() => null);
  if (auth) dispatch({ type: "ready", auth });
}
