import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";

/** How many files have reached Drive while others are still on their way; nothing when none is. */
export function UploadBadge() {
  const { t } = useI18n();
  const uploads = useAppValue(state => state.uploads);
  if (!uploads.some(({ state }) => state === "cho")) return null;
  const done = uploads.filter(({ state }) => state === "xong").length;
  const text = fillPlaceholder(t("drUploading"), "{xong}", String(done));
  return (
    <span role="status" className="badge badge-accent update-badge">
      {fillPlaceholder(text, "{tong}", String(uploads.length))}
    </span>
  );
}
