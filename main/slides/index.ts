/**
 * Presentations. The host holds every open deck in a session and sends its pages scenes; `host.ts` lists all that it
 * answers, and loads, with the engine behind it, when the first deck opens.
 */
import { hostMembers } from "../../bridge/slides.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { hostedLate } from "../common/documents/index.ts";
import { makeRoomFor } from "./show/full-screen.ts";
import { createSlidesTabView, views } from "./views.ts";
import { wakeWorker } from "./worker/index.ts";

export const slidesModule: DocumentModule = {
  kind: "slides",
  hasAgent: true,
  ...hostedLate({
    views,
    members: hostMembers,
    load: () => import("./host.ts"),
    createView(path) {
      // It takes longer to start than the host takes to load; the browser, with the page, takes longest.
      if (path !== undefined) setImmediate(wakeWorker);
      return createSlidesTabView(path);
    },
  }),
  onActivated: makeRoomFor,
};
