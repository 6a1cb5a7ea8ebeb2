import { useEffect, useLayoutEffect, useState } from "react";
import type { DocumentKind } from "../../bridge/records/index.ts";
import { afterMenu, Icon, MenuButton, MenuItem } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { FileIcon, newFileKinds, oneAtATime } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { NewFileDialog } from "./new-file-dialog.tsx";
import { UploadDialog } from "./upload-dialog.tsx";

/** Tells the rest of the page that the menu lies above it. */
const openClass = "tm-menu-mo";

/** Whether a document was typed in when the menu opened. */
let wasInDocument = false;

/** Whoever has chosen nothing in the end types on where she was. */
function goBack() {
  if (wasInDocument) window.blur();
}

function showMenu(open: boolean) {
  if (open) wasInDocument = !document.hasFocus();
  document.body.classList.toggle(openClass, open);
  tavri()?.docTabs.anTaiLieu(open, "menu-tao-moi");
}

const pickDocuments = oneAtATime(() => tavri()?.docTabs.pick());

/** Opens a document, begins one, or brings files to Drive. */
export function NewMenu() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const [dialog, setDialog] = useState<DocumentKind | "upload">();
  const close = () => setDialog(undefined);
  useLayoutEffect(() => (dialog ? goBack : undefined), [dialog]);
  useEffect(
    () => () => {
      if (document.body.classList.contains(openClass)) showMenu(false);
    },
    [],
  );

  return (
    <>
      <MenuButton
        label={t("tmTaoMoi")}
        className="button new-button"
        face={<Icon name="plus" />}
        onOpenChange={showMenu}
      >
        <MenuItem icon="folder" onClick={() => afterMenu(() => pickDocuments().then(goBack))}>
          {t("tmMoTuMay")}
        </MenuItem>
        <MenuItem icon="upload" onClick={() => setDialog("upload")}>
          {t("tmTaiTepLen")}
        </MenuItem>
        <MenuItem icon="plus" onClick={() => setDialog("docs")}>
          {t("tmTaoFileMoi")}
        </MenuItem>
        <hr className="menu-separator" />
        {newFileKinds.map(({ kind, tenKey, duoi }) => (
          <MenuItem key={kind} note={`.${duoi}`} onClick={() => setDialog(kind)}>
            <FileIcon kind={kind} className="new-menu-icon" />
            {t(tenKey)}
          </MenuItem>
        ))}
      </MenuButton>
      {dialog === "upload" && <UploadDialog onClose={close} />}
      {dialog && dialog !== "upload" && (
        <NewFileDialog
          initialKind={dialog}
          onClose={close}
          onShowOffice={() => dispatch({ type: "route", route: { name: "telvo" } })}
        />
      )}
    </>
  );
}
