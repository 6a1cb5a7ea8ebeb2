import { useEffect, useRef } from "react";
import { LoginScreen } from "../sign-in/login-screen.tsx";
import { useAppStore, useAppValue } from "../store/index.ts";
import { Shell } from "./shell.tsx";
import { startUp } from "./start-up.ts";

/** The signed-in shell or the sign-in screen; nothing until the session is known. */
export function AppRoot() {
  const { dispatch } = useAppStore();
  const ready = useAppValue(state => state.ready);
  const loggedIn = useAppValue(state => state.auth?.loggedIn);

  // Once a page: the first answer about a session that ran out is the only one that says so.
  const begun = useRef(false);
  useEffect(() => {
    if (begun.current) return;
    begun.current = true;
    void startUp(dispatch);
  }, [dispatch]);

  if (!ready) return null;
  return loggedIn ? <Shell /> : <LoginScreen />;
}
