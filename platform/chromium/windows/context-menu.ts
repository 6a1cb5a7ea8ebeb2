import type { MenuItem } from "../../index.ts";
import type { ContextMenuPlace } from "../frames/frame-guard-script.ts";
import type { Language } from "../page/contract.ts";
import { text } from "../page/texts.ts";

/** The menu of a place where the page has none of its own. */
export function contextMenu(
  language: Language,
  { editable, selection }: ContextMenuPlace,
): MenuItem[] {
  const item = (role: "cut" | "copy" | "paste" | "selectAll", enabled = true): MenuItem => ({
    role,
    enabled,
    label: text(language, role),
  });
  return [
    ...(editable ? [item("cut", selection)] : []),
    item("copy", selection),
    ...(editable ? [item("paste")] : []),
    { type: "separator" },
    item("selectAll"),
  ];
}
