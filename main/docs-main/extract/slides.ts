/**
 * Turns the slides of a deck into one text, a block for each slide under its heading, with empty
 * parts left out and a blank line between blocks.
 */
export interface ToldPage {
  readonly number: number;
  readonly text: string;
  readonly isHidden?: boolean;
  readonly notes?: string;
  readonly comments?: readonly string[];
}

/** The texts of a deck's slides, each under its number. */
export function slidesAsText(slides: readonly ToldPage[]): string {
  return slides
    .map(({ number, text, isHidden, notes, comments = [] }) => {
      const heading = `## Slide ${number}${isHidden ? " (hidden)" : ""}`;
      const remarks = comments.map(one => `Comment by ${one}`);
      // Notes that hold nothing but line ends become empty here, so no bare "Notes:" is written.
      const said = notes?.replace(/\n+$/, "");
      return [heading, text, said && `Notes: ${said}`, ...remarks].filter(Boolean).join("\n");
    })
    .join("\n\n");
}
