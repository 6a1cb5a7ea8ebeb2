/** What a class's overview says, worked out from its latest assignments. */

import { sum, toHundredths } from "../../../../main/common/values.ts";
import type { Translate } from "../../common/use-text.ts";
import { scoreText } from "../grading/score.ts";
import type { LearnAssignment, LearnClassDetail, LearnSubmissionList } from "../records.ts";

const recentAssignmentLimit = 4;
/**
 * The last cut, made after all groups are in.
 */
const mostWatched = 4;
const mostMissed = 2;
/**
 * A score of exactly 5 is not low.
 */
const lowScore = 5;

export interface AssignmentSummary extends Pick<LearnSubmissionList, "tomTat" | "danhSach"> {
  baiGiao: LearnAssignment;
  /**
   * Settled for the `now` given to `summaryOf`; it does not change as time passes.
   */
  isOpen: boolean;
  /** The submissions could not be read; it then has no pupils. */
  hasFailed: boolean;
  /** Ascending. */
  diem: number[];
}

/** Without a due time an assignment stays open; with one that is no date it is closed. */
export const isOpenAt = (hanLuc: string | null, now: number): boolean =>
  !hanLuc || Date.parse(hanLuc) > now;

export function recentAssignments(all: readonly LearnAssignment[]): LearnAssignment[] {
  // Cancelled ones go before the cut, so they take no place among the four. The filter also makes
  // a new array, which keeps the sort off the caller's list.
  return all
    .filter(({ huyLuc }) => !huyLuc)
    .sort((a, b) => Date.parse(b.taoLuc) - Date.parse(a.taoLuc))
    .slice(0, recentAssignmentLimit);
}

export function summaryOf(
  baiGiao: LearnAssignment,
  list: LearnSubmissionList | undefined,
  now: number,
): AssignmentSummary {
  const { tomTat = { siSo: 0, daNop: 0, daCham: 0 }, danhSach = [] } = list ?? {};
  // Pupils without a mark drop out, but a mark of 0 stays. The comparison is numeric because the
  // default sort would put 10 before 9.
  const diem = danhSach.flatMap(({ baiNop }) => baiNop?.diem ?? []).sort((a, b) => a - b);
  return {
    baiGiao,
    tomTat,
    danhSach,
    diem,
    isOpen: isOpenAt(baiGiao.hanLuc, now),
    hasFailed: !list,
  };
}

export function average(scores: readonly number[]): number | undefined {
  // No scores give `undefined`, not the NaN of 0 / 0.
  return scores.length ? toHundredths(sum(scores) / scores.length) : undefined;
}

/**
 * A pupil without `dongY` is not counted as owing work.
 */
const missing = ({ danhSach }: AssignmentSummary) =>
  danhSach.filter(({ dongY, baiNop }) => dongY && !baiNop);
export const withoutConsent = ({ hocSinh }: Pick<LearnClassDetail, "hocSinh">) =>
  hocSinh.filter(pupil => !pupil.dongYConHan);

/** Per cent of the open assignments that have been handed in. */
export function completionRate(summaries: readonly AssignmentSummary[]): number | undefined {
  const open = summaries.filter(({ isOpen }) => isOpen).map(({ tomTat }) => tomTat);
  // Pupils are pooled, not rates averaged: 10 of 20 and 30 of 30 give 40 of 50, so 80, not 75.
  const expected = sum(open.map(({ siSo }) => siSo));
  return expected ? Math.round((100 * sum(open.map(({ daNop }) => daNop))) / expected) : undefined;
}

/** In per cent of the chart; a low score still shows. */
export function barHeight(score: number, scores: readonly number[]): number {
  // The scale reaches at least 10: a lone 5 fills 50%, and 0 still gets 8%. With a top score of
  // 12, a 6 also fills 50%.
  return Math.max(8, Math.round((100 * score) / Math.max(10, ...scores)));
}

export function assignmentStatus(summary: AssignmentSummary, t: Translate) {
  const [n, mean] = [missing(summary).length, average(summary.diem)];
  // The order decides: missing work turns the badge red only once the assignment has closed. With
  // 20 handed in and 18 marked it then still counts as being graded.
  if (summary.isOpen) return { tone: "accent", text: t("learnStatusOpen") } as const;
  if (n) return { tone: "danger", text: t("learnStatusNotSubmitted", { n }) } as const;
  if (summary.tomTat.daCham < summary.tomTat.daNop || mean === undefined)
    return { tone: undefined, text: t("learnStatusGrading") };
  return { tone: "success", text: `${t("learnAvgBadge")} ${scoreText(mean)}` } as const;
}

export function learnAttentionItems(
  chiTiet: Pick<LearnClassDetail, "hocSinh">,
  summaries: readonly AssignmentSummary[],
  t: Translate,
) {
  const lines: { key: string; tone: "danger" | "warning"; text: string }[] = [];
  const expired = withoutConsent(chiTiet).length;
  if (expired)
    lines.push({ key: "", tone: "danger", text: t("learnAttentionConsent", { n: expired }) });
  // An unread list is empty, which says nothing about the pupils.
  for (const summary of summaries.filter(({ hasFailed }) => !hasFailed)) {
    const { id, tieuDe: title, coTrongBe } = summary.baiGiao;
    // One assignment can give several lines, so the text is part of the key.
    const warn = (text: string) => lines.push({ key: `${id} ${text}`, tone: "warning", text });
    // Without scores `lowest` becomes the limit itself, which is not below it, so no warning
    // follows.
    const [n, lowest = lowScore] = [missing(summary).length, summary.diem[0]];
    if (summary.isOpen && n) warn(t("learnAttentionNotSubmitted", { n, title }));
    if (!coTrongBe) warn(`${title}: ${t("learnNotInPool")}`);
    if (lowest < lowScore) warn(t("learnAttentionLowScore", { v: scoreText(lowest), title }));
  }
  return lines;
}

export interface WatchEntry {
  id: number;
  ten: string;
  /**
   * Also the end of a text key and the index of `watchLooks` in the overview; a new reason needs
   * both.
   */
  why: "Consent" | "NotSubmitted" | "Low" | "Top";
  /**
   * Set for Low and Top only.
   */
  average?: number;
}

/** Lapsed consents, then who owes open work, then the weakest and the best of the others; each pupil once. */
export function learnStudentsToWatch(
  chiTiet: Pick<LearnClassDetail, "hocSinh">,
  summaries: readonly AssignmentSummary[],
): WatchEntry[] {
  const entries = withoutConsent(chiTiet).map(
    ({ id, ten }): WatchEntry => ({ id, ten, why: "Consent" }),
  );
  const isListed = (id: number) => entries.some(entry => entry.id === id);
  // Fixed before the loop adds anyone: one lapsed consent leaves room up to three entries, so two
  // who owe work.
  const room = entries.length + mostMissed;
  for (const { hocSinhId: id, ten } of summaries.filter(({ isOpen }) => isOpen).flatMap(missing)) {
    if (entries.length < room && !isListed(id)) entries.push({ id, ten, why: "NotSubmitted" });
  }

  const others = pupilAverages(summaries).filter(({ id }) => !isListed(id));
  const [low] = others.toSorted((a, b) => a.average - b.average);
  const [top] = others.toSorted((a, b) => b.average - a.average);
  // When one pupil heads both sorts, as a lone pupil does, only Top is entered.
  if (low && low !== top) entries.push({ ...low, why: "Low" });
  if (top) entries.push({ ...top, why: "Top" });
  // Earlier groups win: three lapsed consents and two who owe work make five, so the fifth and
  // both averages fall away.
  return entries.slice(0, mostWatched);
}

function pupilAverages(summaries: readonly AssignmentSummary[]) {
  const scored = summaries
    .flatMap(({ danhSach }) => danhSach)
    .filter(({ baiNop }) => typeof baiNop?.diem === "number");
  // A pupil with marks 6 and 9 gets 7.5. Groups are never empty, so the fallbacks only satisfy the
  // types.
  return [...Map.groupBy(scored, row => row.hocSinhId)].map(([id, rows]) => ({
    id,
    ten: rows[0]?.ten ?? "",
    average: average(rows.map(({ baiNop }) => baiNop?.diem ?? 0)) ?? 0,
  }));
}
