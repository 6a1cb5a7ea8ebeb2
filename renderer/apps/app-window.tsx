/*
 * Shows one catalogue app in a dialog, either as an embedded page or as a note with the reason why
 * not. The app's address and the kind of session decide between the two. An embedded page first
 * waits for its partition name, then moves from loading to ready or failed, and a retry begins the
 * loading again.
 */
import { useEffect, useState } from "react";
import { Button, Empty, IconButton, Spinner } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { CoveringDialog } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { AppLogo } from "./app-logo.tsx";
import { appTitle, appWebviewUrl, canEmbedApp, findCatalogueApp } from "./catalogue.ts";

/** Shows an app of the signed-in site, or says why it opens only in the browser. */
export function AppWindow({ appId }: { appId: string }) {
  const { t, lang } = useI18n();
  const { dispatch } = useAppStore();
  const auth = useAppValue(state => state.auth);
  const app = findCatalogueApp(appId);
  // Without a site, an app known by a path has no address, while one with a full address keeps it.
  const url = app && appWebviewUrl(app, auth?.siteUrl ?? "");
  const embedded = !!app && canEmbedApp(url, auth?.kind, app.comingSoon);
  const close = () => dispatch({ type: "windowOpen" });
  const openInBrowser = url && (
    <Button icon="external" onClick={() => tavri()?.openExternal(url)}>
      {t("openInBrowser")}
    </Button>
  );
  // The order matters: an app that is still to come says so even on a demo site.
  const reason = app?.comingSoon
    ? "comingSoon"
    : auth?.kind === "demo"
      ? "demoSite"
      : "embedOffHint";

  // The browser button is in the tools whenever there is an address. The note repeats it only for
  // apps with a full address of their own, so for `drive` but not for `learn`, which has a path.
  return (
    <CoveringDialog
      className={embedded ? "app-window app-window-site" : "app-window"}
      title={app ? appTitle(app, lang) : appId}
      picture={app && <AppLogo app={app} size={28} />}
      tools={
        <>
          {openInBrowser}
          <IconButton icon="close" label={t("close")} onClick={close} />
        </>
      }
      onClose={close}
    >
      {embedded && url ? (
        <EmbeddedSite key={url} url={url} />
      ) : (
        <Empty
          title={t(reason)}
          action={
            !app?.comingSoon && /^https?:/i.test(app?.urlOrScheme ?? "") ? openInBrowser : undefined
          }
        >
          {url}
        </Empty>
      )}
    </CoveringDialog>
  );
}

/** Long enough for a slow school network. */
const patience = 30_000;

/** A page of the maker's sites. What goes wrong in it never shows to this page, only that nothing came. */
function EmbeddedSite({ url }: { url: string }) {
  // The caller keys this component by address, so another address starts with fresh state.
  const { t } = useI18n();
  const [partition, setPartition] = useState<string | null>(null);
  // Serves as the frame's key: a new number makes React replace the frame, which loads the page
  // anew.
  const [attempt, setAttempt] = useState(0);
  const [load, setLoad] = useState<"loading" | "ready" | "failed">("loading");

  useEffect(() => {
    // Keeps an answer that comes after unmounting from setting state.
    let shown = true;
    tavri()
      ?.sitePartition()
      .then(
        found => shown && setPartition(found),
        () => {},
      );
    return () => {
      shown = false;
    };
  }, []);
  useEffect(() => {
    // The clock starts only once the partition is known, because no frame exists before that.
    // Leaving the loading state clears the timer.
    if (load !== "loading" || !partition) return;
    // The frame stays mounted but hidden after a failure, so a page that loads late still replaces
    // the warning.
    const timer = setTimeout(() => setLoad("failed"), patience);
    return () => clearTimeout(timer);
  }, [load, partition]);

  return (
    <div className="app-site">
      {partition && (
        <iframe
          key={attempt}
          name={partition}
          title={url}
          src={url}
          sandbox="allow-scripts allow-same-origin allow-forms"
          hidden={load !== "ready"}
          onLoad={() => setLoad("ready")}
        />
      )}
      {load === "loading" && (
        <p className="app-site-note">
          <Spinner label={t("loading")} /> {t("loading")}
        </p>
      )}
      {load === "failed" && (
        <Empty
          icon="warning"
          title={t("loadFailed")}
          action={
            <Button
              onClick={() => {
                // Both are needed: the state restarts the timer, and the new key restarts the
                // page.
                setLoad("loading");
                setAttempt(attempt + 1);
              }}
            >
              {t("retry")}
            </Button>
          }
        />
      )}
    </div>
  );
}
