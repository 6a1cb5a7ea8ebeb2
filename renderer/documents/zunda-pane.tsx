import { useEffect, useRef } from "react";
import { tavri } from "../bridge.ts";
import { useAppValue } from "../store/index.ts";
import { CrashedCard } from "./crashed-card.tsx";
import "./documents.css";
import { useHostBox } from "./host-box.ts";
import { openZundaTab } from "./open-zunda-tab.ts";
import { useDocTabs } from "./use-doc-tabs.ts";

/** The place of the 3D view. While it shows there is always a model open. */
export function ZundaPane() {
  const tabs = useDocTabs();
  const leaving = useAppValue(state => state.veTrangChu);
  const active = tabs.find(tab => tab.active && tab.kind === "threed");
  const crashed = active?.dead === "crash";
  const box = useHostBox(!!active && !crashed && !leaving);

  const opened = useRef(false);
  useEffect(() => {
    const models = tabs.filter(tab => tab.kind === "threed");
    const last = models.at(-1);
    if (last) {
      opened.current = false;
      if (!models.some(tab => tab.active)) void tavri()?.docTabs.activate(last.id);
    } else if (!opened.current) {
      opened.current = true;
      openZundaTab().catch(() => {});
    }
  }, [tabs]);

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
