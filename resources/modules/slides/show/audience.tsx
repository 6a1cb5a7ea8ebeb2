/*
 * Draws the stage from slides, show state and ink received through `tavri`, and sends keys and
 * presses back as wishes instead of changing the show itself.
 */
import { useEffect, useState } from "react";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { loadFonts } from "../drawing/fonts.ts";
import { tavri } from "../tavri.ts";
import { useShowKeys } from "./keys.ts";
import type { Ink, ShowState } from "./show-state.ts";
import { Stage } from "./stage.tsx";

/** The window on the second screen. It shows what the speaker's page says, and nothing else. */
export function Audience() {
  const [slides, setSlides] = useState<readonly SlideRender[]>([]);
  const [show, setShow] = useState<ShowState>();
  const [ink, setInk] = useState<Ink>({ strokes: [] });
  useShowKeys(tavri.audience.navigate);
  useEffect(() => {
    // Fonts load first, so no slide is drawn with the wrong letters; null becomes an empty list.
    const take = (scenes: SlideRender[] | null) => loadFonts().then(() => setSlides(scenes ?? []));
    // Subscribed before the first questions below, so no change falls between answer and
    // subscription.
    const subscriptions = [
      tavri.audience.onSync(state => setShow(state as ShowState)),
      tavri.audience.onInk(drawn => setInk(drawn as Ink)),
      tavri.deck.onChanged(deck => take(deck.slides)),
    ];
    void tavri.deck.scenes().then(take);
    // A state already heard through `onSync` wins over this answer, which may be older.
    void tavri.audience
      .ready()
      .then(state => setShow(heard => heard ?? (state as ShowState | null) ?? undefined));
    return () => {
      for (const end of subscriptions) end();
    };
  }, []);
  return (
    <main className="show audience">
      {show && <Stage {...{ slides, show, ink }} onWish={tavri.audience.navigate} />}
    </main>
  );
}
