import type { ReactNode } from "react";
import { Icon } from "./icon.tsx";
import type { IconName } from "./icons.ts";

export type Tone = "accent" | "success" | "warning" | "danger";

/** A word or a number that marks something. */
export function Badge({ tone, children }: { tone?: Tone; children: ReactNode }) {
  return <span className={tone ? `badge badge-${tone}` : "badge"}>{children}</span>;
}

const noticeIcons: Record<Tone, IconName> = {
  accent: "info",
  success: "check",
  warning: "warning",
  danger: "warning",
};

/** Something to know, told where it matters; a fault is read out at once. */
export function Notice({
  tone = "accent",
  action,
  children,
}: {
  tone?: Tone;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <div role={tone === "danger" ? "alert" : "status"} className={`notice notice-${tone}`}>
      <Icon name={noticeIcons[tone]} />
      <div className="notice-text">{children}</div>
      {action}
    </div>
  );
}

/** Stands where there is nothing to show. */
export function Empty({
  icon,
  title,
  children,
  action,
}: {
  icon?: IconName;
  title?: ReactNode;
  children?: ReactNode;
  action?: ReactNode;
}) {
  return (
    <div className="empty">
      {icon && <Icon name={icon} size={32} />}
      {title && <p className="empty-title">{title}</p>}
      {children && <p className="empty-text">{children}</p>}
      {action}
    </div>
  );
}

/** Something is under way. */
export function Spinner({ label }: { label: string }) {
  return <span role="status" aria-label={label} className="spinner" />;
}

/** How much of something is used or done; `share` runs from 0 to 1. */
export function Meter({ label, share }: { label: string; share: number }) {
  return <progress className="meter" aria-label={label} value={Math.min(1, share)} />;
}
