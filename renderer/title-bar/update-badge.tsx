/*
 * Shows one badge for the state of an update: an error, a download with its percentage, or a
 * version that waits for a restart. The state is asked for once on mounting and then kept up to
 * date by two subscriptions.
 */
import { useEffect, useState } from "react";
import type { UpdateBanner } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";

/** How a new version of the application is getting on; nothing when there is none. */
export function UpdateBadge() {
  const { t } = useI18n();
  const [banner, setBanner] = useState<UpdateBanner>({ trang: "an" });
  // Progress comes by its own event and is used while the banner's phanTram is 0 or absent.
  const [percent, setPercent] = useState(0);

  useEffect(() => {
    const giaoDien = tavri()?.giaoDien;
    if (!giaoDien) return;
    // Subscribed before the present state is asked for, so a change during that request is not
    // missed.
    const unsubscribe = [giaoDien.onTienDoCapNhat(setPercent), giaoDien.onTrangCapNhat(setBanner)];
    giaoDien.trangCapNhat().then(setBanner, () => {});
    return () => {
      for (const end of unsubscribe) end();
    };
  }, []);

  if (banner.trang === "an") return null;
  if (banner.trang === "loi") {
    return (
      <span role="status" className="badge badge-danger update-badge" title={banner.message}>
        {banner.message}
      </span>
    );
  }
  // Also the tooltip while downloading, when the badge itself shows the percentage.
  const waiting = fillPlaceholder(t("updateWillInstallOnRestart"), "{n}", banner.phienMoi);
  return (
    <span role="status" className="badge badge-accent update-badge" title={waiting}>
      {banner.trang === "dang-tai"
        ? fillPlaceholder(t("updateDownloading"), "{n}", String(banner.phanTram || percent))
        : waiting}
    </span>
  );
}
