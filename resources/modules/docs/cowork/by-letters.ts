/** How a page takes what the others have typed, step by step, into a text that has steps of its own. */
import { receiveTransaction, sendableSteps } from "prosemirror-collab";
import type { Fragment, Node } from "prosemirror-model";
import type { EditorState, Transaction } from "prosemirror-state";
import { ReplaceStep, type Step, Transform } from "prosemirror-transform";
import { CaretAtTaken } from "../editing/at-taken.ts";
import { nodes } from "../model/schema.ts";

/** The plugin only needs to know its own steps from those of the others. */
export const OWN = "own";
const OTHER = "other";

/** What everybody makes of a commit. */
export interface Agreed {
  readonly text: Transform;
  /** How many of the page's own steps it confirms. */
  readonly confirms: number;
}

/** The transaction by which a page takes a commit. */
export function taking(state: EditorState, { text, confirms }: Agreed): Transaction {
  const own = waitingIn(state).slice(0, confirms);
  const others = confirms > 0 ? changeOfMind(own, text) : text.steps;
  const authors = [...own.map(() => OWN), ...others.map(() => OTHER)];
  // Else that caret would become an ordinary one.
  const mapSelectionBackward = !(state.selection instanceof CaretAtTaken);
  return receiveTransaction(state, [...own, ...others], authors, { mapSelectionBackward });
}

/** The steps that the others do not know yet. */
const waitingIn = (state: EditorState): readonly Step[] => sendableSteps(state)?.steps ?? [];

/** From what the user's own steps have made of a text to what all others take them for, which is nearly always the same. */
function changeOfMind(own: readonly Step[], { before, doc, steps }: Transform): readonly Step[] {
  const made = stepped(before, own);
  if (made.doc.eq(doc)) return [];
  return [...made.steps.map((step, i) => step.invert(made.docs[i] as Node)).reverse(), ...steps];
}

function stepped(before: Node, steps: readonly Step[]): Transform {
  const made = new Transform(before);
  for (const step of steps) made.step(step);
  return made;
}

/** Whether a place is gone in which the user has written what the others do not know yet. */
export function losesWords(state: EditorState, tr: Transaction): boolean {
  const written = waitingIn(state).filter(writes).length;
  return written > 0 && waitingIn(state.apply(tr)).filter(writes).length < written;
}

const writes = (step: Step): step is ReplaceStep =>
  step instanceof ReplaceStep && neighboursIn(step.slice.content).some(pair => pair.trim());

/** Whether what the user has just deleted takes along what the others had written there before they knew. */
export function takesAlong(state: EditorState, commit: Agreed): boolean {
  const undone = waitingIn(state).length;
  if (undone === 0 || commit.confirms > 0) return false;
  const { steps, mapping } = commit.text;
  // Behind the others' steps come the user's own, made anew.
  const own = taking(state, commit).mapping.slice(undone + steps.length);
  return steps.some((step, i) => {
    if (!writes(step)) return false;
    const later = mapping.slice(i + 1);
    const [from, to] = [later.map(step.from, 1), later.map(step.from + step.slice.size, -1)];
    return from < to && own.map(from, 1) >= own.map(to, -1);
  });
}

/** The last text that a page and the others have both known, when these are the commits that it has missed. */
export function knownBefore(state: EditorState, confirmed: Node, missed: readonly Agreed[]): Node {
  const confirms = missed.reduce((sum, { confirms }) => sum + confirms, 0);
  return stepped(confirmed, waitingIn(state).slice(0, confirms)).doc;
}

/**
 * Whether a page that has missed commits can take them step by step: then each word stands beside those that its author has
 * written it beside, in the row of a list for which it was meant, and what one has deleted is gone. `known`: the last
 * text that both have known.
 */
export function keepsWords(state: EditorState, known: Node, missed: readonly Agreed[]): boolean {
  if (waitingIn(state).length === 0) return true;
  const both = missed.reduce((state, commit) => state.apply(taking(state, commit)), state).doc;
  const shared = missed.at(-1)?.text.doc ?? known;
  const balance = new Map<string, number>();
  const count = (doc: Node, by: 1 | -1) => {
    for (const pair of [...neighboursIn(doc.content), ...entriesIn(doc)])
      balance.set(pair, (balance.get(pair) ?? 0) + by);
  };
  count(both, 1);
  count(known, 1);
  count(shared, -1);
  count(state.doc, -1);
  return balance.values().every(left => left === 0);
}

/** The words of each row, with the first cell that says in letters what the row is about. */
function entriesIn(doc: Node): string[] {
  const entries: string[] = [];
  doc.descendants(({ type, children }) => {
    if (type !== nodes.row) return true;
    const subject = children.find(cell => /\p{L}/u.test(cell.textContent));
    const words = children
      .filter(cell => cell !== subject)
      .flatMap(({ content }) => content.textBetween(0, content.size, " ").split(/\s+/));
    entries.push(...words.map(word => word && `${subject?.textContent}\n${word}`));
    return false;
  });
  return entries;
}

/** Each two words of a line that stand side by side; its first and last one have nothing beside them. */
function neighboursIn(text: Fragment): string[] {
  const shown = ({ attrs }: Node) => ` ${attrs.text ?? attrs.xml} `;
  const lines = text.textBetween(0, text.size, "\n", shown).split("\n");
  return lines.flatMap(line => {
    const words = line.split(/\s+/).filter(Boolean);
    return ["", ...words].map((word, i) => `${word} ${words[i] ?? ""}`);
  });
}
