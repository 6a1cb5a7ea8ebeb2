import { lazy, type ReactNode, Suspense, useEffect, useLayoutEffect, useState } from "react";
import { classNames } from "../../ui/index.ts";
import { AppsDialog, AppWindow, TelvoMissingDialog } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { ChatPane } from "../chat/index.ts";
import { DocumentsHome, ZundaPane } from "../documents/index.ts";
import { LibraryPane } from "../library/library-pane.tsx";
import { SettingsDialog } from "../settings/settings-dialog.tsx";
import { Sidebar } from "../sidebar/sidebar.tsx";
import { type Route, useAppValue } from "../store/index.ts";
import { TitleBar } from "../title-bar/title-bar.tsx";
import { useMediaQuery } from "../use-media-query.ts";
import { Banners } from "./banners.tsx";
import "./shell.css";
import { useReturnHome } from "./use-return-home.ts";
import { useMainProcessRoutes, useShortcuts } from "./use-shell-events.ts";

const DrivePane = lazy(() => import("../panes/drive/index.tsx"));
const RillaPane = lazy(() => import("../panes/rilla/index.tsx"));
const LearnPane = lazy(() => import("../panes/learn/index.tsx"));

/** What stands beside the chat on each route; the chat has the workspace to itself on its own. */
const panes: { [R in Route["name"]]?: () => ReactNode } = {
  telvo: () => <DocumentsHome />,
  zunda: () => <ZundaPane />,
  drive: () => <DrivePane />,
  rilla: () => <RillaPane />,
  learn: () => <LearnPane />,
};

/** The window of a signed-in user. */
export function Shell() {
  const route = useAppValue(state => state.route.name);
  const returning = useReturnHome();
  const presenting = usePresenting(route);
  const rail = useRail();
  useMainProcessRoutes();
  useShortcuts();
  useDocumentViews((route === "telvo" || route === "zunda") && !returning);

  return (
    <div className={classNames("shell", presenting && "shell-presenting")}>
      <TitleBar />
      <Banners />
      <div className={classNames("workspace", returning && "workspace-returning")}>
        <Sidebar />
        <main className="panes">
          {route === "library" ? (
            <LibraryPane />
          ) : (
            <Panes
              route={route}
              collapsed={rail.collapsed && !returning}
              onToggleRail={rail.toggle}
            />
          )}
        </main>
      </div>
      <Dialogs />
    </div>
  );
}

/** The pane of the route and the chat, which keeps its state while panes come and go. */
function Panes({
  route,
  collapsed,
  onToggleRail,
}: {
  route: Route["name"];
  collapsed: boolean;
  onToggleRail: () => void;
}) {
  const pane = panes[route]?.();
  const rail = !!pane;
  return (
    <>
      {pane && (
        <div className="pane-column">
          <Suspense>{pane}</Suspense>
        </div>
      )}
      <div
        key="chat"
        className={classNames(
          "chat-column",
          rail && "chat-rail",
          rail && collapsed && "chat-rail-collapsed",
        )}
      >
        <ChatPane sideRail={rail} railGon={collapsed} onToggleRail={onToggleRail} />
      </div>
    </>
  );
}

function Dialogs() {
  const settings = useAppValue(state => state.settingsOpen);
  const appId = useAppValue(state => state.windowAppId);
  const apps = useAppValue(state => state.manageApps);
  const telvoMissing = useAppValue(state => state.telvoMissing);
  return (
    <>
      {settings && <SettingsDialog />}
      {appId && <AppWindow appId={appId} />}
      {apps && <AppsDialog />}
      {telvoMissing && <TelvoMissingDialog />}
    </>
  );
}

/**
 * Whether the chat beside a pane is folded. Where there is no room for both, `shell.css` shows one of them: the
 * pane, until the reader opens the chat, and again with the next way to a pane.
 */
function useRail() {
  const isNarrow = useMediaQuery("(max-width: 45rem)");
  const route = useAppValue(state => state.route);
  const [folded, setFolded] = useState(false);
  const [chatOver, setChatOver] = useState<Route>();
  const collapsed = isNarrow ? chatOver !== route : folded;
  return {
    collapsed,
    toggle() {
      if (isNarrow) setChatOver(collapsed ? route : undefined);
      else setFolded(!folded);
    },
  };
}

/** The 3D view has asked for the whole window; it loses it with its pane. */
function usePresenting(route: Route["name"]): boolean {
  const [presenting, setPresenting] = useState(false);
  useEffect(() => tavri()?.zunda.onPresenting(setPresenting), []);
  useEffect(() => {
    if (route !== "zunda") setPresenting(false);
  }, [route]);
  return presenting;
}

/** Lets the documents' own views show, or hides them before the page is drawn without their place. */
function useDocumentViews(shown: boolean): void {
  useLayoutEffect(() => tavri()?.docTabs.anTaiLieu(!shown, "ve-trang-chu"), [shown]);
}
