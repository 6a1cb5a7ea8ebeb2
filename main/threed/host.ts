/** All that the host answers. */
import type { hostMembers } from "../../bridge/threed.ts";
import type { Page, SchemeReply, SchemeRequest } from "../../platform/index.ts";
import { answering, type HandlersOf } from "../common/channels.ts";
import { closeProject } from "./close.ts";
import { exportProject, openProject, readProject, saveProject } from "./project/store.ts";
import { assetServices } from "./services.ts";
import { views } from "./views.ts";

export { confirmClose } from "./close.ts";

/**
 * The type ties the handlers to hostMembers, so both have to change together. The import code is
 * loaded only when a model is first imported, and assetServices() is called inside each handler,
 * not while this module loads.
 */
const channels: HandlersOf<typeof hostMembers, Page> = {
  "3d-view:consume-pending": page => views.of(page).current ?? null,
  "3d-view:open-project": openProject,
  "3d-view:read-project": readProject,
  "3d-view:save-project": saveProject,
  "3d-view:export-project": exportProject,
  "3d-view:import-local-model": async (page, request) =>
    (await import("./import/index.ts")).importLocalModel(page, request),
  "3d-view:close-project": closeProject,
  "3d-view:dirty-changed": (page, dirty) => views.noteUnsaved(page, dirty),
  "3d-view:save-request-result"(page, saved) {
    // Only a literal true clears the unsaved mark. Any other result leaves it, so closing still
    // asks the user.
    if (saved === true) views.noteUnsaved(page, false);
  },
  "3d-view:presenting-changed": setPresenting,

  "3d-view:catalog-list": (_, query) => assetServices().catalog.list(query),
  "3d-view:catalog-item": (_, request) => assetServices().catalog.item(request),
  "3d-view:catalog-download": (page, request) => assetServices().downloader.download(page, request),
  "3d-view:catalog-download-cancel": (page, id) => assetServices().downloader.cancel(page, id),
  "3d-view:resolve-asset-url": (_, request) => assetServices().resolveAssetUrl(request),

  "3d-view:hra-catalog": () => assetServices().organs.status(),
  "3d-view:hra-ensure": (page, request) => assetServices().organsFor(page).ensure(request),
  "3d-view:hra-prefetch": (page, request) => assetServices().organsFor(page).prefetch(request),
};

export const serve = answering(channels);

export function serveAsset(request: SchemeRequest): Promise<SchemeReply> {
  return assetServices().serve(request);
}

/**
 * Starting twice must not leave two sets of listeners, so those of an earlier call are dropped
 * before anything else happens. Anything but true counts as the end of presenting, and then no new
 * listeners are set.
 */
function setPresenting(page: Page, presenting: unknown): void {
  const view = views.of(page);
  view.stopWatching?.();
  views.hooks?.presenting(presenting === true);
  if (presenting !== true) return;
  // A page that ends while it presents cannot say so, and the window would stay without its bars.
  const ends = [page.destroyed, page.gone].map(end =>
    end.once(() => views.hooks?.presenting(false)),
  );
  // Both listeners have to go, whichever event might come first. One left behind would report the
  // end of presenting when this page closes later, even if another page is presenting by then.
  view.stopWatching = () => {
    for (const stop of ends) stop();
  };
}
