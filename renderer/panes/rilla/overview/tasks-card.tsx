/*
 * Sums up the pane's shared tasks on a card: how many are done, how the open ones divide by
 * priority, and which come first. The ring, badge, shares and list are worked out from the same
 * `tasks` at each render, so the card keeps no state of its own. A press on a listed task opens
 * the "viec" tab, not the task itself. With nothing open, `Slots` draws ruled lines instead.
 */
import { Badge } from "../../../../ui/index.ts";
import { Card, useText } from "../../common/index.ts";
import { PriorityBadge } from "../pieces.tsx";
import { useRilla } from "../state.tsx";
import { openByPriority, taskProgress } from "../tasks.ts";
import { Slots } from "./slots.tsx";

/**
 * Cut off after the groups are joined, so earlier groups fill the list first: with 3, 4 and 2 open
 * tasks it shows three, then two, and none of the last group.
 */
const mostTasks = 5;

/** How much is done, and what is most urgent of the rest. */
export function TasksCard() {
  const t = useText();
  const { tasks, showTab } = useRilla();
  const { done, total } = taskProgress(tasks);
  const groups = openByPriority(tasks);
  // Also names the ring for screen readers, so both say the same.
  const label = t("rillaOverviewProgressLabel", { done, total });
  return (
    <Card
      title={t("rillaOverviewTasksTitle")}
      tools={<Badge>{t("rillaOverviewTasksLeft", { n: total - done })}</Badge>}
    >
      <div className="pane-row">
        <ProgressRing done={done} total={total} label={label} />
        <span className="pane-pair pane-grow">
          <strong>{label}</strong>
          <span className="pane-note">{t("rillaOverviewProgressCaption")}</span>
        </span>
      </div>
      <div className="rilla-shares">
        {groups.map(({ priority, open }) => (
          <span key={priority} data-priority={priority} style={{ flexGrow: open.length }} />
        ))}
      </div>
      <p className="pane-row pane-note rilla-legend">
        {groups.map(({ priority, open }) => (
          <span key={priority} data-priority={priority}>
            {t(`rillaPriority${priority}`)} {open.length}
          </span>
        ))}
        {done === total && t(total ? "rillaOverviewNoTodo" : "rillaOverviewNoTasks")}
      </p>
      <Slots count={3}>
        {groups
          .flatMap(({ open }) => open)
          .slice(0, mostTasks)
          .map(({ name, title, priority }) => (
            <button key={name} type="button" className="pane-item" onClick={() => showTab("viec")}>
              <span className="pane-grow pane-line">{title}</span>
              <PriorityBadge priority={priority} />
            </button>
          ))}
      </Slots>
    </Card>
  );
}

/**
 * `pathLength` makes one task one unit of the circle: 3 of 8 is a dash of 3 with a gap of 8, too
 * long for a second dash to appear. Nothing is drawn at zero done, and the turn by -90 degrees
 * starts the arc at the top.
 */
function ProgressRing({ done, total, label }: { done: number; total: number; label: string }) {
  const circle = { cx: 32, cy: 32, r: 26, fill: "none", strokeWidth: 8 };
  const text = `${done}/${total}`;
  return (
    <svg role="img" aria-label={label} width="64" height="64" viewBox="0 0 64 64">
      <circle {...circle} stroke="var(--line)" />
      {done > 0 && (
        <circle
          {...circle}
          stroke="var(--success)"
          pathLength={total}
          strokeDasharray={`${done} ${total}`}
          transform="rotate(-90 32 32)"
        />
      )}
      <text
        x="32"
        y="32"
        fill="currentColor"
        fontSize={text.length > 5 ? 9 : 13}
        fontWeight="600"
        textAnchor="middle"
        dominantBaseline="central"
      >
        {text}
      </text>
    </svg>
  );
}
