import type { Rectangle } from "../../index.ts";
import type { FrameLook, KeptKeys } from "./contract.ts";
import {
  forgetEarlyKeys,
  forgetWhatIsTyped,
  giveDueKeyboard,
  giveKeyboard,
  takeEarlyKeys,
  takeKeyboardFrom,
  takesKeys,
} from "./keyboard.ts";

/** A link in a page must never replace the window, and no page opens windows of its own. */
const sandbox = [
  "allow-scripts",
  "allow-same-origin",
  "allow-forms",
  "allow-modals",
  "allow-pointer-lock",
  "allow-presentation",
].join(" ");

const all = new Map<number, HTMLIFrameElement>();

/** The pages of this window, each in a frame. A frame that moves within the document loads anew: none does. */
export const frames = {
  addFrame(id: number, look: FrameLook): HTMLIFrameElement {
    const frame = document.createElement("iframe");
    frame.setAttribute("sandbox", look.downloads ? `${sandbox} allow-downloads` : sandbox);
    frame.title = look.name;
    frame.dataset.page = String(id);
    frame.allow = look.allow;
    frame.className = look.fills ? "page page-filling" : "page";
    if (look.minWidth) frame.style.minWidth = `${look.minWidth}px`;
    if (look.minHeight) frame.style.minHeight = `${look.minHeight}px`;
    all.set(id, frame);
    if (look.background) frames.paintFrame(id, look.background);
    document.body.append(frame);
    if (look.fills) {
      frame.addEventListener("load", () => frame.classList.add("page-loaded"), { once: true });
      giveKeyboard(frame);
    } else frame.ariaBusy = "true";
    return frame;
  },
  removeFrame(id: number): void {
    const frame = all.get(id);
    if (!frame) return;
    takeKeyboardFrom(frame);
    forgetEarlyKeys(frame);
    frame.remove();
    all.delete(id);
  },
  placeFrame(id: number, place: Rectangle): void {
    const style = all.get(id)?.style;
    if (!style) return;
    style.left = `${place.x}px`;
    style.top = `${place.y}px`;
    style.width = `${place.width}px`;
    style.height = `${place.height}px`;
  },
  /** A frame that is taken out of the layout slows down: hidden ones are only transparent. */
  showFrame(id: number, visible: boolean): void {
    const frame = all.get(id);
    if (!frame || frame.inert === !visible) return;
    if (!visible) takeKeyboardFrom(frame);
    frame.inert = !visible;
    if (visible) giveDueKeyboard(frame);
  },
  /**
   * The browser draws a page that nobody sees once a second: after a change of theme, whoever turned to it would see
   * the old colours first. For a moment it is therefore seen, at an opacity that no eye notices.
   */
  drawHidden(): void {
    for (const frame of all.values())
      frame.animate({ opacity: [0.001, 0.001] }, { duration: 1000, composite: "add" });
  },
  paintFrame(id: number, background: string): void {
    const frame = all.get(id);
    // "#aarrggbb" is "#rrggbbaa" here.
    const colour = background.replace(/^#(..)(......)$/, "#$2$1");
    if (frame) frame.style.backgroundColor = colour;
  },
  focusFrame(id: number): void {
    const frame = all.get(id);
    if (frame?.classList.contains("page-filling")) forgetWhatIsTyped();
    // A hidden page would take the keys out of sight. One that loads will show.
    if (frame?.ariaBusy || !frame?.inert) giveKeyboard(frame);
  },
  frameTakesKeys(id: number): void {
    const frame = all.get(id);
    if (frame) takesKeys.add(frame);
  },
  async takeEarlyKeys(id: number): Promise<KeptKeys | undefined> {
    const frame = all.get(id);
    return frame && takeEarlyKeys(frame);
  },
  allowFrame(id: number, features: string): void {
    const frame = all.get(id);
    if (frame) frame.allow = features;
  },
  /** Where a frame begins in the window; the window's own corner without one. */
  originOf(id?: number): { x: number; y: number } {
    const place = id === undefined ? undefined : all.get(id)?.getBoundingClientRect();
    return { x: place?.x ?? 0, y: place?.y ?? 0 };
  },
  /** Width of the area that the pages share: wider than a window below its least size. */
  width(): number {
    return document.querySelector<HTMLElement>(".page-filling")?.offsetWidth ?? innerWidth;
  },
};
