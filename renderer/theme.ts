import type { AppearanceState } from "../bridge/records/index.ts";
import { settleColours } from "../ui/theme-change.ts";

const systemDark = matchMedia("(prefers-color-scheme: dark)");
let followsSystem = false;

/** Draws the page in the theme that the user's choice has led to; "system" goes on following the system. */
export function applyTheme({ cheDo, hien }: Pick<AppearanceState, "cheDo" | "hien">): void {
  followsSystem = cheDo === "system";
  show(hien);
}

systemDark.addEventListener("change", ({ matches }) => {
  if (followsSystem) show(matches ? "dark" : "light");
});

function show(theme: "light" | "dark"): void {
  document.documentElement.dataset.theme = theme;
  settleColours();
}
