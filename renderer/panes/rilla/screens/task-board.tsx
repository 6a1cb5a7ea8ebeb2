/*
 * Splits the user's tasks into one column per status and lets a card change column by drag and
 * drop or by its menu. Both ways end in `moveTask`, which sends the change and then reloads, so a
 * card moves only when the reloaded tasks say so. Local state holds just the column under the drag
 * and the last move made by menu.
 */
import { useDeferredValue, useState } from "react";
import { Badge, classNames, Icon, MenuButton, MenuItem } from "../../../../ui/index.ts";
import { useText } from "../../common/index.ts";
import { PriorityBadge } from "../pieces.tsx";
import type { RillaTask } from "../records.ts";
import { useRilla } from "../state.tsx";
import { checklistText, isOverdue } from "../tasks.ts";
import { dayText, isoDay } from "../times.ts";

/**
 * Gives the order of both the columns and the menu items. Each value is also the end of a message
 * key, as in `rillaStatusTodo`, so a new status needs its text. A task with a status not listed
 * here appears in no column.
 */
const statuses = ["Todo", "Doing", "Review", "Done", "Cancelled"] as const;
/** So many cards of a column fill the window; the others follow once these are seen. */
const firstCards = 10;

/** The user's tasks by status. A card moves by dragging, or by its menu. */
export function TaskBoard() {
  const t = useText();
  const { tasks, moveTask } = useRilla();
  const [target, setTarget] = useState<string>();
  // Kept after the move is over. It marks a card only while that card is in the column asked for,
  // so a refused move marks nothing.
  const [moved, setMoved] = useState<{ name: string; status: string }>();
  // The first render gets 10, then React renders again at lower priority with infinity, and
  // `slice(0, Infinity)` gives all the cards. The badge counts the whole column from the start.
  const most = useDeferredValue(Number.POSITIVE_INFINITY, firstCards);
  const today = isoDay();

  // The move is noted before the wait: `moveTask` resolves after the reload, when the card may
  // already be mounted in its new column, too late for `autoFocus`.
  async function moveByMenu(name: string, status: string) {
    setMoved({ name, status });
    await moveTask(name, status);
  }

  return (
    <div className="rilla-board">
      {statuses.map(status => {
        // The filter makes a new array, so sorting doesn't reorder the shared `tasks`.
        const cards = tasks
          .filter(task => task.status === status)
          .sort((a, b) => a.sort_order - b.sort_order);
        return (
          <section
            key={status}
            aria-label={t(`rillaStatus${status}`)}
            className={classNames("rilla-column", status === target && "rilla-column-target")}
            onDragEnter={event => {
              // A card that is let go as soon as it is here has no other event to be welcome by.
              event.preventDefault();
              setTarget(status);
            }}
            onDragOver={event => event.preventDefault()}
            onDragLeave={event => {
              // The event also fires when the pointer passes onto a child of the column, which is
              // no real leaving. Outside the window `relatedTarget` can be null; `contains(null)`
              // is false, so the mark is cleared.
              if (event.currentTarget.contains(event.relatedTarget as Node | null)) return;
              setTarget(now => (now === status ? undefined : now));
            }}
            onDrop={event => {
              // Keeps the browser from handling the dropped data itself.
              event.preventDefault();
              setTarget(undefined);
              const name = event.dataTransfer.getData("text/plain");
              // Text dragged in from elsewhere can land here too, so only the name of a known task
              // starts a move.
              if (tasks.some(task => task.name === name)) void moveTask(name, status);
            }}
          >
            <h2>
              {t(`rillaStatus${status}`)} <Badge>{cards.length}</Badge>
            </h2>
            <ul className="pane-list scroll">
              {cards.slice(0, most).map(task => (
                <TaskCard
                  key={task.name}
                  task={task}
                  isLate={isOverdue(task, today)}
                  hasArrived={task.name === moved?.name && status === moved.status}
                  onMove={to => moveByMenu(task.name, to)}
                />
              ))}
            </ul>
          </section>
        );
      })}
    </div>
  );
}

/** A card that `hasArrived` by its menu takes the focus again: in another column it is another element. */
function TaskCard({
  task,
  isLate,
  hasArrived,
  onMove,
}: {
  task: RillaTask;
  isLate: boolean;
  hasArrived: boolean;
  onMove: (status: string) => void;
}) {
  const t = useText();
  // `userName` gives the id itself for a user whose name is not known.
  const { userName } = useRilla();
  return (
    <li
      className="rilla-task"
      draggable
      onDragStart={event => event.dataTransfer.setData("text/plain", task.name)}
    >
      <strong>{task.title}</strong>
      <MenuButton
        className="icon-button icon-button-small"
        autoFocus={hasArrived}
        label={t("rillaMoveTask", { ten: task.title })}
        face={<Icon name="more" size={16} />}
      >
        {statuses.map(status => (
          <MenuItem key={status} chosen={status === task.status} onClick={() => onMove(status)}>
            {t(`rillaStatus${status}`)}
          </MenuItem>
        ))}
      </MenuButton>
      <p className="pane-row">
        <PriorityBadge priority={task.priority} />
        {task.due_date && (
          <span className={isLate ? "pane-danger" : undefined}>
            {dayText(task.due_date)}
            {isLate && ` · ${t("rillaOverdue")}`}
          </span>
        )}
        {task.labels.map(label => (
          <Badge key={label}>{label}</Badge>
        ))}
        {checklistText(task.checklist)}
      </p>
      {task.assignees.length > 0 && <p>{task.assignees.map(userName).join(", ")}</p>}
    </li>
  );
}
