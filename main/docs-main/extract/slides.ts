/** The texts of a deck's slides, each under its number. */
export function slidesAsText(slides: readonly (readonly [number: number, text: string])[]): string {
  return slides.map(([number, text]) => `## Slide ${number}${text && `\n${text}`}`).join("\n\n");
}
