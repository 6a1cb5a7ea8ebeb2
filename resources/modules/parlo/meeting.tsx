/*
 * Shows one open room, keeps it up to date by asking again at intervals, and turns the user's own
 * camera, microphone and screen on and off. The visit gives the room's first state; each
 * successful reply replaces it, and a reply that the room is gone leads back to the lobby. The
 * streams are only shown in video elements here. Leaving unmounts the component, upon which
 * useCapture stops the devices.
 */
import { useEffect, useState } from "react";
import { Badge, Button, Notice } from "../../../ui/index.ts";
import { type Capture, useCapture } from "./capture.ts";
import { askForRoom, closeRoom, type Visit } from "./service.ts";
import { texts } from "./texts.ts";

const REFRESH_MS = 4000;
/**
 * Functions, so that the browser asks for a device only when its button is pressed and not when
 * the room opens.
 */
const camera = () => navigator.mediaDevices.getUserMedia({ video: true });
const microphone = () => navigator.mediaDevices.getUserMedia({ audio: true });
const screen = () => navigator.mediaDevices.getDisplayMedia({ video: true });

/** An open room: who is there, and what of the user's own devices is on. */
export function Meeting({ visit, onLeave }: { visit: Visit; onLeave: (reason?: string) => void }) {
  const [room, setRoom] = useState(visit.room);
  // Kept apart from the message of the refresh: a refresh that succeeds clears its own message and
  // must not wipe out why closing failed. When both are set, this one is shown.
  const [stillOpen, setStillOpen] = useState<string>();
  const [unreached, setUnreached] = useState<string>();
  // These are hook calls, so the list must keep its length and order in every render. The next
  // statement also relies on the order: camera first, microphone second, screen third.
  const devices = [
    { name: texts.camera, capture: useCapture(camera) },
    { name: texts.microphone, capture: useCapture(microphone) },
    { name: texts.screen, capture: useCapture(screen) },
  ];
  const [own, , shared] = devices.map(({ capture }) => capture);

  useEffect(() => {
    const timer = setInterval(async () => {
      // The job that joins a room serves as the refresh too, since its reply brings the room as it
      // is now.
      const answer = await askForRoom("vao", { ma: visit.room.ma });
      // A failure other than a missing room leaves the last known people on screen and shows the
      // reason until a refresh succeeds.
      setUnreached("room" in answer ? undefined : answer.error);
      if ("room" in answer) setRoom(answer.room);
      else if (answer.gone) onLeave(texts.closed);
    }, REFRESH_MS);
    // Stops the timer when the component goes or the visit changes, so that two timers never run
    // side by side.
    return () => clearInterval(timer);
  }, [visit, onLeave]);

  const close = async () => {
    // A room that is already closed counts as success, because closeRoom takes a 404 for that; the
    // user then leaves as usual.
    const problem = await closeRoom(room);
    setStillOpen(problem);
    if (!problem) onLeave();
  };

  return (
    <main className="meeting">
      <header className="meeting-head">
        <h1>{room.ten}</h1>
        <RoomCode code={room.ma} />
      </header>
      <ul className="meeting-people" aria-label={texts.people}>
        {shared?.stream && (
          <li className="tile tile-screen">
            <Picture capture={shared} name={texts.screen} />
          </li>
        )}
        {room.nguoi.map(({ user, ten }) => (
          <li key={user} className="tile">
            {user === visit.me && own?.stream ? (
              <Picture capture={own} name={texts.camera} />
            ) : (
              <span className="tile-initial" aria-hidden="true">
                {ten.trim().split(/\s+/).at(-1)?.[0]}
              </span>
            )}
            <span className="tile-name">
              {ten} {user === visit.me && <Badge>{texts.you}</Badge>}
            </span>
          </li>
        ))}
      </ul>
      <footer className="meeting-foot">
        {(stillOpen ?? unreached) && <Notice tone="danger">{stillOpen ?? unreached}</Notice>}
        {devices.some(({ capture }) => capture.failed) && (
          <Notice tone="warning">{texts.noDevice}</Notice>
        )}
        {devices.some(({ capture }) => capture.stream) && <Notice>{texts.onlyYou}</Notice>}
        <div className="meeting-controls">
          {devices.map(({ name, capture }) => (
            <Button
              key={name}
              look={capture.stream ? "primary" : undefined}
              aria-pressed={capture.stream !== undefined}
              disabled={capture.busy}
              onClick={capture.toggle}
            >
              {name}
            </Button>
          ))}
          <Button onClick={() => onLeave()}>{texts.leave}</Button>
          {room.chu === visit.me && (
            <Button look="danger" onClick={close}>
              {texts.closeRoom}
            </Button>
          )}
        </div>
      </footer>
    </main>
  );
}

function Picture({ capture, name }: { capture: Capture; name: string }) {
  return (
    <video
      aria-label={name}
      autoPlay
      muted
      playsInline
      ref={video => {
        // A stream cannot be given as an attribute, so it is set on the element. React calls this
        // new function after each render, and setting the same stream again would make the video
        // load anew, hence the comparison.
        if (video && video.srcObject !== capture.stream) video.srcObject = capture.stream ?? null;
      }}
    />
  );
}

function RoomCode({ code }: { code: string }) {
  // Set only once the browser has taken the text, so the check sign does not appear before that.
  const [copied, setCopied] = useState(false);
  return (
    <span className="room-code">
      {texts.code}: <code>{code}</code>
      <Button
        small
        icon={copied ? "check" : "copy"}
        onClick={() => navigator.clipboard.writeText(code).then(() => setCopied(true))}
      >
        {copied ? texts.copied : texts.copy}
      </Button>
    </span>
  );
}
