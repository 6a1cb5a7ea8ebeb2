import type { Session } from "./devtools.ts";

export interface HealthHooks {
  unresponsive(): void;
  responsive(): void;
  /** True while the page stands still for a dialog of the browser. */
  waitsForUser?(): boolean;
}

/** In milliseconds: how often a page is asked, and after how long it counts as hanging. */
const usual = { every: 2000, patience: 8000 };

/** Asks a page whether it still answers, until it is gone. The browser itself does not tell. */
export function watchHealth(
  session: Session,
  hooks: HealthHooks,
  { every, patience } = usual,
): void {
  let question: { since: number } | undefined;
  let hangs = false;
  /** A question of the page's own, like `confirm`, stops it too; a process that crashed is no hanging one. */
  let excused = false;

  session.events.on(({ method }) => {
    if (method === "Page.javascriptDialogOpening") excused = true;
    if (method === "Page.javascriptDialogClosed") excused = false;
    if (method === "Inspector.targetCrashed") {
      excused = true;
      hangs = false;
    }
    if (method === "Inspector.targetReloadedAfterCrash") {
      excused = false;
      question = undefined;
    }
  });
  const timer = setInterval(() => {
    if (!question) void ask();
    else if (excused || hooks.waitsForUser?.()) question.since = Date.now();
    else if (Date.now() - question.since >= patience) {
      hangs = true;
      // Whoever has chosen to wait is not asked again at once.
      question.since = Date.now();
      hooks.unresponsive();
    }
  }, every);
  timer.unref();
  session.detached.once(() => clearInterval(timer));

  async function ask(): Promise<void> {
    const asked = { since: Date.now() };
    question = asked;
    const answers = await session.run("true").catch(() => false);
    if (question !== asked) return;
    question = undefined;
    if (hangs && answers) hooks.responsive();
    hangs = false;
  }
}
