import { type MouseEvent, useState } from "react";
import { Menu } from "../../../../ui/index.ts";
import { MenuEntries } from "../../common/index.ts";
import type { Situation } from "../commands/context.ts";
import { entriesAtPointer } from "../commands/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** By a key it is the middle of what is selected: the field that has the keyboard lies elsewhere, out of sight. */
function placeOf({ target, button, ctrlKey, clientX: x, clientY: y }: MouseEvent) {
  const pane = (target as Element).closest(".canvas, .strip");
  if (!pane || button === 2 || ctrlKey) return { x, y };
  const chosen = pane.querySelector(".selected, [aria-selected=true]") ?? pane;
  const { left, top, width, height } = chosen.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

/** The menu of a right click on the slide or in the list of slides. A text field keeps its own. */
export function usePointerMenu(situation: Situation) {
  const [asked, setAsked] = useState<{ x: number; y: number; canPaste: boolean }>();
  const onContextMenu = async (event: MouseEvent) => {
    if ((event.target as Element).closest(".notes, .typing")) return;
    event.preventDefault();
    const place = placeOf(event);
    setAsked({ ...place, canPaste: await tavri.clipboard.probe() });
  };
  const entries = asked ? entriesAtPointer(situation, asked.canPaste) : [];
  const pointerMenu = asked && entries.length > 0 && (
    <Menu label={texts.commandsHere} at={asked} onClose={() => setAsked(undefined)}>
      <MenuEntries entries={entries} />
    </Menu>
  );
  return { onContextMenu, pointerMenu };
}
