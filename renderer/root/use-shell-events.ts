/*
 * Turns what happens outside the components into store actions: messages from the main process and
 * key presses on the window. Both hooks subscribe in an effect and end their subscriptions in its
 * cleanup, so nothing is dispatched from here once the shell is gone.
 */
import { useEffect, useRef } from "react";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { type AppStore, useAppStore } from "../store/index.ts";
import { followLink, followWaiting } from "./links.ts";

/** What the main process asks the signed-in page to show: links, files that were opened, the settings. */
export function useMainProcessRoutes(): void {
  const { lang } = useI18n();
  const { state, dispatch } = useAppStore();
  // The link handler reads the language through a ref. As a dependency of the effect, a change of
  // language would end and renew all the subscriptions.
  const language = useRef(lang);
  language.current = lang;

  useEffect(() => {
    const bridge = tavri();
    if (!bridge) return;
    const subscriptions = [
      bridge.deeplink.on(target => followLink(target, dispatch, language.current)),
      bridge.files.onRouteTelvo(() => dispatch({ type: "route", route: { name: "telvo" } })),
      bridge.files.onRouteZunda(() => dispatch({ type: "route", route: { name: "zunda" } })),
      bridge.files.onRouteSettings(() => dispatch({ type: "settingsOpen", open: true })),
    ];
    // Asked for after the listeners stand, so that a link arriving in between still finds one.
    const { auth } = state();
    if (auth) void followWaiting(auth, dispatch);
    return () => {
      for (const end of subscriptions) end();
    };
  }, [state, dispatch]);
}

/** The shortcuts of the whole window; each holds with Shift too. */
const shortcuts: Record<string, (dispatch: AppStore["dispatch"]) => void> = {
  n: dispatch => dispatch({ type: "open", messages: [] }),
  l: dispatch => dispatch({ type: "route", route: { name: "library", scope: "personal" } }),
};

export function useShortcuts(): void {
  const { dispatch } = useAppStore();
  useEffect(() => {
    const pressed = (event: KeyboardEvent) => {
      if (event.key === "Escape") {
        dispatch({ type: "manageApps", open: false });
        dispatch({ type: "settingsOpen", open: false });
        dispatch({ type: "telvoMissing", open: false });
        dispatch({ type: "windowOpen" });
      }
      // Shift turns the key "n" into "N", hence the lower case. Ctrl with Alt is left alone, since
      // AltGr can report both.
      const act = event.ctrlKey && !event.altKey && shortcuts[event.key.toLowerCase()];
      if (!act) return;
      event.preventDefault();
      act(dispatch);
    };
    window.addEventListener("keydown", pressed);
    return () => window.removeEventListener("keydown", pressed);
  }, [dispatch]);
}
