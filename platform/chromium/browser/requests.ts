/*
 * Holds back a session's requests that match the patterns and answers each paused one with what
 * `decide` says: continue, fail or redirect. The listener is in place before `Fetch.enable` is
 * told, so no early pause is missed.
 */
import type { Session } from "./devtools.ts";

export interface PausedRequest {
  readonly address: string;
  readonly frameId: string;
}

/** Let it go on, fail it, or lead it to another address. */
export type Decision = "allow" | "refuse" | { readonly lead: string };

/** Decides about a page's requests before the browser carries them out. */
export function interceptRequests(
  session: Session,
  patterns: readonly { readonly urlPattern: string; readonly resourceType?: string }[],
  decide: (request: PausedRequest) => Decision | Promise<Decision>,
): void {
  if (!patterns.length) return;
  session.events.on(async ({ method, params }) => {
    // The session's other events arrive here too.
    if (method !== "Fetch.requestPaused") return;
    const { requestId, request, frameId } = params;
    const decision = await decide({ address: request.url, frameId });
    if (decision === "allow") session.tell("Fetch.continueRequest", { requestId });
    else if (decision === "refuse") {
      session.tell("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
    } else {
      // A 302 leaves the second request to the browser, so a page sees an ordinary redirect to the
      // address in `lead`.
      const responseHeaders = [{ name: "Location", value: decision.lead }];
      session.tell("Fetch.fulfillRequest", { requestId, responseCode: 302, responseHeaders });
    }
  });
  session.tell("Fetch.enable", { patterns });
}
