import { useId, useState } from "react";
import type { DocumentKind } from "../../bridge/records/index.ts";
import { Button, TextField } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { CoveringDialog, FileIcon, newFileKinds } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";

export interface NewFileDialogProps {
  initialKind: DocumentKind;
  onClose: () => void;
  onShowOffice: () => void;
}

/** Asks for the name and kind of a new file, and makes it. */
export function NewFileDialog({ initialKind, onClose, onShowOffice }: NewFileDialogProps) {
  const { t } = useI18n();
  const id = useId();
  const [name, setName] = useState("");
  const [kind, setKind] = useState(initialKind);
  const [busy, setBusy] = useState(false);

  const create = async () => {
    if (busy) return;
    setBusy(true);
    // The main process has told the user when nothing could be made.
    await tavri()
      ?.docTabs.moi(kind, name.trim() || undefined)
      .catch(() => null);
    onShowOffice();
    onClose();
  };

  return (
    <CoveringDialog
      className="new-file-dialog"
      title={t("tmTaoFileMoi")}
      busy={busy}
      onClose={onClose}
      actions={
        <>
          <Button disabled={busy} onClick={onClose}>
            {t("tmHuy")}
          </Button>
          <Button look="primary" type="submit" form={id} disabled={busy}>
            {t(busy ? "tmDangTao" : "tmTao")}
          </Button>
        </>
      }
    >
      <form
        id={id}
        className="new-file"
        onSubmit={event => {
          event.preventDefault();
          void create();
        }}
      >
        <TextField
          data-autofocus
          label={t("tmTenTep")}
          placeholder={t("tmTenTepGoiY")}
          value={name}
          disabled={busy}
          onChange={event => setName(event.target.value)}
        />
        <fieldset className="new-file-kinds" aria-label={t("tmChonDinhDang")} disabled={busy}>
          {newFileKinds.map(({ kind: value, tenKey, duoi }) => (
            <label key={value} className="new-file-kind">
              <input
                type="radio"
                name={id}
                checked={kind === value}
                onChange={() => setKind(value)}
              />
              <FileIcon kind={value} />
              <span>{t(tenKey)}</span>
              <span className="new-file-note">.{duoi}</span>
            </label>
          ))}
        </fieldset>
      </form>
    </CoveringDialog>
  );
}
