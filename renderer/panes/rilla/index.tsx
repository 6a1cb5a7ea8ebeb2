/** The pane of the notes site: notes, tasks, messages, forum, check-in and leave, groups and settings. */
import { Empty, Notice } from "../../../ui/index.ts";
import { type RillaTab, useAppValue } from "../../store/index.ts";
import { Loading, Problem, TabbedPane, useText } from "../common/index.ts";
import { RillaOverview } from "./overview/overview.tsx";
import "./rilla.css";
import { CheckinScreen } from "./screens/check-in.tsx";
import { JoinButton } from "./screens/connection.tsx";
import { ForumScreen } from "./screens/forum.tsx";
import { GroupsScreen } from "./screens/groups.tsx";
import { MessagesScreen } from "./screens/messages.tsx";
import { NotesScreen } from "./screens/notes.tsx";
import { RillaSettingsScreen } from "./screens/settings.tsx";
import { TaskBoard } from "./screens/task-board.tsx";
import { RillaProvider, useRilla } from "./state.tsx";

/**
 * The order matters: `TabContent` falls back to the first entry for a tab it does not find, so the
 * overview must stay at the head.
 */
const rillaTabList = [
  { tab: "tong-quan", label: "rillaTabOverview", Screen: RillaOverview },
  { tab: "ghi-chu", label: "rillaTabNotes", Screen: NotesScreen },
  { tab: "viec", label: "rillaTabTasks", Screen: TaskBoard },
  { tab: "tin-nhan", label: "rillaTabMessages", Screen: MessagesScreen },
  { tab: "dien-dan", label: "rillaTabForum", Screen: ForumScreen },
  { tab: "diem-danh", label: "rillaTabCheckin", Screen: CheckinScreen },
  { tab: "nhom", label: "rillaTabGroups", Screen: GroupsScreen },
  { tab: "cai-dat", label: "rillaTabSettings", Screen: RillaSettingsScreen },
] as const;

/**
 * `RillaTabs` is a component of its own because it calls `useRilla`, which has to run beneath the
 * provider.
 */
export default function RillaPane() {
  return (
    <RillaProvider>
      <RillaTabs />
    </RillaProvider>
  );
}

function RillaTabs() {
  const t = useText();
  const rilla = useRilla();
  const { choPhien, error, connected, isAway, reload, showTab, unsavedNotes, saveNote } = rilla;
  // While the route names another pane, the overview counts as the chosen tab.
  const tab = useAppValue(({ route }) => (route.name === "rilla" ? route.tab : "tong-quan"));
  // The notice with the join button is for the overview alone, since the other tabs get that
  // button from `TabContent` in place of their screen. In all other cases the error is shown
  // plainly, and a retry is offered only when `isAway` or `isBehind` is set.
  const problem =
    !choPhien && !connected && !isAway && tab === "tong-quan" ? (
      <Notice tone="warning" action={<JoinButton small />}>
        <p>{t("rillaNotConnectedHint")}</p>
        {error && <p className="pane-danger">{error}</p>}
      </Notice>
    ) : (
      <Problem text={error} onRetry={isAway || rilla.isBehind ? reload : undefined} />
    );
  // Each unsaved note gets its own line, and its retry hands back the `before` kept with it, so
  // that the save can still tell what was changed here from what was changed elsewhere.
  const notices = (
    <>
      {problem}
      {Array.from(unsavedNotes.values(), ({ note, before }) => (
        <Problem
          key={note.name}
          text={t("rillaNoteNotSaved", { ten: note.title })}
          onRetry={() => saveNote(note, before)}
        />
      ))}
    </>
  );
  return (
    <TabbedPane
      title={t("rillaTitle")}
      tabs={rillaTabList}
      tab={tab}
      onTab={showTab}
      notices={notices}
    >
      <TabContent tab={tab} />
    </TabbedPane>
  );
}

/**
 * The order of the checks decides what is seen: first waiting, then the connected screens, then
 * the cases without a connection. An error ends the waiting, because the notices above already
 * tell of it.
 */
function TabContent({ tab }: { tab: RillaTab }) {
  const t = useText();
  const { choPhien, connected, isAway, isLoaded, error } = useRilla();
  const { Screen } = rillaTabList.find(each => each.tab === tab) ?? rillaTabList[0];
  if (choPhien || (connected && !isLoaded && !error))
    return <Loading text={t("rillaConnectBusy")} />;
  // Empty screens would say that there is nothing, when nothing could be read.
  if (connected) return isLoaded || tab === "cai-dat" ? <Screen /> : null;
  // The overview is shown even without a connection, as its calendar needs no site to give lunar
  // dates.
  if (tab === "tong-quan") return <Screen />;
  // No join button here: the notices above offer a reload instead.
  if (isAway) return null;
  return (
    <Empty icon="lock" action={<JoinButton />}>
      {t("rillaNotConnectedHint")}
    </Empty>
  );
}
