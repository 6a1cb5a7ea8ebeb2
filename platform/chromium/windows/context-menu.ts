import type { MenuItem } from "../../index.ts";
import type { ContextMenuPlace } from "../frames/frame-guard-script.ts";

/** The menu of a place where the page has none of its own. */
export function contextMenu({ editable, selection }: ContextMenuPlace): MenuItem[] {
  const copy: MenuItem = { role: "copy", enabled: selection };
  const editing: MenuItem[] = [{ role: "cut", enabled: selection }, copy, { role: "paste" }];
  return [...(editable ? editing : [copy]), { type: "separator" }, { role: "selectAll" }];
}
