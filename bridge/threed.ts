/*
 * Builds the object through which a 3D project's page reaches its host, with groups for the
 * project, the catalog and the organs. Members made with `packed` name the single field of their
 * channel's request object, such as `itemId`, while `request` members keep the channel's own
 * signature. Long downloads report through the `onProgress` events, whose records carry a
 * `requestId` or `organId` to match them to what was asked. The shared document members come
 * first, so later groups win over equal names.
 */
import { type BridgeObject, event, packed, request, send } from "./define.ts";
import { documentMembers } from "./document.ts";
import type {} from "./records/index.ts";

/** What the host of 3D projects answers itself. */
export const hostMembers = {
  project: {
    pending: request("3d-view:consume-pending"),
    open: request("3d-view:open-project"),
    read: packed("3d-view:read-project", "path"),
    save: request("3d-view:save-project"),
    export: request("3d-view:export-project"),
    importModel: request("3d-view:import-local-model"),
    close: send("3d-view:close-project"),
    onRenamed: event("3d-view:file-renamed"),
    setDirty: send("3d-view:dirty-changed"),
    saved: send("3d-view:save-request-result"),
    setPresenting: send("3d-view:presenting-changed"),
  },
  catalog: {
    list: request("3d-view:catalog-list"),
    item: packed("3d-view:catalog-item", "itemId"),
    download: request("3d-view:catalog-download"),
    cancel: send("3d-view:catalog-download-cancel"),
    onProgress: event("3d-view:catalog-download-progress"),
    addressOf: packed("3d-view:resolve-asset-url", "verifiedAssetId"),
  },
  organs: {
    status: request("3d-view:hra-catalog"),
    ensure: packed("3d-view:hra-ensure", "organId"),
    prefetch: request("3d-view:hra-prefetch"),
    onProgress: event("3d-view:hra-progress"),
  },
};

/** What the page of a 3D project sees as `tavri`. */
const members = {
  ...documentMembers("3d-view"),
  ...hostMembers,
  theme: request("app:get-theme"),
};

export type ThreedBridge = BridgeObject<typeof members>;
export const threedBridge = { kind: "threed", members };
