/*
 * Sets up what a document page needs for as long as it is open, then draws it into the `root`
 * element. The handler for rejections is added first, so that a promise which fails while the rest
 * starts is told as a notice too.
 */
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import "../../../ui/controls.css";
import "./frame/frame.css";
import { settleColours } from "../../../ui/theme-change.ts";
import { copyWords, pasteWords } from "./copied/fields.ts";
import { limitSelectAll, wholeText } from "./copied/select-all.ts";
import { takeEarlyTyping } from "./early-typing.ts";
import { language } from "./language.ts";
import { failed, notices } from "./notices.ts";
import { texts } from "./texts.ts";

/** Shows a document page. Whatever fails in it and is caught by nobody is told to the user. */
export function mountPage(page: ReactNode): void {
  document.documentElement.lang = language;
  window.addEventListener("unhandledrejection", ({ reason }) =>
    notices.problem(failed(texts.notDone, reason)),
  );
  matchMedia("(prefers-color-scheme: dark)").addEventListener("change", settleColours);
  takeEarlyTyping();
  limitSelectAll(wholeText);
  document.addEventListener("copy", copyWords);
  document.addEventListener("paste", pasteWords);
  const root = document.getElementById("root");
  // Without such an element nothing is drawn, though the listeners above stay.
  if (root) createRoot(root).render(page);
}
