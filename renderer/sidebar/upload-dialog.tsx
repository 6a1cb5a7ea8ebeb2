import { useState } from "react";
import { Button, Icon, Notice } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { CoveringDialog } from "../documents/index.ts";
import { fillPlaceholder, type MessageKey, useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { type UploadCount, uploadFiles } from "../upload-files.ts";

/** Brings files from the computer to the user's Drive. */
export function UploadDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const store = useAppStore();
  const [busy, setBusy] = useState(false);
  const [result, setResult] = useState<UploadCount>();
  const counted = (key: MessageKey, n: number) => fillPlaceholder(t(key), "{n}", String(n));

  const upload = async () => {
    const bridge = tavri();
    if (busy || !bridge) return;
    setBusy(true);
    setResult(undefined);
    const files = (await bridge.drive.chonTep().catch(() => null)) ?? [];
    const count = await uploadFiles(store, files, null);
    setBusy(false);
    if (files.length) setResult(count);
    if (count.uploaded) {
      void bridge.toast(t("tmTaiTepLen"), counted("tmTaiLenOk", count.uploaded));
    }
  };

  return (
    <CoveringDialog
      title={t("tmTaiTepLen")}
      busy={busy}
      onClose={onClose}
      actions={
        <>
          <Button disabled={busy} onClick={onClose}>
            {t("tmHuy")}
          </Button>
          <Button look="primary" disabled={busy} onClick={upload}>
            {t(busy ? "tmDangTaiLen" : "tmChonTep")}
          </Button>
        </>
      }
    >
      <button
        type="button"
        data-autofocus
        className="upload-area"
        aria-label={t("tmKeoTep")}
        aria-disabled={busy}
        onClick={upload}
        onDragOver={event => event.preventDefault()}
        onDrop={event => {
          event.preventDefault();
          void upload();
        }}
      >
        <Icon name="upload" size={28} />
        {t(busy ? "tmDangTaiLen" : "tmKeoTep")}
      </button>
      <p className="upload-note">{t("tmHoTro")}</p>
      {result &&
        (result.failed ? (
          <Notice tone="danger">{counted("tmTaiLenLoi", result.failed)}</Notice>
        ) : (
          <Notice tone="success">{counted("tmTaiLenOk", result.uploaded)}</Notice>
        ))}
    </CoveringDialog>
  );
}
