/*
 * Draws one moment of a show from the state it is given: the slide at its step, the film that
 * plays, the ink and a cover. It does not move the show itself; a click becomes a wish for the
 * caller, and its effect comes back as a new show. When that names another slide, useTransition
 * keeps the old one beside it until playTransition is done, while each Frame hands its layers and
 * step to animate.
 */
import {
  type ComponentProps,
  type MouseEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { paintersOf } from "../canvas/hit.ts";
import { Fitted } from "../drawing/fitted.tsx";
import { MediaBadges } from "../drawing/media-badges.tsx";
import { SlideView } from "../drawing/slide-view.tsx";
import { linkOf } from "../text/paragraphs.ts";
import { animate, layered } from "./animations.ts";
import { inkPath, PEN } from "./ink.ts";
import { Player } from "./player.tsx";
import "./show.css";
import type { Ink, Playhead, ShowState, Wish } from "./show-state.ts";
import { texts } from "./texts.ts";
import { playTransition } from "./transitions.ts";

interface StageProps extends ComponentProps<"div"> {
  slides: readonly SlideRender[];
  show: ShowState;
  ink: Ink;
  /** The audience hears its own window. */
  isMuted?: boolean;
  /** For the speaker, who works the film's controls. Without it the film follows the show. */
  onPlayhead?(playhead: Playhead): void;
  /** Without it a click does nothing. */
  onWish?(wish: Wish): void;
}

/** What the audience sees, in either window. */
export function Stage({ slides, show, ink, isMuted, onPlayhead, onWish, ...rest }: StageProps) {
  const scene = slides[show.index];
  // Stands before the early return, since React needs the same hooks in each render.
  const { going, frames } = useTransition(show);
  if (!scene) return null;
  const playing = scene.nodes.find(({ sourceId }) => sourceId === show.playing);

  const click = ({ target }: MouseEvent) => {
    // A film's controls and real links act on the click themselves; without this, a press on pause
    // would count for the show too.
    if (!onWish || (target as Element).closest("video, a")) return;
    const painters = paintersOf(target as Element);
    const link =
      linkOf((target as Element).closest("[data-link]")?.getAttribute("data-link")) ??
      show.cues.links.findLast(({ sourceId }) => painters.has(sourceId))?.target;
    const media = scene.nodes.find(node => "media" in node && painters.has(node.sourceId));
    // Media go before a link on the same element, and only a click that meets neither asks for the
    // next step.
    if (media) onWish({ play: media.sourceId });
    else if (link?.kind === "url") window.open(link.url, "_blank", "noopener");
    else onWish(link ? { slide: link.slideIndex } : "next");
  };
  return (
    // biome-ignore lint/a11y: the window takes the keys that do the same
    <div className="stage" onClick={click}>
      <Fitted size={scene} {...rest}>
        <div ref={frames}>
          {[going, show].map(one => {
            // The slide that goes comes first, the order in which useTransition reads the two
            // children. The key by slide lets React keep a frame's elements when the slide that
            // came becomes the one that goes.
            const shown = one && slides[one.index];
            return shown && <Frame key={one.index} scene={shown} show={one} />;
          })}
        </div>
        {playing && <Player key={playing.id} node={playing} {...{ show, isMuted, onPlayhead }} />}
        <svg className="ink" aria-hidden="true">
          <path d={inkPath(ink.strokes)} stroke={PEN.colour} strokeWidth={PEN.width} />
          {ink.pointer && <circle cx={ink.pointer.x} cy={ink.pointer.y} r={7} />}
        </svg>
      </Fitted>
      {show.cover && (
        <div className="cover" data-cover={show.cover}>
          {show.cover === "end" && texts.end}
        </div>
      )}
    </div>
  );
}

/** Keeps the slide before on the stage for as long as the transition from it lasts. */
function useTransition(show: ShowState) {
  const frames = useRef<HTMLDivElement>(null);
  const [seen, setSeen] = useState<{ show: ShowState; going?: ShowState }>({ show });
  if (seen.show !== show) {
    const moves = show.plays && show.cues.transition !== "none";
    // A click or a cover on the same slide lets a running transition go on. Another slide replaces
    // it, and one reached by going back has none.
    const going = seen.show.index === show.index ? seen.going : moves ? seen.show : undefined;
    setSeen({ show, going });
  }
  const { going } = seen;
  const { transition } = seen.show.cues;
  useLayoutEffect(() => {
    const [old, next] = frames.current?.children ?? [];
    if (!going || !old || !next) return;
    // If another slide came meanwhile, going is a different object, and the end of the older
    // transition must not take it away.
    void playTransition(transition, next, old).then(() =>
      setSeen(now => (now.going === going ? { show: now.show } : now)),
    );
  }, [going, transition]);
  return { going, frames };
}

function Frame({ scene, show: { cues, step, plays } }: { scene: SlideRender; show: ShowState }) {
  const ref = useRef<HTMLDivElement>(null);
  // The audience gets a new copy of the cues with every message, and must not play them again.
  const script = JSON.stringify(cues.animations);
  const animations = useMemo((): ShowState["cues"]["animations"] => JSON.parse(script), [script]);
  const layers = useMemo(() => layered(scene, animations), [scene, animations]);
  // Runs before the browser paints, so the slide is not seen without what animate sets for its
  // step.
  useLayoutEffect(() => {
    if (ref.current) animate(ref.current, layers, animations, step, plays);
  }, [layers, animations, step, plays]);
  return (
    <div ref={ref} className="frame">
      <SlideView scene={layers} />
      <MediaBadges scene={scene} />
    </div>
  );
}
