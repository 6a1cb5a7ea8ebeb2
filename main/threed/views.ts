import { threedBridge } from "../../bridge/threed.ts";
import type { ChildView, Unsubscribe } from "../../platform/index.ts";
import { DocumentViews, madeFor } from "../common/documents/index.ts";
import { resolveProjectFile } from "./project/paths.ts";

interface ThreedState {
  /** The real path of the project's file; none before the first save of a new one. */
  current?: string;
  /** Set while the page presents. */
  stopWatching?: Unsubscribe;
}

export const views = new DocumentViews<ThreedState>({
  area: "3d-view",
  bridge: threedBridge,
  unknownView: "Project path is not granted to this view.",
  linkProtocols: ["http:", "https:", "mailto:"],
  browseFailure: "Drive browse is unavailable.",
});

/** Shows a project, or a new one, in a page of its own. One whose file is gone gets no path. */
export function createThreedView(path: string | undefined): ChildView {
  const current = resolveProjectFile(path);
  const view = views.create(current ? { current } : {}, madeFor(path));
  if (current) views.of(view.page).grantedPaths.add(current);
  return view;
}
