import type { Page } from "../../../platform/index.ts";

export type Health = "crash" | "hang" | undefined;

/** Reports a page's crashes, hangs and recoveries, each with the reason as a text for the log. */
export function watchHealth(page: Page, report: (health: Health, why: string) => void): void {
  page.gone.on(({ reason, exitCode }) =>
    report("crash", exitCode === 0 ? reason : `${reason} (mã ${exitCode})`),
  );
  page.unresponsive.on(() => report("hang", "luồng chính không phản hồi"));
  page.responsive.on(() => report(undefined, "phản hồi trở lại"));
  // A module may restart a page in place: taken for dead, its tab would close without a question.
  page.loaded.on(() => report(undefined, "đã tải lại"));
}

/** Writes what goes wrong inside a page to the log: its warnings and errors, and loads that fail. */
export function logTroubles(page: Page, id: string, kind: string): void {
  page.consoleLine.on(({ level, text, line, source }) => {
    if (level < 2) return;
    log(`[doc-tabs] tab ${id} (${kind}) [L${level}] ${source}:${line} - ${text}`);
  });
  page.loadFailed.on(({ code, description, address }) => {
    log(`[doc-tabs] tab ${id} did-fail-load: ${code} ${description} (${address})`);
  });
}

/** What a page says stays on its one line, and commands no terminal. */
function log(line: string): void {
  const written = (character: string) =>
    character === "\n" ? "\\n" : `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`;
  console.error(line.replace(/[\p{Cc}\p{Zl}\p{Zp}\p{Bidi_Control}]/gu, written));
}
