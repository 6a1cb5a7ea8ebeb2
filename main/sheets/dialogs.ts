import { platform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import { dialogParent, documentText } from "../common/documents/index.ts";

/** Warns, and tells which way the user goes on. The first one is proposed. */
export async function chooseWay<Way extends string>(
  page: Page,
  warning: { message: string; detail: string },
  buttons: Readonly<Record<Way, string>>,
): Promise<Way | "cancel"> {
  const ways = Object.keys(buttons) as Way[];
  const pressed = await platform.dialogs.message(dialogParent(page), {
    kind: "warning",
    ...warning,
    buttons: [...ways.map(way => buttons[way]), documentText("btnCancel")],
    defaultIndex: 0,
    cancelIndex: ways.length,
  });
  return ways[pressed] ?? "cancel";
}
