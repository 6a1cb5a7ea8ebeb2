import type { AppearanceState } from "../bridge/records/index.ts";

/** Draws the page in the theme that the user's choice has led to. */
export function applyTheme(theme: AppearanceState["hien"]): void {
  document.documentElement.dataset.theme = theme;
}
