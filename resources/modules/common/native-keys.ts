import { earlyDocument } from "../../../ui/early-field.ts";
import { isLetter, type Press } from "../../../ui/early-keys.ts";
import { clipboardNow } from "./clipboard.ts";
import { nameOf } from "./commands/keys.ts";

/** By key: the browser's command, and its name for those that a field may want to hear of first. */
const commands: Readonly<Record<string, readonly [command: string, change?: string]>> = {
  Backspace: ["delete", "deleteContentBackward"],
  Delete: ["forwardDelete", "deleteContentForward"],
  "Ctrl+A": ["selectAll"],
  "Ctrl+C": ["copy"],
  "Ctrl+X": ["cut", "deleteByCut"],
  "Ctrl+Y": ["redo", "historyRedo"],
  "Ctrl+Z": ["undo", "historyUndo"],
  "Ctrl+Shift+Z": ["redo", "historyRedo"],
};

/** By key: the way of the caret, and how far it goes alone and with Ctrl. */
const moves: Readonly<Record<string, readonly [way: string, far: string, farther: string]>> = {
  ArrowLeft: ["backward", "character", "word"],
  ArrowRight: ["forward", "character", "word"],
  ArrowUp: ["backward", "line", "paragraph"],
  ArrowDown: ["forward", "line", "paragraph"],
  Home: ["backward", "lineboundary", "documentboundary"],
  End: ["forward", "lineboundary", "documentboundary"],
};

/**
 * Does what the browser does with a press that no script has taken: not so with one that a script has made. Gives what
 * was typed before that was done.
 */
export async function actNatively(press: Press): Promise<string> {
  const { key, shiftKey } = press;
  const place = document.activeElement as HTMLElement | null;
  const keys = nameOf(press);
  const command = commands[keys];
  const move = moves[key];
  if (/^Ctrl\+(Shift\+)?V$|^Shift\+Insert$/.test(keys)) return paste();
  if (/^Ctrl\+(Backspace|Delete)$/.test(keys)) {
    const way = key === "Delete" ? "forward" : "backward";
    if (!String(getSelection())) getSelection()?.modify("extend", way, "word");
    carryOut("delete", "deleteContentBackward");
  } else if (command) carryOut(...command);
  else if (move) {
    const [way, far, farther] = move;
    const isFarther = press.ctrlKey || press.metaKey;
    getSelection()?.modify(shiftKey ? "extend" : "move", way, isFarther ? farther : far);
  } else if (place instanceof HTMLInputElement && key === "Enter") place.form?.requestSubmit();
  else if (place?.matches("input, textarea") && key === "Tab") besides(place, shiftKey ? -1 : 1);
  else {
    const letter = { Enter: "\n", "Shift+Enter": "\n", Tab: "\t" }[keys] ?? key;
    if (isLetter({ ...press, key: letter })) write(letter);
  }
  return "";
}

function carryOut(command: string, inputType?: string, data?: string): void {
  const change = { inputType, data, bubbles: true, cancelable: true };
  if (!inputType || document.activeElement?.dispatchEvent(new InputEvent("beforeinput", change)))
    document.execCommand(command, false, data);
}

const write = (text: string) => carryOut("insertText", "insertText", text);

/** Has Tab write in a field for longer texts, which Shift+Tab leaves. False for any other press. */
export function writeTab(event: Press & Pick<Event, "preventDefault">, blanks = "\t"): boolean {
  if (nameOf(event) !== "Tab") return false;
  event.preventDefault();
  write(blanks);
  return true;
}

function besides(field: HTMLElement, steps: number): void {
  const form = field.closest("form, search, dialog") ?? document.body;
  const fields = [...form.querySelectorAll<HTMLElement>("input, textarea, select, button")];
  fields[fields.indexOf(field) + steps]?.focus();
}

async function paste(): Promise<string> {
  const place = document.activeElement as HTMLElement | null;
  const early = earlyDocument();
  const data = await clipboardNow().catch(() => new DataTransfer());
  if (document.activeElement === early) place?.focus({ preventScroll: true });
  early.remove();
  const event = { clipboardData: data, bubbles: true, cancelable: true };
  if (place?.dispatchEvent(new ClipboardEvent("paste", event))) write(data.getData("text/plain"));
  return early.value;
}
