/*
 * Draws one assignment summary as a card with a status badge, the due time, a bar for each score
 * and four figures. It relies on the scores being in ascending order: the first is the lowest, the
 * last the highest, and the bars rise from left to right. Without scores a line of text replaces
 * the chart and says whether reading failed or no marks exist yet.
 */
import { Badge } from "../../../../ui/index.ts";
import { Card, Stat, useText } from "../../common/index.ts";
import { learnDateText } from "../formats.ts";
import { scoreText } from "../grading/score.ts";
import { type AssignmentSummary, assignmentStatus, average, barHeight } from "./figures.ts";

/** One assignment with its scores, from the lowest to the highest. */
export function LearnAssignmentCard({ summary }: { summary: AssignmentSummary }) {
  const t = useText();
  const { baiGiao, tomTat, diem, hasFailed } = summary;
  const { tone, text } = assignmentStatus(summary, t);
  // Scores of 5 and 8 give bars of 50% and 80%. After a failed reading the submitted figure is a
  // dash, because the filled-in counts would read 0/0.
  return (
    <Card
      className="learn-assignment"
      title={baiGiao.tieuDe}
      tools={<Badge tone={tone}>{text}</Badge>}
    >
      <p className="pane-note">
        {baiGiao.hanLuc
          ? `${t("learnDueLabel")} ${learnDateText(baiGiao.hanLuc)}`
          : t("learnNoDue")}
      </p>
      {diem.length === 0 ? (
        <p className={`learn-no-chart ${hasFailed ? "pane-danger" : "pane-note"}`}>
          {t(hasFailed ? "learnSubmissionsLoadFailed" : "learnNoScoreYet")}
        </p>
      ) : (
        <div
          role="img"
          aria-label={`${t("learnChartAria")}: ${diem.map(scoreText).join("; ")}`}
          className="learn-chart"
        >
          {diem.map((score, index) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: a bar has only its place
              key={index}
              title={scoreText(score)}
              style={{ height: `${barHeight(score, diem)}%` }}
            />
          ))}
        </div>
      )}
      <div className="learn-figures">
        <Stat label={t("learnLowest")} value={scoreText(diem[0]) || "—"} />
        <Stat label={t("learnAvgLabel")} value={scoreText(average(diem)) || "—"} tone="accent" />
        <Stat
          label={t("learnSubmittedLabel")}
          value={hasFailed ? "—" : `${tomTat.daNop}/${tomTat.siSo}`}
        />
        <Stat label={t("learnHighest")} value={scoreText(diem.at(-1)) || "—"} />
      </div>
    </Card>
  );
}
