/**
 * Undo for the note's field. The browser's own knows only what is typed, and typing needs the keyboard, which the
 * agent must not take from somebody who is writing in the conversation.
 */

/** Takes the place of the characters from `start` to `end`. */
interface Change {
  readonly start: number;
  readonly end: number;
  readonly text: string;
  /** What is selected after it. Without this the caret stands behind its text. */
  readonly selected?: readonly [start: number, end: number];
}

const MAX_STEPS = 500;
/** Typing that goes on within this time is one step. */
const PAUSE_MS = 1000;
const typing = /^(insertText|insertCompositionText|deleteContent(Back|For)ward)$/;

class FieldHistory {
  readonly #field: HTMLTextAreaElement;
  readonly #undone: Change[] = [];
  readonly #done: Change[] = [];
  /** The text before the step that is still growing. */
  #before: string | undefined;
  #lastTyped = Number.NEGATIVE_INFINITY;

  constructor(field: HTMLTextAreaElement) {
    this.#field = field;
    field.addEventListener("beforeinput", event => this.#beforeInput(event));
    field.addEventListener("keydown", event => this.#keyDown(event));
    field.addEventListener("pointerdown", () => this.#endStep());
  }

  /** Changes the text as one step, and leaves the keyboard where it is, and the selection if none is given. */
  replace(text: string, start: number, end: number, selected?: Change["selected"]): void {
    this.#endStep();
    this.#record(this.#apply({ start, end, text, ...(selected && { selected }) }, "preserve"));
  }

  #beforeInput(event: InputEvent): void {
    const { inputType, timeStamp } = event;
    if (inputType.startsWith("history")) {
      this.#travel(event, inputType === "historyUndo");
      return;
    }
    const isTyping = typing.test(inputType);
    const goesOn = isTyping && timeStamp - this.#lastTyped < PAUSE_MS;
    // Text that is dragged elsewhere leaves and arrives in one step.
    if (!goesOn && inputType !== "insertFromDrop") this.#endStep();
    this.#before ??= this.#field.value;
    this.#lastTyped = isTyping ? timeStamp : Number.NEGATIVE_INFINITY;
  }

  #keyDown(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (/^(Arrow|Page|Home|End)/.test(event.key)) this.#endStep();
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
    const key = event.key.toLowerCase();
    if (key === "z" || key === "y") this.#travel(event, key === "z" && !event.shiftKey);
  }

  #travel(event: Event, isBack: boolean): void {
    event.preventDefault();
    this.#endStep();
    const [from, to] = isBack ? [this.#done, this.#undone] : [this.#undone, this.#done];
    const change = from.pop();
    if (!change) return;
    to.push(this.#apply(change, "end"));
    showCaret(this.#field);
  }

  #endStep(): void {
    const before = this.#before;
    this.#before = undefined;
    if (before === undefined || before === this.#field.value) return;
    this.#record(changeBetween(this.#field.value, before));
  }

  #record(reversal: Change): void {
    // A copy: a slice would keep the whole text that it was cut from in memory.
    if (this.#done.push(structuredClone(reversal)) > MAX_STEPS) this.#done.shift();
    this.#undone.length = 0;
  }

  /** Gives the change that takes this one back. */
  #apply({ start, end, text, selected }: Change, selection: SelectionMode): Change {
    const field = this.#field;
    const { value: before, selectionStart, selectionEnd } = field;
    field.setRangeText(text, start, end, selection);
    if (selected) field.setSelectionRange(...selected);
    field.dispatchEvent(new InputEvent("input", { bubbles: true }));
    // The field may have changed the text's line ends.
    const newEnd = end + field.value.length - before.length;
    const reversal = { start, end: newEnd, text: before.slice(start, end) };
    return selected ? { ...reversal, selected: [selectionStart, selectionEnd] } : reversal;
  }
}

const histories = new WeakMap<HTMLTextAreaElement, FieldHistory>();

/** A field's history, which begins with the first call. */
export function historyOf(field: HTMLTextAreaElement): FieldHistory {
  const history = histories.get(field) ?? new FieldHistory(field);
  histories.set(field, history);
  return history;
}

/** The smallest single change that makes one text the other. */
export function changeBetween(from: string, to: string): Change {
  const shorter = Math.min(from.length, to.length);
  let start = 0;
  while (start < shorter && from[start] === to[start]) start++;
  let tail = 0;
  while (tail < shorter - start && from.at(-1 - tail) === to.at(-1 - tail)) tail++;
  return { start, end: from.length - tail, text: to.slice(start, to.length - tail) };
}

/** Gives a field the keyboard and scrolls to its caret, which the browser does only when the field gets it anew. */
export function showCaret(field: HTMLTextAreaElement): void {
  field.blur();
  field.focus();
}
