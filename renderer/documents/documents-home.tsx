/*
 * Chooses what the documents pane shows: the home with its tiles and recent files, the card of a
 * crashed document, or an empty box that the document's own view covers.
 */
import { screenOf } from "../../main/common/file-types.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";
import { CrashedCard } from "./crashed-card.tsx";
import { CreateSection } from "./create-section.tsx";
import "./documents.css";
import { useHostBox } from "./host-box.ts";
import { RecentSection } from "./recent-section.tsx";
import { useDocTabs } from "./use-doc-tabs.ts";

/** The place of the open document; without one, where documents are begun and found again. */
export function DocumentsHome() {
  const { t } = useI18n();
  const tabs = useDocTabs();
  const leaving = useAppValue(state => state.veTrangChu);
  // Tabs that belong to another screen, such as 3D ones, count as no document here even when
  // active.
  const document = tabs.find(
    tab => tab.active && tab.id !== "home" && screenOf(tab.kind) === "telvo",
  );
  const crashed = document?.dead === "crash";
  // While the user is leaving, the box stays in the page but the main process is told there is
  // none, so the view does not cover what comes next.
  const box = useHostBox(!!document && !crashed && !leaving);

  return (
    <section className="documents" aria-label={t("dmPaneLabel")}>
      {!document ? (
        <div className="documents-home scroll">
          <div className="documents-page">
            <CreateSection />
            <RecentSection tabs={tabs} />
          </div>
        </div>
      ) : crashed ? (
        <CrashedCard tab={document} chip />
      ) : (
        <div ref={box} className="documents-host" />
      )}
    </section>
  );
}
