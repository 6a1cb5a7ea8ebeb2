/**
 * The text of slides for Pirro: what their pages show, in the order of reading. And the way back: what Pirro writes, as
 * slides keep it.
 */
export { type ToldElement, type ToldSlide, toldLines, toldSlide } from "./slide.ts";
export { storedParagraphs } from "./stored.ts";
