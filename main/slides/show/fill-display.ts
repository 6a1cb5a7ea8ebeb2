import type { Window } from "../../../platform/index.ts";

/**
 * Has a window fill its display, or give it back. On macOS it stays in the space where it is, unless the user has given
 * it one of its own.
 */
export function fillDisplay(
  window: Window,
  on: boolean,
  { ownSpace = hasOwnSpace(window), system = process.platform } = {},
): void {
  if (system === "darwin" && !ownSpace) window.setSimpleFullScreen(on);
  else window.setFullScreen(on);
}

export function hasOwnSpace(window: Window): boolean {
  return window.isFullScreen() && !window.isSimpleFullScreen();
}
