/*
 * Draws the window's title bar with its three buttons, whose presses go to the main process over
 * the bridge, or draws nothing if the address has frame=system.
 */
import { tavri } from "./service.ts";
import { texts } from "./texts.ts";

const systemDrawsFrame = new URLSearchParams(location.search).get("frame") === "system";

/**
 * Paths in a box of 10 by 10. The half units let a stroke one unit wide fill whole pixels: at 5.5
 * it covers 5 to 6.
 */
const buttons = [
  { label: texts.minimize, drawing: "M0 5.5h10", press: () => tavri.window.minimize() },
  { label: texts.maximize, drawing: "M.5.5h9v9h-9z", press: () => tavri.window.maximize() },
  { label: texts.closeWindow, drawing: "M.5.5l9 9M9.5.5l-9 9", press: () => tavri.dong() },
];

/** The edge by which the window is dragged, with its buttons; nothing where the system draws them. */
export function WindowFrame() {
  if (systemDrawsFrame) return null;
  return (
    <header className="window-frame">
      <span>Parlo</span>
      {buttons.map(({ label, drawing, press }) => (
        <button key={label} type="button" aria-label={label} onClick={press}>
          <svg aria-hidden="true" width="10" height="10" viewBox="0 0 10 10">
            <path d={drawing} fill="none" stroke="currentColor" />
          </svg>
        </button>
      ))}
    </header>
  );
}
