/*
 * Draws one month as a grid from Monday, beside a list of what falls in it. The chosen month is
 * the only state: `MonthChoice` replaces it, `monthDays` turns it into day strings, and
 * `calendarEvents` picks the tasks and leave that match them. Days, events and today are all
 * compared as YYYY-MM-DD text, so they must keep that form.
 */
import { useMemo, useState } from "react";
import { Badge, Icon, IconButton, Select } from "../../../../ui/index.ts";
import { Card, useText } from "../../common/index.ts";
import { lunarDateOf } from "../lunar.ts";
import { useRilla } from "../state.tsx";
import { isOverdue } from "../tasks.ts";
import { dayText, isoDay } from "../times.ts";
import { type CalendarEvent, calendarEvents, monthDays } from "./calendar.ts";
import { Slots } from "./slots.tsx";

/**
 * Keyed by the `loai` of an event; the legend takes its icons for these two from here as well, so
 * they cannot drift apart.
 */
const marks = { han: "flag", nghi: "sun" } as const;
const legend = [
  ["people", "rillaOverviewCalMeeting"],
  ["user", "rillaOverviewCalCustomer"],
  [marks.han, "rillaOverviewCalDue"],
  [marks.nghi, "rillaOverviewCalLeave"],
] as const;
/**
 * Monday comes first to agree with the blanks that `monthDays` counts. The names also complete the
 * keys of the texts, as in `rillaWeekMon`.
 */
const weekdays = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"] as const;
/**
 * Limits the list only; the grid looks through all events of the month.
 */
const mostEntries = 8;
const yearsEachWay = 15;

/** A month with its lunar dates, due tasks and days of leave. */
export function CalendarCard() {
  const t = useText();
  const { tasks, leaveApplications, isLoaded, showTab } = useRilla();
  // Only the year and month of this date are read, so its day does not matter.
  const [shown, setShown] = useState(() => new Date());
  const { blanks, days } = useMemo(() => monthDays(shown.getFullYear(), shown.getMonth()), [shown]);
  const events = calendarEvents(days, tasks, leaveApplications);
  const today = isoDay();
  // Taken from all tasks, whatever month is shown.
  const overdue = tasks.filter(task => isOverdue(task, today));
  const chips = (
    <>
      {overdue[0] && (
        <Badge tone="danger">
          {t("rillaOverviewCalOverdue", { n: overdue.length, d: dayText(overdue[0].due_date) })}
        </Badge>
      )}
      <Badge>{t("rillaOverviewCalendarChip")}</Badge>
    </>
  );
  // A day has room for one icon and takes the first event found. Tasks come before leave in
  // `events`, so a day with both shows the flag. The text for an empty month waits for `isLoaded`,
  // since before that an empty list proves nothing.
  return (
    <Card title={t("rillaOverviewCalendarTitle")} tools={chips}>
      <div className="pane-columns">
        <div className="pane-stack">
          <MonthChoice shown={shown} onChange={setShown} />
          <div className="rilla-month">
            {weekdays.map(day => (
              <span key={day} className="pane-note">
                {t(`rillaWeek${day}`)}
              </span>
            ))}
            {blanks > 0 && <span style={{ gridColumn: `span ${blanks}` }} />}
            {days.map(day => (
              <Day
                key={day}
                iso={day}
                isToday={day === today}
                event={events.find(({ ngay }) => ngay === day)}
              />
            ))}
          </div>
        </div>
        <div className="pane-stack">
          <p className="pane-row pane-note rilla-legend">
            {legend.map(([mark, label]) => (
              <span key={label} className="rilla-marks">
                <Icon name={mark} size={16} />
                {t(label)}
              </span>
            ))}
          </p>
          {isLoaded && events.length === 0 && (
            <p className="pane-note">{t("rillaOverviewCalNone")}</p>
          )}
          <Slots count={4}>
            {events.slice(0, mostEntries).map(({ key, ngay, tieuDe, loai }) => (
              <button
                key={key}
                type="button"
                className="pane-item"
                onClick={() => showTab(loai === "nghi" ? "diem-danh" : "viec")}
              >
                <Icon name={marks[loai]} size={16} />
                <span className="pane-grow pane-line">{tieuDe}</span>
                <span className="pane-note">{dayText(ngay)}</span>
              </button>
            ))}
          </Slots>
        </div>
      </div>
    </Card>
  );
}

/**
 * Each choice gives a new date without a day, which means the first of the month. Keeping the day
 * could skip a month: 31 January moved to February would land in March. The arrows need no case
 * for the turn of the year, as month -1 of 2026 is December 2025 and month 12 is January 2027.
 */
function MonthChoice({ shown, onChange }: { shown: Date; onChange: (month: Date) => void }) {
  const t = useText();
  const [year, month] = [shown.getFullYear(), shown.getMonth()];
  const months = Array.from({ length: 12 }, (_, index) => ({
    value: String(index),
    label: t("rillaOverviewCalMonthOpt", { m: index + 1 }),
  }));
  // With 15 years each way the list has 31 entries: in 2026 it runs from 2011 to 2041. The shown
  // year is added below so that the select has an option for its value, and the set drops it when
  // it is there already. The plain sort compares text, which is right for years of four digits.
  const near = Array.from(
    { length: 2 * yearsEachWay + 1 },
    (_, index) => new Date().getFullYear() - yearsEachWay + index,
  );
  // The arrows lead further than the list.
  const years = [...new Set([...near, year])]
    .sort()
    .map(each => ({ value: String(each), label: each }));
  return (
    <div className="rilla-month-choice">
      <IconButton
        icon="chevronLeft"
        label={t("rillaOverviewCalPrev")}
        onClick={() => onChange(new Date(year, month - 1))}
      />
      <Select
        label={t("rillaOverviewCalPickMonth")}
        value={String(month)}
        options={months}
        onChange={value => onChange(new Date(year, Number(value)))}
      />
      <Select
        label={t("rillaOverviewCalPickYear")}
        value={String(year)}
        options={years}
        onChange={value => onChange(new Date(Number(value), month))}
      />
      <IconButton
        icon="chevronRight"
        label={t("rillaOverviewCalNext")}
        onClick={() => onChange(new Date(year, month + 1))}
      />
    </div>
  );
}

function Day({
  iso,
  isToday,
  event,
}: {
  iso: string;
  isToday: boolean;
  event: CalendarEvent | undefined;
}) {
  const t = useText();
  const lunar = useMemo(() => lunarDateOf(iso), [iso]);
  // The empty element still fills a cell of the grid, so the days after it stay under their
  // weekdays.
  if (!lunar) return <span />;
  // The leap month is told only in the tooltip; the small text shows just day and month, as 18/11
  // for 26 December 2026.
  const leap = lunar.nhuan ? ` (${t("rillaOverviewCalLunarLeap")})` : "";
  return (
    <time
      dateTime={iso}
      aria-current={isToday ? "date" : undefined}
      title={t("rillaOverviewCalLunar", { d: lunar.ngay, m: lunar.thang }) + leap}
    >
      {Number(iso.slice(-2))}
      <small className={lunar.ngay === 1 ? "rilla-new-moon" : undefined}>
        {lunar.ngay}/{lunar.thang}
      </small>
      {event && <Icon name={marks[event.loai]} size={12} />}
    </time>
  );
}
