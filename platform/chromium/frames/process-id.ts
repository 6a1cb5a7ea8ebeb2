import { takingTurns } from "../../turns.ts";
import type { Session } from "../browser/devtools.ts";

/** The browser makes one trace at a time. */
const inTurn = takingTurns();

/** The process of a frame in a window, also of one that hangs. Only the head of a trace names it. */
export function processOfFrame(window: Session, frameId: string): Promise<number | undefined> {
  return inTurn(async () => {
    const frames: { frame: string; processId?: number }[] = [];
    const complete = Promise.withResolvers<void>();
    const stops = [
      window.detached.once(complete.resolve),
      window.events.on(({ method, params }) => {
        if (method === "Tracing.tracingComplete") complete.resolve();
        if (method !== "Tracing.dataCollected") return;
        for (const { name, args } of params.value) {
          if (name === "TracingStartedInBrowser") frames.push(...(args.data?.frames ?? []));
        }
      }),
    ];
    try {
      const includedCategories = ["disabled-by-default-devtools.timeline"];
      await window.send("Tracing.start", {
        traceConfig: { includedCategories, excludedCategories: ["*"] },
      });
      await window.send("Tracing.end");
      await complete.promise;
      return frames.find(({ frame }) => frame === frameId)?.processId;
    } finally {
      for (const stop of stops) stop();
    }
  });
}
