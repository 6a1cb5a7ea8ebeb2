import { useI18n } from "../i18n/index.ts";
import { AppsTray } from "./apps-tray.tsx";
import { NewMenu } from "./new-menu.tsx";
import { OpenFilesRail } from "./open-files-rail.tsx";
import "./sidebar.css";
import { SidebarClock } from "./sidebar-clock.tsx";
import { UserCard } from "./user-card.tsx";

/** The narrow column at the window's left: new and open documents, the apps, the account. */
export function Sidebar() {
  const { t } = useI18n();
  return (
    <nav
      className="sidebar"
      aria-label={t("sidebarLabel")}
      // Beside its buttons a press leaves the keyboard where it is.
      onMouseDown={event => (event.target as Element).closest("button") || event.preventDefault()}
    >
      <div className="sidebar-files">
        <NewMenu />
        <OpenFilesRail />
      </div>
      <SidebarClock />
      <AppsTray />
      <UserCard />
    </nav>
  );
}
