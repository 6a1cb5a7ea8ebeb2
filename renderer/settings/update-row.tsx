import { useState } from "react";
import type { UpdateCheckResult } from "../../bridge/records/index.ts";
import { Button } from "../../ui/index.ts";
import { appVersion } from "../app-version.ts";
import { tavri } from "../bridge.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import type { I18n } from "../i18n/provider.tsx";
import { SettingRow } from "./setting-row.tsx";

/** What a check for a new version has found, in a line. */
function updateLine(t: I18n["t"], result: UpdateCheckResult | undefined): string {
  const version = result?.phienBan ?? appVersion;
  switch (result?.trangThai) {
    case undefined:
    case "chua-cau-hinh":
      return `${fillPlaceholder(t("updateCurrent"), "{v}", version)} ${t("updateNoServer")}`;
    case "moi-nhat":
      return fillPlaceholder(t("updateNewest"), "{v}", version);
    case "co-ban-moi":
      return fillPlaceholder(t("updateAvailable"), "{n}", result?.phienMoi ?? "");
    default:
      return result?.message ?? "";
  }
}

export function UpdateRow() {
  const { t } = useI18n();
  const [found, setFound] = useState<{ result: UpdateCheckResult | undefined }>();
  const [checking, setChecking] = useState(false);
  const check = async () => {
    setChecking(true);
    setFound(undefined);
    try {
      setFound({ result: await tavri()?.giaoDien.kiemTraCapNhat() });
    } catch {
      // The line goes on naming the version in use.
    }
    setChecking(false);
  };
  const current = fillPlaceholder(t("updateCurrent"), "{v}", appVersion);
  return (
    <SettingRow
      title={t("updateTitle")}
      note={<span role="status">{(found && updateLine(t, found.result)) || current}</span>}
    >
      <Button disabled={checking} onClick={check}>
        {t(checking ? "updateChecking" : "updateCheck")}
      </Button>
    </SettingRow>
  );
}
