/** Which pane has the keyboard, or gets it back after a menu, a form or a show. */
import { earlyDocument } from "../../../../ui/early-field.ts";
import { isLetter, withPress } from "../../../../ui/early-keys.ts";
import { isComposing, wholeWord } from "../../common/composition.ts";
import { type } from "../../common/early-typing.ts";
import { Store } from "../../common/store.ts";
import { afterChanges, isChanging } from "./changes.ts";
import { isTyping } from "./draft.ts";
import { type DeckState, deck, indexOfSlide } from "./state.ts";

const panes = { slide: ".canvas", strip: ".strip", notes: ".notes textarea" };
type Pane = keyof typeof panes;

/** `moves` grows whenever the user brings the keyboard elsewhere. */
export const keyboard = new Store<{ readonly pane: Pane; readonly moves: number }>({
  pane: "slide",
  moves: 0,
});

/** To be told of everything in the panes that gets the keyboard. */
export function keyboardCameTo(element: Element): void {
  lost = { letters: 0, moves: 0 };
  const { moves } = keyboard.now;
  const names = Object.keys(panes) as Pane[];
  const pane = names.find(name => element.closest(panes[name])) ?? "slide";
  if (pane !== keyboard.now.pane) keyboard.set({ pane, moves: moves + 1 });
}

export function focusPane(): void {
  const { pane } = keyboard.now;
  const element =
    document.querySelector<HTMLElement>(panes[pane]) ??
    document.querySelector<HTMLElement>(panes.slide);
  // Else a text within it would keep the keyboard.
  (fieldOf(element) ?? element)?.focus({ preventScroll: true });
}

/** For a new slide that is asked for by a key: an input method loses the letter that is typed while the keyboard moves. */
export function goToStrip(): void {
  keyboard.set({ pane: "strip" });
  focusPane();
}

/** The one that waits for a first letter. */
const fieldOf = (pane: Element | null) => pane?.shadowRoot?.querySelector("textarea");

/** Whether an input method writes a text in the field of a pane, where it has begun to. */
function isWriting(): boolean {
  const pane = document.activeElement;
  const field = pane?.shadowRoot?.activeElement;
  return !!field && field !== fieldOf(pane);
}

/** A small picture is there before the window's dialog, in which it was chosen, has given the keyboard back. */
const isWithNone = () => document.activeElement === document.body;

/** Letters in a row that were typed on a pane, where they write nothing. */
let lost = { letters: 0, moves: 0 };

export function wroteNothing(letters: string): void {
  lost = { moves: deck.now.moves, letters: lostNow() + letters.length };
}

const lostNow = () => (lost.moves === deck.now.moves ? lost.letters : 0);

/** To be told when the pointer is pressed in the panes, before that does anything: what is typed is for where it was begun. */
export function beforePointer(): void {
  if (isWriting()) focusPane();
}

/** To be told of each press in the panes before it does anything: not all are meant for the slide that is shown. */
export function beforePress(event: KeyboardEvent): void {
  if (!(event.target as Element).matches(`${panes.slide}, ${panes.strip}`) || isWriting()) return;
  if (!correctsLost(event) && !isForNext(event)) return;
  event.preventDefault();
  event.stopPropagation();
}

/** Vietnamese keyboards correct a letter by Backspace, which would delete the slide or what is selected on it. */
function correctsLost(event: KeyboardEvent): boolean {
  const isCorrection = event.key === "Backspace" && lostNow() > 0;
  if (isCorrection) lost.letters--;
  // A letter may come without its name.
  else if (!isLetter(event) && !/^(Shift|Process|Unidentified)$/.test(event.key)) lost.letters = 0;
  return isCorrection;
}

/**
 * Whether a press would act on what is selected while something that will be is still being made, such as what was just
 * pasted: it would lead to another slide, or delete this one. It waits then.
 */
function isForNext(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event;
  const isForSelection =
    /^(Arrow\w+|Delete|Backspace)$/.test(key) && !ctrlKey && !metaKey && !altKey;
  if (!isForSelection || !isChanging() || deck.now.selection.nodes.length > 0) return false;
  void waitForNext(withPress("", event) ?? "");
  return true;
}

/** What is typed after the press waits behind it. Whoever goes elsewhere takes it back: it was not meant for there. */
async function waitForNext(press: string): Promise<void> {
  const early = earlyDocument();
  early.value = press;
  await afterChanges(() => {});
  await wholeWord();
  const isHere = document.activeElement === early;
  early.remove();
  if (!isHere) return;
  focusPane();
  await type(early.value, true);
}

/**
 * For a command that begins now. When it has made something, and the user has not gone elsewhere since, what it made
 * has the keyboard: an element on its slide, a slide in the strip.
 */
export function followMade() {
  const { moves } = keyboard.now;
  // What is typed next is meant for what is being made: it would be lost among the notes.
  const early = document.activeElement?.matches(panes.notes) ? earlyDocument() : undefined;
  function end(): void {
    if (early && isComposing()) return void wholeWord()?.then(end);
    const typed = early && document.activeElement === early ? early.value : "";
    early?.remove();
    if (!early || !isWithNone()) return;
    focusPane();
    void type(typed, true);
  }
  return {
    end,
    made(before: DeckState, made: DeckState): void {
      const isNewSlide = indexOfSlide(made.slides[made.slideIndex], before.slides) < 0;
      const pane = made.selection.nodes.length > 0 ? "slide" : isNewSlide ? "strip" : undefined;
      const isHere = made.moves === deck.now.moves && moves === keyboard.now.moves && !isTyping();
      if (made === before || !pane || !isHere) return;
      keyboard.set({ pane });
      // A form, or a text that is about to open, has the keyboard until it is done.
      const isFree = document.activeElement?.closest(".deck-panes") && !isWriting();
      if (isFree || isWithNone()) focusPane();
    },
  };
}
