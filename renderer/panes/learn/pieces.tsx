import { Button, Empty } from "../../../ui/index.ts";
import type { MessageKey } from "../../i18n/index.ts";
import { useText } from "../common/index.ts";
import { learnDateText } from "./formats.ts";
import type { LearnAssignment } from "./records.ts";
import { useLearn } from "./state.tsx";

/** Stands in a tab that needs something chosen in another, and leads there. */
export function ChooseFirst({ hint, tab }: { hint: MessageKey; tab: "lop" | "bai-tap" }) {
  const t = useText();
  const { showTab } = useLearn();
  const go = (
    <Button onClick={() => showTab(tab)}>
      {t(tab === "lop" ? "learnGoClasses" : "learnGoAssignments")}
    </Button>
  );
  return (
    <Empty icon={tab === "lop" ? "people" : "list"} action={go}>
      {t(hint)}
    </Empty>
  );
}

/** An assignment's lesson and when it is due. */
export function LessonLine({ baiGiao: { khoaBai, hanLuc } }: { baiGiao: LearnAssignment }) {
  const t = useText();
  return (
    <p className="pane-note">
      <code>{khoaBai}</code> ·{" "}
      {hanLuc ? `${t("learnDueLabel")}: ${learnDateText(hanLuc)}` : t("learnNoDue")}
    </p>
  );
}
