/** 3D projects. The page holds the scene; here its archives and models are checked and moved as bytes. */
import { platform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import { answer, listen } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { askThreedClose, closeProject } from "./close.ts";
import { createThreedView, views } from "./views.ts";

/** Nothing of these loads before the first 3D view asks for it. */
const projects = () => import("./project/store.ts");
const services = () => import("./services.ts").then(module => module.assetServices());

export const threedModule: DocumentModule = {
  kind: "threed",
  configure(page, hooks) {
    platform.schemes.declare("threed-asset", { privileged: true });
    views.configure(page, hooks);
  },
  register: registerThreedIpc,
  createView: createThreedView,
  confirmClose: askThreedClose,
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
};

function registerThreedIpc(): void {
  views.registerChannels();
  platform.schemes.handle("threed-asset", async request => (await services()).serve(request));

  answer("3d-view:consume-pending", page => views.of(page).current ?? null);
  answer("3d-view:open-project", async page => (await projects()).openProject(page));
  answer("3d-view:read-project", async (page, request) =>
    (await projects()).readProject(page, request),
  );
  answer("3d-view:save-project", async (page, request) =>
    (await projects()).saveProject(page, request),
  );
  answer("3d-view:export-project", async (page, request) =>
    (await projects()).exportProject(page, request),
  );
  answer("3d-view:import-local-model", async (page, request) =>
    (await import("./import/index.ts")).importLocalModel(page, request),
  );

  answer("3d-view:catalog-list", async (_, query) => (await services()).catalog.list(query));
  answer("3d-view:catalog-item", async (_, request) => (await services()).catalog.item(request));
  answer("3d-view:catalog-download", async (page, request) =>
    (await services()).downloader.download(page, request),
  );
  answer("3d-view:resolve-asset-url", async (_, request) =>
    (await services()).resolveAssetUrl(request),
  );
  listen("3d-view:catalog-download-cancel", async (page, id) =>
    (await services()).downloader.cancel(page, id),
  );

  answer("3d-view:hra-catalog", async () => (await services()).organs.status());
  answer("3d-view:hra-ensure", async (page, request) =>
    (await services()).organsFor(page).ensure(request),
  );
  answer("3d-view:hra-prefetch", async (page, request) =>
    (await services()).organsFor(page).prefetch(request),
  );

  listen("3d-view:close-project", closeProject);
  listen("3d-view:presenting-changed", setPresenting);
  listen("3d-view:dirty-changed", (page, dirty) => {
    views.of(page).dirty = dirty === true;
  });
  for (const result of ["3d-view:close-save-result", "3d-view:save-request-result"] as const) {
    listen(result, (page, saved) => {
      if (saved === true) views.of(page).dirty = false;
    });
  }
}

function setPresenting(page: Page, presenting: unknown): void {
  const view = views.of(page);
  view.stopWatching?.();
  views.hooks?.presenting(presenting === true);
  if (presenting !== true) return;
  // A page that ends while it presents cannot say so, and the window would stay without its bars.
  const ends = [page.destroyed, page.gone].map(end =>
    end.once(() => views.hooks?.presenting(false)),
  );
  view.stopWatching = () => {
    for (const stop of ends) stop();
  };
}
