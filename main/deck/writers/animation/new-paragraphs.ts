import type { SlideModel } from "../../model/index.ts";
import { readSlideAnimations } from "./read-timing.ts";
import { writeSlideAnimations } from "./write-timing.ts";

/** A paragraph that an edit has added, and the one above it. */
export interface AddedParagraph {
  readonly place: number;
  readonly above: number;
}

/** Lets new paragraphs of a shape come like those above them: a list that is shown line by line stays one. */
export function animateLikeAbove(
  slide: SlideModel,
  spid: number,
  added: readonly AddedParagraph[],
): void {
  const entries = readSlideAnimations(slide);
  const count = entries.length;
  const playedOn = (place: number) =>
    entries.filter(entry => entry.spid === spid && entry.paragraph === place);
  for (const { place, above } of added) {
    if (playedOn(place).length > 0) continue;
    for (const entry of playedOn(above)) {
      let at = entries.indexOf(entry) + 1;
      // What plays with the line above goes on playing with it.
      if (entry.trigger === "onClick")
        while (entries[at] && entries[at]?.trigger !== "onClick") at++;
      entries.splice(at, 0, { ...entry, paragraph: place });
    }
  }
  if (entries.length > count) writeSlideAnimations(slide, entries);
}
