/*
 * Decides what the Drive pane shows from the status in the shared state. Until a status has come
 * there is a loading sign; a status that is not ready leads to `NotReady`, with a way to retry or
 * sign in. Once ready, the navigation stands beside the view of the chosen tab, and the dialog
 * host is mounted next to them, so a dialog can be opened from any tab.
 */
import type { ReactNode } from "react";
import type { DriveStatus, DriveUsage } from "../../../bridge/records/work.ts";
import { Button, Empty, Icon, Meter } from "../../../ui/index.ts";
import { Logo } from "../../apps/index.ts";
import { useAppStore } from "../../store/index.ts";
import { Loading, useText } from "../common/index.ts";
import { DriveAdminView } from "./admin/view.tsx";
import { DriveBrowser } from "./browser/browser.tsx";
import { DriveDialogHost } from "./dialogs/host.tsx";
import "./drive.css";
import { driveStorageLine } from "./formats.ts";
import { OskelInvitesView } from "./invitations.tsx";
import { useDrive } from "./state.tsx";
import { type DriveTab, driveTabs } from "./tabs.ts";
import { DriveTrashView } from "./trash.tsx";

const brand = "KORVO Drive";

/** The other tabs share the browser, which keeps its order and its look between them. */
const views: { [T in DriveTab]?: ReactNode } = {
  "thung-rac": <DriveTrashView />,
  oskel: <OskelInvitesView />,
  "quan-tri": <DriveAdminView />,
};

/** The tabs beside the view of the chosen one, or why Drive cannot be used. */
export function DriveShell() {
  const { trangThai, tab } = useDrive();
  if (!trangThai?.san) {
    return (
      <div className="pane drive-waiting" aria-busy={!trangThai}>
        {trangThai ? <NotReady status={trangThai} /> : <Loading />}
      </div>
    );
  }
  // Five tabs have no entry in `views` and fall through to the one `DriveBrowser`. It stays
  // mounted when the user moves among them, while going to the trash, the invitations or the
  // administration unmounts it.
  return (
    <div className="pane drive">
      <DriveNav usage={trangThai.dungLuong} />
      <section className="drive-view" aria-label={brand}>
        {views[tab] ?? <DriveBrowser />}
      </section>
      <DriveDialogHost />
    </div>
  );
}

/**
 * Two reasons are failures that a new attempt may cure, so they offer `napLai`; a status that then
 * comes back ready makes `DriveShell` swap this for the pane. Any other reason leads to the
 * settings.
 */
function NotReady({ status: { lyDo, thongDiep } }: { status: DriveStatus & { san: false } }) {
  const t = useText();
  const { napLai } = useDrive();
  const { dispatch } = useAppStore();
  if (lyDo === "ve-loi" || lyDo === "vao-loi") {
    const retry = (
      <Button look="primary" onClick={napLai}>
        {t("drTryAgain")}
      </Button>
    );
    // A message from the status replaces both texts. Without one, "vao-loi" adds the hint about
    // the web to the network text.
    return (
      <Empty icon="offline" title={t("drTicketFailTitle")} action={retry}>
        {thongDiep || t("drLoiMang")} {!thongDiep && lyDo === "vao-loi" && t("drMustUseWeb")}
      </Empty>
    );
  }
  const signIn = (
    <Button look="primary" onClick={() => dispatch({ type: "settingsOpen", open: true })}>
      {t("drSignInAgain")}
    </Button>
  );
  return (
    <Empty icon="lock" title={t("drNotSignedInTitle")} action={signIn}>
      {thongDiep || t(lyDo === "demo" ? "drNeedAccount" : "drNotSignedInBody")}
    </Empty>
  );
}

/**
 * The navigation follows the key order of `driveTabs`. The administration tab gets no button here.
 */
const listedTabs = (Object.keys(driveTabs) as DriveTab[]).filter(tab => tab !== "quan-tri");

function DriveNav({ usage }: { usage: DriveUsage }) {
  const t = useText();
  const { tab, datTab, moHopThoai } = useDrive();
  // Figures that could not be read come as zeros.
  const storageLine = usage.tong || usage.hanMuc ? driveStorageLine(usage, t) : "—";
  // Leaves the tab alone when it is already "kho", since `datTab` would go back to the top and
  // drop the open folder and the search.
  const newFolder = () => {
    if (tab !== "kho") datTab("kho");
    moHopThoai({ loai: "thu-muc-moi" });
  };
  // The meter's share is used space over quota: 5 GB of 20 GB gives 0.25. A quota of zero gives 0
  // instead of a division by zero.
  return (
    <nav className="drive-nav" aria-label={brand}>
      <p className="drive-brand">
        <Logo name="drive" size={28} />
        <strong className="drive-wide">{brand}</strong>
      </p>
      <Button look="primary" icon="plus" title={t("drNewFolderTitle")} onClick={newFolder}>
        <span className="drive-wide">{t("drNew")}</span>
      </Button>
      {listedTabs.map(each => (
        <button
          key={each}
          type="button"
          className="pane-item"
          title={t(driveTabs[each].label)}
          aria-current={each === tab ? "page" : undefined}
          onClick={() => datTab(each)}
        >
          <Icon name={driveTabs[each].icon} />
          <span className="drive-wide">{t(driveTabs[each].label)}</span>
        </button>
      ))}
      <div className="drive-storage" title={storageLine}>
        <strong className="drive-wide">{t("drStorage")}</strong>
        <Meter label={t("drStorage")} share={usage.hanMuc ? usage.tong / usage.hanMuc : 0} />
        <span className="drive-wide">{storageLine}</span>
      </div>
    </nav>
  );
}
