import type { PublicSession } from "../../bridge/records/index.ts";
import { refreshSession } from "../account/index.ts";
import { tavri } from "../bridge.ts";
import type { AppStore } from "../store/index.ts";
import { applyTheme } from "../theme.ts";

const signedOut: PublicSession = {
  loggedIn: false,
  siteUrl: "",
  user: "",
  fullName: "",
  email: null,
  school: null,
  mode: "personal",
  roleLabel: "",
  kind: null,
};

/** Shows the page as soon as the session is known; the theme and a fresher session follow. */
export async function startUp(dispatch: AppStore["dispatch"]): Promise<void> {
  const bridge = tavri();
  const appearance = bridge?.giaoDien.doc().catch(() => undefined);
  const auth = (await bridge?.auth.status().catch(() => undefined)) ?? signedOut;
  dispatch({ type: "ready", auth });
  const theme = await appearance;
  if (theme) applyTheme(theme.hien);
  if (auth.loggedIn) await refreshSession(dispatch);
}
