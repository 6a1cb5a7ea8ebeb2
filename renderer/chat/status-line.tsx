/*
 * Shows the state of a turn as a glyph with a text beside it. A status from the store goes first;
 * without one, busy texts take turns until the last answer has content, and then the glyph stands
 * alone.
 */
import { useEffect, useState } from "react";
import { useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";
import { WorkingGlyph } from "./working-glyph.tsx";

const busyTexts = ["pirroBusy1", "pirroBusy2", "pirroBusy3", "pirroBusy4"] as const;
const busyMs = 2800;

/** How the turn is getting on, or why it failed. */
export function StatusLine() {
  const { t } = useI18n();
  const status = useAppValue(state => state.status);
  const working = useAppValue(state => state.streaming);
  const answering = useAppValue(({ messages }) => {
    const last = messages.at(-1);
    return last?.role === "assistant" && Boolean(last.content);
  });
  const [count, setCount] = useState(0);
  useEffect(() => {
    // The effect runs once, so the count is taken from the updater; a captured one would stay 0.
    const timer = setInterval(() => setCount(now => now + 1), busyMs);
    return () => clearInterval(timer);
  }, []);
  const busy = busyTexts[count % busyTexts.length] ?? "pirroBusy1";
  // An empty text leaves out the span, and the label falls back to pirroWriting.
  const text = status || (answering ? "" : t(busy));
  return (
    <div
      role="status"
      aria-label={text || t("pirroWriting")}
      className="status-line"
      data-failed={!working}
    >
      <WorkingGlyph working={working} />
      {text && <span className="status-text">{text}</span>}
    </div>
  );
}
