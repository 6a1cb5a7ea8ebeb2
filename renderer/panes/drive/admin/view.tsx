/*
 * Frames the drive's administration: a search on top, and below it the tabs with the screen of the
 * chosen one. Whether the user is an administrator is worked out here and handed to the screen,
 * which hides or disables its buttons by it. The chosen tab and the search text are local, so they
 * start afresh when the view is opened again.
 */
import { useState } from "react";
import { Notice, SearchField } from "../../../../ui/index.ts";
import { Form, TabbedPane, useText } from "../../common/index.ts";
import { useDrive } from "../state.tsx";
import { DriveAdminAudit } from "./audit.tsx";
import { DriveAdminGroups, DriveAdminUsers } from "./directory.tsx";
import { DriveAdminPolicy } from "./policy.tsx";
import { DriveAdminStorage } from "./storage.tsx";

/**
 * The first entry is also the fallback for an unknown tab. Screens that take no `isAdmin` are
 * given it all the same and ignore it.
 */
const driveAdminTabs = [
  { tab: "nguoi-dung", label: "drAdmUsers", Screen: DriveAdminUsers },
  { tab: "nhom", label: "drAdmGroups", Screen: DriveAdminGroups },
  { tab: "luu-tru", label: "drAdmStorage", Screen: DriveAdminStorage },
  { tab: "chinh-sach", label: "drAdmPolicy", Screen: DriveAdminPolicy },
  { tab: "nhat-ky", label: "drAdmAudit", Screen: DriveAdminAudit },
] as const;

/** The workspace's people, groups, storage, policy and log. Only an administrator changes them. */
export function DriveAdminView() {
  const t = useText();
  const { ready, timTrongKho } = useDrive();
  const [tab, setTab] = useState<string>("nguoi-dung");
  const [text, setText] = useState("");
  // This is false as well while `ready` is missing, so the read-only notice shows until the role
  // is known.
  const isAdmin = ready?.toi.vaiTro === "quan-tri";
  const { Screen } = driveAdminTabs.find(each => each.tab === tab) ?? driveAdminTabs[0];
  return (
    <>
      <header className="drive-top">
        <h2>{t("drAdminTitle")}</h2>
        <Form onSend={() => text.trim() && timTrongKho(text.trim())}>
          <SearchField
            label={t("drSearchPlaceholder")}
            value={text}
            onChange={event => setText(event.target.value)}
          />
        </Form>
      </header>
      <div className="drive-split">
        <TabbedPane
          title={t("drAdminTitle")}
          tabs={driveAdminTabs}
          tab={tab}
          onTab={setTab}
          notices={!isAdmin && <Notice>{t("drAdminReadOnly")}</Notice>}
        >
          <Screen isAdmin={isAdmin} />
        </TabbedPane>
      </div>
    </>
  );
}
