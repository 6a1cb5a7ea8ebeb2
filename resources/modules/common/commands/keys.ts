import type { Press } from "../../../../ui/early-keys.ts";
import type { Command } from "./command.ts";

/** What a text field does by itself. */
const fieldKeys =
  /^(Ctrl\+(Shift\+)?([ACVXYZ]|Arrow\w+|Home|End|Backspace|Delete)|(Shift\+)?(?!F\d)[^+]+)$/;

export function keysOf({ keys = [] }: Command): readonly string[] {
  return typeof keys === "string" ? [keys] : keys;
}

const arrows: Readonly<Record<string, string>> = { Up: "↑", Down: "↓", Left: "←", Right: "→" };

/** The first of a command's keys, as a menu shows it. */
export function shownKeys(command: Command): string | undefined {
  return keysOf(command)[0]?.replace(/Arrow(\w+)/, (name, way: string) => arrows[way] ?? name);
}

/** The command that a press belongs to. In a text field, the keys for typing and editing stay the field's. */
export function commandFor(
  commands: readonly Command[],
  press: Press,
  inField: boolean,
): Command | undefined {
  const keys = nameOf(press);
  if (inField && fieldKeys.test(keys)) return undefined;
  return commands.find(command => command.when !== false && keysOf(command).includes(keys));
}

/** Whether something in the page has used a press. Those that would leave or reload the window arrive prevented anyway. */
export function isTaken(press: Press & { defaultPrevented: boolean }): boolean {
  return press.defaultPrevented && !/^(Ctrl\+[NR]|(Shift\+)?F5)$/.test(nameOf(press));
}

/** Like "Ctrl+Shift+S". */
export function nameOf({ key, code, ctrlKey, metaKey, altKey, shiftKey }: Press): string {
  // With Shift, or in another alphabet, a key says something else than what is printed on it.
  const printed = /^[a-z]$/i.test(key) ? key : (/^(?:Key|Digit)(.)$/.exec(code ?? "")?.[1] ?? key);
  const held = [(ctrlKey || metaKey) && "Ctrl", altKey && "Alt", shiftKey && "Shift"];
  const name = printed.length === 1 ? printed.toUpperCase() : printed;
  return [...held, name === " " ? "Space" : name].filter(Boolean).join("+");
}
