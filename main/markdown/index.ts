/** Markdown documents: their text, the pictures beside it, and their exports. `host.ts` lists what pages can ask. */
import { hostMembers } from "../../bridge/markdown.ts";
import { platform } from "../../platform/current.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { hostedLate } from "../common/documents/index.ts";
import { createMarkdownView, views } from "./views.ts";

const load = () => import("./host.ts");
const hosted = hostedLate({ views, members: hostMembers, load, createView: createMarkdownView });

export const markdownModule: DocumentModule = {
  kind: "markdown",
  hasAgent: true,
  ...hosted,
  configure(page, hooks) {
    platform.schemes.declare("md-asset", { privileged: false });
    hosted.configure(page, hooks);
  },
  register() {
    hosted.register();
    platform.schemes.handle("md-asset", async request => (await load()).serveAsset(request));
  },
};
