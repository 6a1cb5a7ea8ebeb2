/**
 * The agent names slides by their numbers when it last read the deck. The user may have moved or removed some since:
 * each number still means the same slide.
 */
import { deck, indexOfSlide } from "../deck/state.ts";

const orderNow = () => deck.now.slides.map(({ durableId }) => durableId);
type Order = ReturnType<typeof orderNow>;

/** Nothing before the first reading. */
let known: Order | undefined;
let isConfused = false;

/** The agent sees the slides as they stand. */
export function noteNumbers(): void {
  known = orderNow();
  isConfused = false;
}

/** Whether a number is a place in the deck. */
export const areCurrent = (): boolean => !isConfused && (!known || isSame(known, orderNow()));

/** Where the slide of a number stands now. Fails when it is gone. */
export function placeOf(number: number): number {
  if (isConfused) throw new Error("The slides were moved since you read the deck. Call read_deck.");
  const order = known ?? orderNow();
  if (!(number in order))
    throw new Error(`No slide ${number}: they count from 0 to ${order.length - 1}.`);
  const place = indexOfSlide({ durableId: order[number] });
  if (place < 0)
    throw new Error(`Slide ${number} is gone since you read the deck. read_deck lists the others.`);
  return place;
}

/** Runs a step of the agent. When that moves slides which the user has moved too, the deck must be read again. */
export async function keepingNumbers<T>(step: () => Promise<T>): Promise<T> {
  const [wereCurrent, before] = [areCurrent(), orderNow()];
  const result = await step();
  if (isSame(before, orderNow())) return result;
  if (wereCurrent) noteNumbers();
  else isConfused = true;
  return result;
}

const isSame = (one: Order, other: Order) =>
  one.length === other.length && one.every((id, i) => id === other[i]);
