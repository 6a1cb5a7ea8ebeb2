/*
 * Draws a row of tab buttons whose choice the caller holds: a click or a handled key calls
 * onChange, and the new choice returns as value. Keys go through a table of steps that turns the
 * current index into the next.
 */
import type { KeyboardEvent, ReactNode } from "react";

export interface TabsProps<T extends string> {
  label: string;
  value: T;
  tabs: readonly { value: T; label: ReactNode }[];
  onChange: (value: T) => void;
  /** Id of the element that shows the chosen tab's content. */
  panel?: string;
}

const steps: Record<string, (now: number, count: number) => number> = {
  ArrowRight: (now, count) => (now + 1) % count,
  // Adding count first avoids a negative remainder: from 0 of 3, (0 + 3 - 1) % 3 gives 2, the last
  // tab.
  ArrowLeft: (now, count) => (now + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
};

/** Several views in one place. The arrow keys move between them. */
export function Tabs<T extends string>({ label, value, tabs, onChange, panel }: TabsProps<T>) {
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const now = tabs.findIndex(tab => tab.value === value);
    const next = steps[event.key]?.(now, tabs.length);
    const tab = next === undefined ? undefined : tabs[next];
    // Keys without a step, and an empty list, stop here and keep their default action.
    if (!tab) return;
    event.preventDefault();
    onChange(tab.value);
    // The index fits because the buttons are drawn in the order of tabs.
    event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[next ?? 0]?.focus();
  };
  return (
    <div role="tablist" tabIndex={-1} aria-label={label} className="tabs" onKeyDown={onKeyDown}>
      {tabs.map(tab => (
        <button
          key={tab.value}
          type="button"
          role="tab"
          className="tab"
          aria-selected={tab.value === value}
          aria-controls={panel}
          tabIndex={tab.value === value ? 0 : -1}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
