/*
 * Describes the meeting page's five requests, all on "parlo:" channels; it spreads in none of the
 * document or agent areas that the document pages share.
 */
import { type BridgeObject, request } from "./define.ts";
import type {} from "./records/index.ts";

/** What the meeting window's page sees as `tavri`. */
const members = {
  mayChu: request("parlo:may-chu"),
  dong: request("parlo:dong"),
  window: {
    minimize: request("parlo:window:minimize"),
    maximize: request("parlo:window:maximize"),
    isMaximized: request("parlo:window:isMaximized"),
  },
};

export type MeetingBridge = BridgeObject<typeof members>;
export const meetingBridge = { kind: "meeting", members };
