import { useEffect } from "react";
import { useAppStore, useAppValue } from "../store/index.ts";

/** As long as the pane takes to leave; `shell.css` moves it in this time. */
const duration = 320;

/** Ends the way back from a pane with the chat in its full width. True while it is under way. */
export function useReturnHome(): boolean {
  const { dispatch } = useAppStore();
  const returning = useAppValue(state => state.veTrangChu);
  useEffect(() => {
    if (!returning) return;
    const arrive = () => dispatch({ type: "route", route: { name: "chat" } });
    if (matchMedia("(prefers-reduced-motion: reduce)").matches) {
      arrive();
      return;
    }
    const timer = setTimeout(arrive, duration);
    return () => clearTimeout(timer);
  }, [returning, dispatch]);
  return returning;
}
