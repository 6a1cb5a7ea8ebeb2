import type { ReactNode } from "react";

/** One setting: what it is on the left, its control on the right, and below them what the control has opened. */
export function SettingRow({
  title,
  note,
  picture,
  children,
  below,
}: {
  title: ReactNode;
  note?: ReactNode;
  picture?: ReactNode;
  children?: ReactNode;
  below?: ReactNode;
}) {
  return (
    <section className="setting">
      {picture}
      <div className="setting-text">
        <h3>{title}</h3>
        {note && <p className="setting-note">{note}</p>}
      </div>
      {children && <div className="setting-control">{children}</div>}
      {below && <div className="setting-below">{below}</div>}
    </section>
  );
}
