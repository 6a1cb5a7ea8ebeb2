/** 3D projects. The page holds the scene; here its archives and models are checked and moved as bytes. */
import { hostMembers } from "../../bridge/threed.ts";
import { platform } from "../../platform/current.ts";
import { listen } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { hostedLate } from "../common/documents/index.ts";
import { createThreedView, views } from "./views.ts";

/**
 * The host's code is loaded at its first use. Later calls receive the same module, so calling this
 * for each request costs little.
 */
const load = () => import("./host.ts");
const hosted = hostedLate({ views, members: hostMembers, load, createView: createThreedView });

export const threedModule: DocumentModule = {
  kind: "threed",
  ...hosted,
  configure(page, hooks) {
    platform.schemes.declare("threed-asset", { privileged: true });
    hosted.configure(page, hooks);
  },
  register() {
    hosted.register();
    platform.schemes.handle("threed-asset", async request => (await load()).serveAsset(request));
    listen("3d-view:close-save-result", (page, saved) => {
      // Nothing but a plain `true` clears the mark: for any other value the page keeps counting as
      // unsaved.
      if (saved === true) views.noteUnsaved(page, false);
    });
  },
};
