import type { AppearanceState } from "../bridge/records/index.ts";

const systemDark = matchMedia("(prefers-color-scheme: dark)");
let followsSystem = false;

/** Draws the page in the theme that the user's choice has led to; "system" goes on following the system. */
export function applyTheme({ cheDo, hien }: Pick<AppearanceState, "cheDo" | "hien">): void {
  followsSystem = cheDo === "system";
  document.documentElement.dataset.theme = hien;
}

systemDark.addEventListener("change", ({ matches }) => {
  if (followsSystem) document.documentElement.dataset.theme = matches ? "dark" : "light";
});
