import { type BridgeObject, event, request, send } from "./define.ts";
import type { DocumentArea } from "./records/index.ts";

/** The members that every document page has, over the channels of its own module. */
export function documentMembers(area: DocumentArea) {
  return {
    places: {
      drive: request(`${area}:noi-luu-trang-thai`),
      browse: request(`${area}:duyet-noi-luu`),
      saveWaiting: send(`${area}:save-waiting`),
      whereabouts: request("document:whereabouts"),
      onMoved: event("document:whereabouts-changed", "nothing"),
    },
    closing: {
      onSaveRequest: event(`${area}:close-save-request`, "nothing"),
      saved: send(`${area}:close-save-result`),
      onSettleRequest: event(`${area}:settle-request`, "nothing"),
      settled: send(`${area}:settled`),
    },
    confirmed: send(`${area}:confirmed`),
    onSaveNow: event(`${area}:save-now`, "nothing"),
    /** The host of DOCX documents asks for all. */
    pickPicture: request("docs:pick-image"),
    /** The host of PDFs makes them for all. */
    fontInPlaceOf: request("pdf:font-in-place-of"),
    language: request("app:get-language"),
  };
}

export type DocumentBridge = BridgeObject<ReturnType<typeof documentMembers>>;
