/** What every host asks its user before work could be lost. */
import { platform } from "../../../platform/current.ts";
import type { Page, Window } from "../../../platform/index.ts";
import { documentText } from "./messages.ts";
import { type DocumentView, dialogParent } from "./views.ts";

export interface UnsavedWork {
  /** Names the kind of document; without it the question speaks of "this document". */
  readonly message?: string;
  readonly detail?: string;
  /** Runs when the user gives the work up, while the page still exists. */
  discard?(): void | Promise<void>;
}

/** Whether a page with unsaved work may close: the user gives the work up, or the page has saved it. */
export async function confirmUnsavedClose(
  { page, closeSave, bringForward, title }: DocumentView,
  window: Window | undefined,
  {
    message = documentText("closeUnsavedMsg"),
    detail = documentText("closeUnsavedDetail"),
    discard,
  }: UnsavedWork = {},
): Promise<boolean> {
  bringForward();
  const pressed = await platform.dialogs.message(window, {
    kind: "warning",
    message,
    // It may lie behind the sign-in of somebody else, among others.
    detail: [detail, title()].filter(Boolean).join("\n\n"),
    buttons: [documentText("btnSave"), documentText("btnDontSave"), documentText("btnCancel")],
    defaultIndex: 0,
    cancelIndex: 2,
  });
  if (pressed === 0) return closeSave.ask();
  if (pressed === 1 && !page.isDestroyed()) await discard?.();
  return pressed === 1;
}

interface Warning {
  readonly message: string;
  readonly detail: string;
  /** The button that goes on all the same. */
  readonly goOn: string;
  /** Pressed by Enter; by default it goes on. */
  readonly proposes?: "to cancel";
  /** It may open while the user types on. */
  readonly unasked?: boolean;
}

/** Warns the user, and tells whether to go on all the same. */
export async function warnBefore(
  window: Window | undefined,
  { message, detail, goOn, proposes, unasked = false }: Warning,
): Promise<boolean> {
  const pressed = await platform.dialogs.message(window, {
    ...{ kind: "warning", message, detail, unasked },
    buttons: [goOn, documentText("btnCancel")],
    defaultIndex: proposes ? 1 : 0,
    cancelIndex: 1,
  });
  return pressed === 0;
}

/** Whether a file that another program has changed may be written over. */
export function confirmOverwrite(window: Window | undefined): Promise<boolean> {
  return warnBefore(window, {
    message: documentText("extModifiedMsg"),
    detail: documentText("extModifiedDetail"),
    goOn: documentText("btnOverwrite"),
    unasked: true,
  });
}

/** "dismissed": the page went away while its user was asked. */
export type RecoveryChoice = "restore" | "discard" | "dismissed";

/** Whether the user wants the recovery copy of a page's document in its place. */
export async function confirmRestore(page: Page): Promise<RecoveryChoice> {
  const pressed = await platform.dialogs.message(dialogParent(page), {
    kind: "question",
    message: documentText("autosaveFoundTitle"),
    detail: documentText("autosaveFoundBody"),
    buttons: [documentText("autosaveRestore"), documentText("autosaveDiscard")],
    defaultIndex: 0,
    cancelIndex: 1,
  });
  if (pressed === 0) return "restore";
  // A window that closes takes the question with it, and answers as if it had been refused.
  return page.isDestroyed() ? "dismissed" : "discard";
}
