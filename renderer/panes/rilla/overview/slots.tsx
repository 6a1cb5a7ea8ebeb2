import type { ReactNode } from "react";

/** A short list; when it is empty, `count` ruled lines keep its height. */
export function Slots({ count, children }: { count: number; children: ReactNode[] }) {
  if (children.length) return <div className="pane-pair rilla-entries">{children}</div>;
  return <div className="rilla-slots" style={{ height: `${2 * count}rem` }} />;
}
