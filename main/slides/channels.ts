/** The forms of the tables from which `host.ts` answers pages. */
import type { Events, Requests } from "../../bridge/define.ts";
import type {} from "../../bridge/records/index.ts";
import type { Handlers } from "../common/channels.ts";
import type { SlidesSession } from "./session/session.ts";
import type { SlidesView } from "./views.ts";

/** Channels that are answered for any slides page. */
export type ViewChannels = Handlers<SlidesView>;

/** Channels that work on the deck of the asking page. One without a deck gets null, or what stands below. */
export type DeckChannels = Handlers<SlidesSession>;

const noFile = { ok: false, error: "no file open" } as const;

export const repliesWithoutDeck: { readonly [C in keyof Requests]?: ReturnType<Requests[C]> } = {
  "slides:is-dirty": false,
  "slides:history-batch-begin": false,
  "slides:cowork-ap": { applied: false },
  "slides:cowork-giu": false,
  "slides:cowork-xong": false,
  "slides:cowork-da-luu": false,
  "slides:cowork-dau": { notes: [], digest: "" },
  "slides:cowork-truoc": { states: [], steps: [], isAhead: false },
  "slides:save": noFile,
  "slides:save-as": noFile,
  "slides:save-toi": noFile,
  "slides:get-sections": [],
  "slides:get-notes": "",
  "slides:set-notes": false,
  "slides:get-comments": [],
  "slides:get-slide-links": [],
  "slides:get-run-links": [],
  "slides:get-header-footer": { footer: null, slideNum: false, date: null },
  "slides:get-transition": "none",
  "slides:set-transition": false,
  "slides:set-advance-times": false,
  "slides:get-animations": [],
  "slides:set-animations": false,
  "slides:get-told": [],
  "slides:get-shape-keys": [],
  "slides:copy-slide": false,
  "slides:copy-elements": 0,
  "slides:font-missing": [],
  "ai:save-sidecar": { ok: false },
};

/** Sends an event to those of some views that still exist. */
export function tell<C extends keyof Events>(
  listeners: readonly (SlidesView | undefined)[],
  event: C,
  ...values: Parameters<Events[C]>
): void {
  for (const view of listeners) view?.page.send(event, ...values);
}
