/*
 * Connects the channels of a meeting to its window and its server. Closing, minimizing and the
 * like look up the window by the page that asks, so a page cannot name another's window.
 */
import { answer } from "../../common/channels.ts";
import { toggleMaximized } from "../window-channels.ts";
import { callParloServer } from "./service.ts";
import { openOrFocusParloWindow, parloWindowOf } from "./windows.ts";

export { configureParloRuntime, isParloWindow } from "./windows.ts";

/** Answers the channels that open a meeting, and those of the meeting's own page. */
export function registerParloChannels(): void {
  const done = { ok: true } as const;
  answer("parlo:mo", (_, language) => {
    openOrFocusParloWindow(language);
    return done;
  });
  answer("parlo:may-chu", (_, job, body) => callParloServer(job, body));
  answer("parlo:dong", page => {
    parloWindowOf(page)?.close();
    return done;
  });
  answer("parlo:window:minimize", page => parloWindowOf(page)?.minimize());
  answer("parlo:window:maximize", page => toggleMaximized(parloWindowOf(page)));
  // A page without a meeting window is told false, not undefined.
  answer("parlo:window:isMaximized", page => parloWindowOf(page)?.isMaximized() ?? false);
}
