import type { Window } from "../../index.ts";
import type { Core } from "../core.ts";
import type { ChromiumWindow } from "./window.ts";

/** The wished window while it is open, else the one in front, else the first; none when none is open. */
export function frontWindow({ windows, focus }: Core, wished?: Window): ChromiumWindow | undefined {
  const [first] = windows.values();
  return (wished && windows.get(wished.id)) ?? focus?.window ?? first;
}

/** A window for what only a window can do. */
export function anyWindow(core: Core): ChromiumWindow {
  const window = frontWindow(core);
  if (!window) throw new Error("No window is open.");
  return window;
}
