import { filled } from "../language.ts";
import { notices } from "../notices.ts";
import { texts } from "../texts.ts";

/** Tells the user of pictures that a paste could not bring. */
export function tellLost(count: number): void {
  if (count > 0) notices.note(filled(texts.notPasted, count));
}
