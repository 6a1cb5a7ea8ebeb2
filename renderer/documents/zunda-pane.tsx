import { useEffect, useRef } from "react";
import type { DocTabInfo } from "../../bridge/records/index.ts";
import { screenOf } from "../../main/common/file-types.ts";
import { tavri } from "../bridge.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { CrashedCard } from "./crashed-card.tsx";
import "./documents.css";
import { useHostBox } from "./host-box.ts";
import { openZundaTab } from "./open-zunda-tab.ts";
import { useDocTabs } from "./use-doc-tabs.ts";

/** The place of the 3D view. While it shows there is always a model open. */
export function ZundaPane() {
  const tabs = useDocTabs();
  const leaving = useAppValue(state => state.veTrangChu);
  const active = tabs.find(tab => tab.active && screenOf(tab.kind) === "zunda");
  const crashed = active?.dead === "crash";
  const box = useHostBox(!!active && !crashed && !leaving);

  useModelInFront(tabs);

  return (
    <section className="documents" aria-label="Zunda">
      {active && crashed ? (
        <CrashedCard tab={active} />
      ) : (
        <div ref={box} className="documents-host" />
      )}
    </section>
  );
}

/** Keeps a model in front, and gives way to the office screen when a document comes before it. */
function useModelInFront(tabs: DocTabInfo[]): void {
  const { dispatch } = useAppStore();
  // Signing out, from the settings, closes the last model for good.
  const inSettings = useAppValue(state => state.settingsOpen);
  const opened = useRef(false);
  const shown = useRef<string>(undefined);

  useEffect(() => {
    const models = tabs.filter(tab => screenOf(tab.kind) === "zunda");
    const front = tabs.find(tab => tab.active);
    const last = models.at(-1);
    if (last) opened.current = false;
    if (front && screenOf(front.kind) === "zunda") {
      shown.current = front.id;
    } else if (front?.closable && models.some(({ id }) => id === shown.current)) {
      dispatch({ type: "route", route: { name: "telvo" } });
    } else if (last) {
      void tavri()?.docTabs.activate(last.id);
    } else if (!opened.current && !inSettings) {
      opened.current = true;
      openZundaTab().catch(() => {});
    }
  }, [tabs, inSettings, dispatch]);
}
