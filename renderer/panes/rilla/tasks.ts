import { priorities, type RillaTask } from "./records.ts";

export const priorityTones = {
  Urgent: "danger",
  High: "warning",
  Medium: "accent",
  Low: undefined,
} as const;

const isOpen = ({ status }: RillaTask) => status !== "Done" && status !== "Cancelled";

export function isOverdue(task: RillaTask, today: string): boolean {
  return !!task.due_date && task.due_date < today && isOpen(task);
}

/** Cancelled tasks do not count. */
export function taskProgress(tasks: readonly RillaTask[]): { done: number; total: number } {
  const done = tasks.filter(({ status }) => status === "Done").length;
  return { done, total: done + tasks.filter(isOpen).length };
}

/** The open tasks of each priority that has any, the most urgent first. */
export function openByPriority(tasks: readonly RillaTask[]) {
  return priorities
    .map(priority => ({
      priority,
      open: tasks.filter(task => isOpen(task) && task.priority === priority),
    }))
    .filter(({ open }) => open.length > 0);
}

/** "1/3" for a checklist with one of three lines done; "" for none. */
export function checklistText(checklist: RillaTask["checklist"]): string {
  return checklist.length
    ? `${checklist.filter(({ done }) => done).length}/${checklist.length}`
    : "";
}
