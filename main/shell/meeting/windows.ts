import { meetingBridge } from "../../../bridge/meeting.ts";
import { platform } from "../../../platform/current.ts";
import type { Page, Window } from "../../../platform/index.ts";
import type { ModulePage } from "../../common/document-module.ts";

const PARLO_PARTITION = "persist:parlo";

let meetingPage: ModulePage | undefined;

/** Says where the meeting page comes from. Called once, during load. */
export function configureParloRuntime(page: ModulePage): void {
  meetingPage = page;
}

/** Open meeting windows by the id of their page. */
const parloWindows = new Map<number, Window>();

/** The meeting window that holds the page, or none. */
export function parloWindowOf(page: Page | undefined): Window | undefined {
  return page && parloWindows.get(page.id);
}

/** Whether the page is a meeting: those alone may use the camera and the microphone. */
export function isParloWindow(page: Page | undefined): boolean {
  return parloWindowOf(page) !== undefined;
}

export const hasMeeting = (): boolean => parloWindows.size > 0;

/** Ends what is open, and with it the use of the camera. */
export function endMeetings(): void {
  for (const window of parloWindows.values()) window.destroy();
}

/** Brings the open meeting forward, in the language it has, or opens a window for one. */
export function openOrFocusParloWindow(language?: string): void {
  const open = [...parloWindows.values()].find(window => !window.isDestroyed());
  if (!open) openParloWindow(language);
  if (open?.isMinimized()) open.restore();
  open?.show();
  open?.focus();
}

function openParloWindow(language?: string): void {
  const source = meetingPage;
  if (!source) {
    throw new Error("[parlo] chua goi configureParloRuntime() voi rendererUrl hoac rendererFile");
  }
  const window = platform.windows.create({
    title: "Parlo",
    width: 1280,
    height: 800,
    minWidth: 900,
    minHeight: 600,
    background: "#0b1020",
    frame: "hidden-title",
    show: false,
    bridge: meetingBridge,
    partition: PARLO_PARTITION,
    embedsSites: false,
  });
  const { page } = window;
  parloWindows.set(page.id, window);
  window.closed.once(() => void parloWindows.delete(page.id));
  window.readyToShow.once(() => window.show());

  const options = {
    fragment: `lang=${language === "en" ? "en" : "vi"}`,
    // The page then leaves out its own buttons for the window.
    ...(platform.windows.systemFrame ? { query: { frame: "system" } } : {}),
  };
  const loading = source.address
    ? page.loadAddress(source.address.replace(/#.*$/, ""), options)
    : page.loadFile(source.file, options);
  loading.catch(error => {
    // A window that never shows would be brought forward for ever.
    console.error("[parlo] the meeting page does not load:", error);
    window.destroy();
  });
}
