import { type SyntheticEvent, useEffect, useRef, useState } from "react";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { placed } from "../canvas/marks.tsx";
import { blobAddress } from "../drawing/images.ts";
import { tavri } from "../tavri.ts";
import type { Playhead, ShowState } from "./show-state.ts";
import { texts } from "./texts.ts";

/** Two windows never play quite in step, and winding for less would be heard. */
const SLACK_SECONDS = 0.5;

interface PlayerProps {
  node: RenderNode;
  show: ShowState;
  isMuted?: boolean;
  onPlayhead?(playhead: Playhead): void;
}

/** A film or a sound in its place on the slide. */
export function Player({ node, show, isMuted, onPlayhead }: PlayerProps) {
  const video = useRef<HTMLVideoElement>(null);
  const { address, giveUp } = useMedia(show.index, node.sourceId);
  const { seconds, isPaused } = (!onPlayhead && show.playhead) || {};
  useEffect(() => {
    const element = video.current;
    if (!address || !element || seconds === undefined) return;
    if (Math.abs(element.currentTime - seconds) > SLACK_SECONDS) element.currentTime = seconds;
    if (isPaused) element.pause();
    // Refused only when a pause has overtaken it.
    else element.play().catch(() => {});
  }, [address, seconds, isPaused]);

  const tell = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) =>
    onPlayhead?.({ seconds: currentTarget.currentTime, isPaused: currentTarget.paused });
  const isOnWeb = address && !address.startsWith("blob:");
  return (
    <div className="player" style={placed(node.box)}>
      {address === null && texts.notPlayed}
      {isOnWeb && (
        <a href={address} target="_blank" rel="noopener">
          {texts.onWeb}
        </a>
      )}
      {address && !isOnWeb && (
        <video
          ref={video}
          src={address}
          autoPlay
          controls={onPlayhead !== undefined}
          muted={isMuted}
          onPlay={tell}
          onPause={tell}
          onSeeked={tell}
          onError={giveUp}
        />
      )}
    </div>
  );
}

/** The address is null when there is nothing that plays. A film of the web, which is not loaded, has its own. */
function useMedia(slideIndex: number, sourceId: string) {
  const [address, setAddress] = useState<string | null>();
  useEffect(() => {
    const found = tavri.media.data(slideIndex, sourceId).then(media => {
      const source = media?.dataUrl ?? null;
      if (source?.startsWith("data:")) return blobAddress(source);
      return /^https?:/i.test(source ?? "") ? source : null;
    });
    void found.then(setAddress);
    return () => void found.then(source => source && URL.revokeObjectURL(source));
  }, [slideIndex, sourceId]);
  return { address, giveUp: () => setAddress(null) };
}
