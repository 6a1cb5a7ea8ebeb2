/**
 * Presentations. The host holds every open deck in a session and sends its pages scenes; `host.ts` lists all that it
 * answers, and loads, with the engine behind it, when the first deck opens.
 */
import { membersOf } from "../../bridge/define.ts";
import { hostMembers } from "../../bridge/slides.ts";
import { platform } from "../../platform/current.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { createSlidesTabView, untitledDeckPaths, views } from "./views.ts";

let loading: Promise<typeof import("./host.ts")> | undefined;
const host = () => (loading ??= import("./host.ts"));

export const slidesModule: DocumentModule = {
  kind: "slides",
  hasAgent: true,
  configure: (page, hooks) => views.configure(page, hooks),
  register: registerSlidesIpc,
  createView(path) {
    const view = createSlidesTabView(path);
    void host().then(({ welcome }) => welcome(view.page));
    return view;
  },
  confirmClose: async (page, window) => (await host()).confirmCloseSlides(page, window),
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  onUntitledFile: path => void untitledDeckPaths.add(path),
  onActivated: page => page?.focus(),
};

/** All wait for the same promise, so a page's requests keep their order. */
function registerSlidesIpc(): void {
  views.registerChannels();
  for (const { kind, channel } of membersOf(hostMembers)) {
    const serve: Parameters<typeof platform.channels.handle>[1] = (page, ...args) =>
      host().then(({ serve }) => serve(page, channel, args));
    if (kind === "request") platform.channels.handle(channel, serve);
    if (kind === "send")
      platform.channels.listen(channel, (page, ...args) => {
        Promise.resolve(serve(page, ...args)).catch(error => console.error("[slides]", error));
      });
  }
}
