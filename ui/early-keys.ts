/**
 * What is typed before its place is there, as one text: in order with the words stand the presses that write no letter,
 * each between two signs that no keyboard has.
 */

/** A press as its event tells it. */
export interface Press {
  readonly key: string;
  readonly code?: string;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
  readonly altKey?: boolean;
  readonly shiftKey?: boolean;
}
interface PressEvent extends Press {
  readonly repeat: boolean;
  readonly isComposing: boolean;
  getModifierState(key: string): boolean;
}

/**
 * The text after a press that a text field would not add to it; undefined where the field does it by itself. Also
 * sent to pages as source text: it must not use anything from outside itself.
 */
export function withPress(typed: string, press: PressEvent): string | undefined {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = press;
  const isHeld = (ctrlKey || metaKey || altKey) && !press.getModifierState("AltGraph");
  if (press.isComposing) return undefined;
  if (!isHeld && key === "Backspace") {
    // With no letter before it, it may be meant for one that the document has got already.
    return /(^|[\b\ufdd1])$/.test(typed) ? `${typed}\b` : undefined;
  }
  // Also as the first: the document may have the words before it already, and what Tab led to here would get the rest.
  if (!isHeld && key === "Tab" && !shiftKey) return `${typed}\t`;
  // F10 and F11 are the window's.
  const isNamed =
    /^(F([1-9]|12)|Arrow\w+|Home|End|Page\w+|Backspace|Delete|Insert|Escape|Tab)$/.test(key) ||
    (key === "Enter" && shiftKey);
  if (!isNamed && !(isHeld && /^(.|Enter)$/u.test(key))) return undefined;
  const kept = `\ufdd0${JSON.stringify({ key, code, ctrlKey, metaKey, altKey, shiftKey })}\ufdd1`;
  // Nothing shows yet: whoever presses a shortcut again means it once.
  const isAgain = !isNamed && (press.repeat || typed.endsWith(kept));
  return isAgain ? typed : typed + kept;
}

/** Such a text of before anything shows: whoever chooses with Enter and presses it again, out of habit, means no line. */
export const withoutIdleEnters = (typed: string): string => typed.replace(/^\n+/, "");

/** Such a text, press by press. */
export function pressesOf(typed: string): Press[] {
  const keys: Readonly<Record<string, string>> = { "\n": "Enter", "\t": "Tab", "\b": "Backspace" };
  return typed
    .split(/(\ufdd0.*?\ufdd1)/)
    .flatMap<Press>(part =>
      part.startsWith("\ufdd0")
        ? [JSON.parse(part.slice(1, -1))]
        : [...part].map(letter => ({ key: keys[letter] ?? letter })),
    );
}

/** Whether a press writes the letter that is its key. */
export function isLetter({ key, ctrlKey, metaKey, altKey }: Press): boolean {
  return [...key].length === 1 && !ctrlKey && !metaKey && !altKey;
}
