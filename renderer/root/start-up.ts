import { refreshSession, signedOut } from "../account/index.ts";
import { tavri } from "../bridge.ts";
import type { AppStore } from "../store/index.ts";
import { applyTheme } from "../theme.ts";

/** Shows the page in its theme as soon as the session is known; a fresher session follows. */
export async function startUp(dispatch: AppStore["dispatch"]): Promise<void> {
  const bridge = tavri();
  bridge?.giaoDien.doc().then(applyTheme, () => {});
  const auth = (await bridge?.auth.status().catch(() => undefined)) ?? signedOut;
  dispatch({ type: "ready", auth });
  if (auth.loggedIn) await refreshSession(dispatch);
}
