import { useEffect, useRef, useState } from "react";

export interface Capture {
  readonly stream: MediaStream | undefined;
  /** The device is asked for, or the user is choosing. */
  readonly busy: boolean;
  readonly failed: boolean;
  /** Turns the device on, or off again. */
  toggle(): Promise<void>;
}

/** A camera, a microphone or a screen that can be turned on and off; it is let go with the component. */
export function useCapture(start: () => Promise<MediaStream>): Capture {
  const [stream, setStream] = useState<MediaStream>();
  const [busy, setBusy] = useState(false);
  const [failed, setFailed] = useState(false);
  const shown = useRef(false);

  useEffect(() => () => release(stream), [stream]);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  const turnOn = async () => {
    setBusy(true);
    try {
      const started = await start();
      // The browser's own "stop sharing" and an unplugged device end the track.
      for (const track of started.getTracks()) track.onended = () => setStream(undefined);
      if (shown.current) setStream(started);
      else release(started);
    } catch (error) {
      // A refused picker is a choice, not a fault.
      setFailed((error as Error).name !== "NotAllowedError");
    }
    setBusy(false);
  };
  return {
    stream,
    busy,
    failed,
    toggle: async () => {
      setFailed(false);
      if (stream) setStream(undefined);
      else await turnOn();
    },
  };
}

function release(stream: MediaStream | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
