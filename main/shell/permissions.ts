import { platform } from "../../platform/current.ts";
import type { Page, Partition, PermissionDetails } from "../../platform/index.ts";
import { shell } from "../common/shell/state.ts";

/** Asked for each time; every other permission is granted. */
const guarded = new Set([
  "media",
  "geolocation",
  "midi",
  "midiSysex",
  "hid",
  "serial",
  "usb",
  "idle-detection",
]);

/**
 * Decides for every partition, present and future, what pages may use. `allowsMedia` names the pages that may use
 * the camera and the microphone.
 */
export function installPermissionPolicy(
  allowsMedia: (page: Page | undefined) => boolean = () => false,
): void {
  const install = (partition: Partition) =>
    partition.setPermissionRule((page, permission, details) => {
      if (!guarded.has(permission)) return true;
      // Staff check in with their position, on the main page alone and on no site that it embeds.
      if (permission === "geolocation") {
        return partition.name === "" && page !== undefined && page === shell.mainWindow?.page;
      }
      if (permission !== "media") return false;
      return mediaRequestKind(details) === "man-hinh" || allowsMedia(page);
    });
  install(platform.partitions.default);
  platform.partitions.created.on(install);
}

/** Tells a capture of the screen, where the user then picks what is shown, from camera and microphone. */
function mediaRequestKind(details: PermissionDetails): "man-hinh" | "thiet-bi" {
  if (!details || typeof details !== "object") return "thiet-bi";
  const { mediaTypes, mediaType } = details as { mediaTypes?: unknown; mediaType?: unknown };
  if (Array.isArray(mediaTypes)) return mediaTypes.length ? "thiet-bi" : "man-hinh";
  return typeof mediaType === "string" ? "thiet-bi" : "man-hinh";
}
