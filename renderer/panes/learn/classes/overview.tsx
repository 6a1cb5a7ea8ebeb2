/*
 * Builds the front page of a class from its detail and the submissions of its latest assignments.
 * The submission lists are read side by side and each is turned into a summary; the cards, the
 * attention lines, the pupils to watch and the average all come from those summaries. The counts
 * of assigned and open work use the full assignment list instead, so they can cover more than the
 * cards show. One moment, taken at mounting, decides everywhere what is open.
 */
import { useCallback, useState } from "react";
import { Badge, Button } from "../../../../ui/index.ts";
import { Card, Loading, Stat, useRead, useText } from "../../common/index.ts";
import { scoreText } from "../grading/score.ts";
import type { LearnClassDetail } from "../records.ts";
import { useLearn } from "../state.tsx";
import { LearnAssignmentCard } from "./assignment-card.tsx";
import {
  type AssignmentSummary,
  average,
  completionRate,
  isOpenAt,
  learnAttentionItems,
  learnStudentsToWatch,
  recentAssignments,
  summaryOf,
  type WatchEntry,
  withoutConsent,
} from "./figures.ts";

/** How a class stands: its figures, its latest assignments, and who and what needs the teacher. */
export function LearnClassOverview({ chiTiet }: { chiTiet: LearnClassDetail }) {
  const t = useText();
  const { source, showTab } = useLearn();
  // React calls `Date.now` once, at the first render. A fresh time on each render would change the
  // callback below every time.
  const [now] = useState(Date.now);
  // The callback stays the same until the class detail, the source or `now` changes, so a plain
  // render does not hand `useRead` a new one.
  const { value: summaries } = useRead(
    useCallback(() => {
      // Each request catches its own failure, and `summaryOf` marks that assignment as failed.
      // Without the catch, one rejection would reject the whole `Promise.all` and lose the other
      // summaries.
      const read = recentAssignments(chiTiet.baiGiao).map(async baiGiao =>
        summaryOf(baiGiao, await source.taiDsNop(baiGiao.id).catch(() => undefined), now),
      );
      // The results keep the order of the assignments, newest first, whichever answer comes first.
      return Promise.all(read);
    }, [chiTiet, source, now]),
  );
  // An empty array is truthy, so a class without assignments passes this line and gets its note
  // further down.
  if (!summaries) return <Loading text={t("learnBusy")} />;

  const attention = learnAttentionItems(chiTiet, summaries, t);
  const watched = learnStudentsToWatch(chiTiet, summaries);
  // An empty watch list has two texts: one for a class without pupils, one for a class where
  // nobody stands out. The grading button needs at least one recent assignment.
  return (
    <>
      <Figures chiTiet={chiTiet} summaries={summaries} now={now} />
      <header className="pane-row learn-heading">
        <h2 className="pane-grow">{t("learnRecentAssignments")}</h2>
        <Button small look="quiet" onClick={() => showTab("bai-tap")}>
          {t("learnSeeAll")}
        </Button>
      </header>
      {summaries.length === 0 && <p className="pane-note">{t("learnNoAssignments")}</p>}
      <div className="pane-columns">
        {summaries.map(summary => (
          <LearnAssignmentCard key={summary.baiGiao.id} summary={summary} />
        ))}
      </div>
      <div className="pane-columns">
        <Card title={t("learnNeedsAttention")}>
          {attention.length === 0 && <p className="pane-note">{t("learnAttentionNone")}</p>}
          {attention.map(({ key, tone, text }) => (
            <p key={key} className="learn-attention">
              <span aria-hidden="true" className={`pane-${tone}`}>
                ●
              </span>
              {text}
            </p>
          ))}
        </Card>
        <Card title={t("learnStudentsToWatch")}>
          {watched.length === 0 && (
            <p className="pane-note">
              {t(chiTiet.hocSinh.length ? "learnAttentionNone" : "learnNoStudents")}
            </p>
          )}
          {watched.map(entry => (
            <Watched key={entry.id} entry={entry} />
          ))}
        </Card>
      </div>
      <header className="pane-row learn-heading">
        <h2 className="pane-grow">{t("learnQuickActions")}</h2>
        <Button look="primary" onClick={() => showTab("bai-tap")}>
          {t("learnQuickAssign")}
        </Button>
        {summaries.length > 0 && (
          <Button onClick={() => showTab("cham-bai")}>{t("learnQuickGrade")}</Button>
        )}
      </header>
    </>
  );
}

function Figures({
  chiTiet,
  summaries,
  now,
}: {
  chiTiet: LearnClassDetail;
  summaries: AssignmentSummary[];
  now: number;
}) {
  const t = useText();
  const size = chiTiet.hocSinh.length;
  const expired = withoutConsent(chiTiet).length;
  // Every mark weighs the same: 9 and 9 in one assignment and 3 in another average 7, not the 6
  // that the two means would give.
  const scores = summaries.flatMap(({ diem }) => diem);
  // Cancelled assignments count neither as open nor as closed: ten assigned with three open leave
  // seven closed.
  const assigned = chiTiet.baiGiao.filter(({ huyLuc }) => !huyLuc);
  const open = assigned.filter(({ hanLuc }) => isOpenAt(hanLuc, now)).length;
  // `undefined` means no pupils are expected in open work, and shows a dash. A rate of 0 is a real
  // result and shows as 0%, hence the strict comparisons below.
  const rate = completionRate(summaries);
  return (
    <div className="pane-stats">
      <Stat label={t("learnStatSize")} value={size} note={t("learnStudentsUnit")} />
      <Stat
        label={t("learnStatConsent")}
        value={`${size - expired}/${size}`}
        tone={expired ? "warning" : undefined}
        note={t(expired ? "learnStatConsentExpiredSub" : "learnStatConsentOkSub", { n: expired })}
      />
      <Stat
        label={t("learnStatAvg")}
        value={scoreText(average(scores)) || "—"}
        note={t(scores.length ? "learnStatAvgSub" : "learnStatAvgNone", { n: scores.length })}
      />
      <Stat
        label={t("learnStatAssignments")}
        value={assigned.length}
        note={t("learnStatAssignSub", { open, closed: assigned.length - open })}
      />
      <Stat
        label={t("learnStatCompletion")}
        value={rate === undefined ? "—" : `${rate}%`}
        note={t(rate === undefined ? "learnStatDoneNone" : "learnStatDoneSub")}
      />
    </div>
  );
}

/**
 * Each tone also names a pair of CSS variables in Watched, such as --danger-text and
 * --danger-soft, so a new tone needs both.
 */
const watchLooks = {
  Consent: { badge: "learnBadgeExpired", tone: "danger" },
  NotSubmitted: { badge: "learnBadgeMissed", tone: "warning" },
  Low: { badge: "learnBadgeLow", tone: "warning" },
  Top: { badge: "learnBadgeTop", tone: "success" },
} as const;

/**
 * The average falls back to 0 for entries that carry none, so that `scoreText` gets a number for
 * every reason.
 */
function Watched({ entry: { ten, why, average = 0 } }: { entry: WatchEntry }) {
  const t = useText();
  const { badge, tone } = watchLooks[why];
  // Spreading the name splits it by code point, so a first character made of two UTF-16 units
  // stays whole. A warning colours the avatar but leaves the badge without a tone.
  return (
    <div className="pane-row">
      <span
        aria-hidden="true"
        className="pane-avatar"
        style={{ color: `var(--${tone}-text)`, background: `var(--${tone}-soft)` }}
      >
        {[...ten][0]}
      </span>
      <span className="pane-pair pane-grow">
        <strong>{ten}</strong>
        <span className="pane-note">{t(`learnWatch${why}`, { v: scoreText(average) })}</span>
      </span>
      <Badge tone={tone === "warning" ? undefined : tone}>{t(badge)}</Badge>
    </div>
  );
}
