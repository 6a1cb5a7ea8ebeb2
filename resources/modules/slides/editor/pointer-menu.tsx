import { type MouseEvent, useState } from "react";
import { Menu } from "../../../../ui/index.ts";
import { MenuEntries } from "../../common/index.ts";
import type { Situation } from "../commands/context.ts";
import { entriesAtPointer } from "../commands/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** The menu of a right click on the slide or in the list of slides. A text field keeps its own. */
export function usePointerMenu(situation: Situation) {
  const [asked, setAsked] = useState<{ x: number; y: number; canPaste: boolean }>();
  const onContextMenu = async (event: MouseEvent) => {
    if ((event.target as Element).closest(".notes, .typing")) return;
    event.preventDefault();
    setAsked({ x: event.clientX, y: event.clientY, canPaste: await tavri.clipboard.probe() });
  };
  const entries = asked ? entriesAtPointer(situation, asked.canPaste) : [];
  const pointerMenu = asked && entries.length > 0 && (
    <Menu label={texts.commandsHere} at={asked} onClose={() => setAsked(undefined)}>
      <MenuEntries entries={entries} />
    </Menu>
  );
  return { onContextMenu, pointerMenu };
}
