/**
 * Beginning to type in the selected shape or cell. The first letter comes into the pane's unseen field, and goes on to one
 * of `catchKeys`, which takes the next ones. A word that an input method has begun stays there; the pane gets a new field.
 * The text shows the word once it is open. What an input method may be writing stays in its field until a press writes no
 * letter, or the keyboard goes elsewhere. Then `TypingSession` takes the word, and `type` does that press and the later
 * ones. Where the user has left the text before it was open, `typeInPassing` writes the word into it.
 */
import { flushSync } from "react-dom";
import { mayUseInputMethod, wholeWord } from "../../common/composition.ts";
import { type } from "../../common/early-typing.ts";
import { notices } from "../../common/index.ts";
import { afterChanges, isChanging, meantBy } from "../deck/changes.ts";
import { timesEnded } from "../deck/draft.ts";
import { allDone, select } from "../deck/edit.ts";
import { cellOf, layoutOf } from "../deck/nodes.ts";
import { chosenAgain, type DeckState, deck } from "../deck/state.ts";
import { texts } from "../texts.ts";
import { type CaughtKeys, catchKeys } from "./catch-keys.ts";
import { typeInPassing } from "./in-passing.ts";
import { choosingPlace, readText, takesLetters, textPlaceIn } from "./place.ts";
import { TypingSession, typing } from "./session.ts";
import { learnFonts } from "./styles.ts";

export interface Start {
  /** The caret comes as near as it can to this place of the screen; else it is at the end. */
  readonly at?: { left: number; top: number };
  /** A double click there: its word is selected. */
  readonly isDouble?: boolean;
  /** What stands there is selected, as everywhere that Tab leads. */
  readonly isWhole?: boolean;
  /** The place across a table in which the user goes up or down. */
  readonly across?: number;
  /** What has been typed already. */
  readonly text?: string;
  /** A pane's field, in which an input method is putting the first word together. */
  readonly composer?: HTMLTextAreaElement;
  /** An edit under way that ends the draft and makes the place. It gives the state in which that is chosen. */
  readonly after?: Promise<DeckState | undefined>;
}

/** A text that is being opened. */
let opening: { readonly keys: CaughtKeys; ended: number } | undefined;

export async function startTyping(start: Start = {}): Promise<void> {
  const { at, text = "", composer, after } = start;
  if (!after && tellOfDiagram()) return;
  // A command, as that to save, has taken the keyboard from what was being typed.
  if (!at && !after && opening?.ended === timesEnded()) return opening.keys.goOn(text, composer);
  const ending = after ?? allDone();
  const meant = meantBy(deck.now);
  const isNewest = () => opening === own;
  const giveUp = () => {
    if (isNewest()) opening = undefined;
  };
  const keys = catchKeys(text, giveUp, composer);
  const own = { keys, ended: timesEnded() };
  opening = own;
  let session: TypingSession | undefined;
  /** Where the text belongs, wherever the user has gone since. */
  let chosen: DeckState | undefined;
  try {
    let before = deck.now;
    const made = await ending.finally(() => {
      before = meant();
    });
    // Words for a place that could not be made belong to no other text.
    chosen = after ? (made ?? undefined) : before;
    const isStillHere = after ? keys.areCaught() : before.moves === deck.now.moves;
    // Of two clicks the second says where the caret goes.
    if (isStillHere) {
      // The word shows where it will stand, also while it is being put together.
      if (mayUseInputMethod() && /^\S/.test(keys.typed().text))
        deck.set({ selection: choosingPlace(deck.now).selection });
      session = await openSession(isNewest);
      own.ended = timesEnded();
    }
  } finally {
    session?.begin(start);
    // From the mouse to the keys is a long way.
    if (session && !at) await keys.written(letters => session?.show(letters));
    await wholeWord();
    if (isNewest()) opening = undefined;
    const isHere = keys.areCaught();
    const { text, later } = keys.typed();
    keys.release();
    session?.take(text, isHere);
    const place = chosen && choosingPlace(chosen);
    // Where no text is selected each key does what it does there, and the first letter finds a place for the words.
    const isForSlide = !session && isHere && chosen && !takesLetters(chosen);
    if (!session && !isForSlide && text && place && takesLetters(place))
      await typeInPassing(place, text, start.isWhole);
    if (session || isHere) await type(isForSlide ? text + later : later, true);
  }
}

/** Whether the words of a diagram are meant, which cannot be edited. The user is told, and has all of it selected. */
function tellOfDiagram(): boolean {
  const { nodes, group } = deck.now.selection;
  const diagram = [group, ...nodes].find(node => node?.type === "group" && node.isDiagram);
  if (!diagram) return false;
  select({ nodes: [diagram] });
  notices.note(texts.diagramFixed);
  return true;
}

/**
 * For a key that was pressed on a slide or in the list of slides, with the letters that it has written, or begun to write
 * in `composer`: whether it opens a text.
 */
export function typeByKey(text = "", composer?: HTMLTextAreaElement): boolean {
  // What is being made will be selected.
  if (!isChanging()) {
    const isWord = composer || text.trim();
    if (isWord && tellOfDiagram()) return !composer;
    const chosen = isWord ? choosingPlace(deck.now) : deck.now;
    if (!takesLetters(chosen)) return false;
    if (chosen !== deck.now) select(chosen.selection);
  }
  void startTyping({ text, composer });
  return true;
}

async function openSession(isNewest: () => boolean): Promise<TypingSession | undefined> {
  const [node, ...others] = deck.now.selection.nodes;
  if (others.length) return;
  if (node?.type === "table" && !cellOf(node, deck.now.selection.cell)) {
    select({ nodes: [node], cell: { row: 0, col: 0 } });
  }
  // In its turn: while others change the slide, the host knows its elements by other ids than the page.
  const found = await afterChanges(async () => {
    const place = textPlaceIn(deck.now);
    const paragraphs = place && (await readText(place));
    return paragraphs && { place, paragraphs };
  });
  const now = textPlaceIn(deck.now);
  const again = found && textPlaceIn(chosenAgain(found.place.given));
  const isSame =
    now?.node === again?.node &&
    now?.cell?.row === again?.cell?.row &&
    now?.cell?.col === again?.cell?.col;
  if (!found || !now || !isSame || !isNewest()) return;
  learnFonts(layoutOf(now.node, now.cell));
  const session = new TypingSession(now, found.paragraphs, startTyping);
  flushSync(() => typing.set({ session, state: session.view.state }));
  return session;
}
