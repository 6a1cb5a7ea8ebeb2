/** The page asks for its deck before its other modules run: they take as long as the host needs for the first slide. */
import { tavri } from "../tavri.ts";
import { fitWidthPx } from "./state.ts";

/** This is the window on the second screen, which has no deck of its own. */
export const isAudience =
  new URLSearchParams(globalThis.location?.search).get("mode") === "audience";

export const tabDeck = isAudience
  ? Promise.resolve(null)
  : tavri.deck.pending(fitWidthPx, { firstSlideAlone: true, picturesLater: true });
// Whoever shows the deck tells of it.
tabDeck.catch(() => {});
