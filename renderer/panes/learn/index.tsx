/** The Learn pane: a teacher's classes, what was assigned to them, grading and results. */
import { Notice } from "../../../ui/index.ts";
import { useAppValue } from "../../store/index.ts";
import { Loading, Problem, TabbedPane, useText } from "../common/index.ts";
import { LearnAssignmentsTab } from "./assignments/tab.tsx";
import { LearnClassesTab } from "./classes/tab.tsx";
import { LearnGradingTab } from "./grading/tab.tsx";
import { UnsavedGrades } from "./grading/unsaved.tsx";
import "./learn.css";
import { LearnResultsTab } from "./results-tab.tsx";
import { LearnProvider, useLearn } from "./state.tsx";

/**
 * The `tab` values are also what the route carries and what `showTab` receives. The first entry
 * doubles as the screen for a route tab that is not in the list, so its place matters.
 */
const learnTabList = [
  { tab: "lop", label: "learnTabClasses", Screen: LearnClassesTab },
  { tab: "bai-tap", label: "learnTabAssignments", Screen: LearnAssignmentsTab },
  { tab: "cham-bai", label: "learnTabGrading", Screen: LearnGradingTab },
  { tab: "ket-qua", label: "learnTabResults", Screen: LearnResultsTab },
] as const;

export default function LearnPane() {
  // `LearnTabs` is a component of its own because `useLearn` has to run below the provider.
  return (
    <LearnProvider waiting={<Loading />}>
      <LearnTabs />
    </LearnProvider>
  );
}

function LearnTabs() {
  const t = useText();
  const { lyDoChuaNoi, loi, napLai, showTab } = useLearn();
  // While another pane's route is current there is no Learn tab to read, so the first one stands
  // in.
  const tab = useAppValue(({ route }) => (route.name === "learn" ? route.tab : "lop"));
  const { Screen } = learnTabList.find(each => each.tab === tab) ?? learnTabList[0];
  // These belong to the frame and not to a screen, so marks that failed to save stay in view when
  // the teacher changes tabs.
  const notices = (
    <>
      {lyDoChuaNoi !== undefined && (
        <Notice tone="warning">
          {t("learnMockBanner")} {lyDoChuaNoi}
        </Notice>
      )}
      <Problem text={loi} onRetry={napLai} />
      <UnsavedGrades />
    </>
  );
  return (
    <TabbedPane
      title={t("learnTitle")}
      tabs={learnTabList}
      tab={tab}
      onTab={showTab}
      notices={notices}
    >
      <Screen />
    </TabbedPane>
  );
}
