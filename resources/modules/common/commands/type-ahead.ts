import { earlyDocument } from "../../../../ui/early-field.ts";
import { type } from "../early-typing.ts";
import { leaveCommand } from "./running.ts";

/**
 * Keeps what is typed while a command is at work: it is meant for what that makes. Whoever clicks meanwhile has it written
 * where she was, and goes on where she has clicked. `focus` gives the keyboard to the document.
 */
export function typeAhead(focus: () => void) {
  const early = earlyDocument();
  /** False when the user has clicked. */
  const end = () => {
    const isWaiting = early.isConnected;
    document.removeEventListener("pointerdown", press, true);
    early.remove();
    return isWaiting;
  };
  const goOn = () => {
    if (!end()) return;
    focus();
    void type(early.value);
  };
  const press = ({ target }: PointerEvent) => {
    // The command may ask her something.
    if ((target as Element).closest("dialog:modal")) return;
    leaveCommand();
    goOn();
  };
  document.addEventListener("pointerdown", press, true);
  return { goOn, end };
}
