/*
 * Draws the tiles that open a new blank document, in the order of `docKinds`. On mounting it asks
 * the main process once whether the sheets sidecar is missing, and the answer changes only the
 * note under the sheets tile, which can still be pressed.
 */
import { useEffect, useState } from "react";
import type { DocumentKind } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { FileIcon } from "./file-icon.tsx";
import { docKinds } from "./kinds.ts";
import { oneAtATime } from "./one-at-a-time.ts";

/**
 * Made once outside the component, so all tiles share one guard: while a sheet is being opened, a
 * press on slides is ignored too.
 */
const openBlank = oneAtATime((kind: DocumentKind) => tavri()?.docTabs.open(kind));

/** One tile for each kind of new document. */
export function CreateSection() {
  const { t } = useI18n();
  // Starts as false and stays so when the question fails, which leaves the usual note in place.
  const [sheetsMissing, setSheetsMissing] = useState(false);
  useEffect(() => {
    tavri()
      ?.docTabs.sheetsSidecarMissing()
      .then(setSheetsMissing, () => {});
  }, []);
  return (
    <section className="documents-section">
      <h2>{t("dmTaoTepMoi")}</h2>
      <div className="create-tiles">
        {docKinds.map(({ kind, nameKey, subKey, newKey }) => (
          <button
            key={kind}
            type="button"
            className="create-tile"
            title={t(newKey)}
            onClick={() => openBlank(kind)}
          >
            <FileIcon kind={kind} />
            <span className="create-name">{t(nameKey)}</span>
            <span className="create-note">
              {t(kind === "sheets" && sheetsMissing ? "dmSheetsNoSidecar" : subKey)}
            </span>
          </button>
        ))}
      </div>
    </section>
  );
}
