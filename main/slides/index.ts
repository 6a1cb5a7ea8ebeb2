/**
 * Presentations. The host holds every open deck in a session and sends its pages scenes; `host.ts` lists all that it
 * answers, and loads, with the engine behind it, when the first deck opens.
 */
import { hostMembers } from "../../bridge/slides.ts";
import { serveFrom } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { makeRoomFor } from "./show/full-screen.ts";
import { createSlidesTabView, untitledDeckPaths, views } from "./views.ts";
import { wakeWorker } from "./worker/index.ts";

let loading: Promise<typeof import("./host.ts")> | undefined;
const host = () => (loading ??= import("./host.ts"));

export const slidesModule: DocumentModule = {
  kind: "slides",
  hasAgent: true,
  configure: (page, hooks) => views.configure(page, hooks),
  register() {
    views.registerChannels();
    serveFrom(host, hostMembers);
  },
  createView(path) {
    const view = createSlidesTabView(path);
    // It takes longer to start than the host takes to load.
    if (path !== undefined) wakeWorker();
    void host().then(({ welcome }) => welcome(view.page));
    return view;
  },
  confirmClose: async (page, window) => (await host()).confirmCloseSlides(page, window),
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
  onUntitledFile: path => void untitledDeckPaths.add(path),
  onActivated: makeRoomFor,
};
