/*
 * Draws the card for a tab whose editor crashed, with a way to reload it or to close it. Both go
 * to the main process over the bridge with the tab's id, and the card keeps no state of its own.
 * DocumentsHome shows it for as long as the tab's `dead` is "crash", so a press does not take the
 * card away by itself.
 */
import type { DocTabInfo } from "../../bridge/records/index.ts";
import { Button } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import { FileIcon } from "./file-icon.tsx";

/** The kinds of document whose unsaved work has a recovery copy. */
const keepsCopy = new Set<DocTabInfo["kind"]>(["docs", "sheets", "slides"]);

/** Stands in the place of a document whose editor has ended by itself. */
export function CrashedCard({ tab, chip = false }: { tab: DocTabInfo; chip?: boolean }) {
  const { t } = useI18n();
  // Shared by the chip and the primary button, so leaving out the chip takes away no action.
  // Without a bridge a press does nothing.
  const reload = () => tavri()?.docTabs.reload(tab.id);
  return (
    <div className="crashed">
      <div className="crashed-card" role="alert">
        {chip && (
          <button
            type="button"
            className="crashed-chip"
            title={fillPlaceholder(t("dmTabDead"), "{ten}", tab.title)}
            onClick={reload}
          >
            <FileIcon ten={tab.title} kind={tab.kind} />
            <span>{tab.title}</span>
          </button>
        )}
        <h2>{t("dmDeadTitle")}</h2>
        <p>
          {fillPlaceholder(
            t(keepsCopy.has(tab.kind) ? "dmDeadBody" : "dmDeadBodyNoCopy"),
            "{ten}",
            tab.title,
          )}
        </p>
        <div className="crashed-actions">
          <Button look="primary" icon="refresh" onClick={reload}>
            {t("dmReloadTab")}
          </Button>
          <Button onClick={() => tavri()?.docTabs.close(tab.id)}>{t("dmCloseTabBtn")}</Button>
        </div>
      </div>
    </div>
  );
}
