/**
 * Several people in one document. The page spreads `coworkMembers` as its area `cowork`, has the setting `sockets`
 * and `ws: wss:` in its content policy. It gives `useCowork` its document as `SharedWork`, puts `CoworkControls` in
 * its frame's `aside`, and calls `room.flush()` after every edit.
 */
export { CoworkControls } from "./controls.tsx";
export type { Person } from "./presence.ts";
export type { RoomStart, SharedWork } from "./shared-work.ts";
export { type Cowork, useCowork, useSavedInRoom } from "./use-cowork.ts";
