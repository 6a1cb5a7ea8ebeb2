import type { Session } from "./devtools.ts";

export type EditCommand = "cut" | "copy" | "paste" | "pasteAndMatchStyle" | "selectAll";

/** Carries out an editing command as if its keys had been pressed. */
export function edit(session: Session, command: EditCommand): void {
  session.tell("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] });
}
