import type { Page, PermissionDetails } from "../../index.ts";
import type { ChromiumPartition } from "../system/partitions.ts";

/**
 * What a frame may be allowed, by the browser's name of the feature, with the permission that is asked for and
 * its details. A request for no kind of medium is one for the screen.
 */
const features: readonly (readonly [
  feature: string,
  permission: string,
  details?: PermissionDetails,
])[] = [
  ["camera", "media", { mediaTypes: ["video"] }],
  ["microphone", "media", { mediaTypes: ["audio"] }],
  ["display-capture", "media", { mediaTypes: [] }],
  ["geolocation", "geolocation"],
  ["midi", "midi"],
  ["hid", "hid"],
  ["serial", "serial"],
  ["usb", "usb"],
  ["idle-detection", "idle-detection"],
  ["clipboard-read", "clipboard-read"],
  ["clipboard-write", "clipboard-sanitized-write"],
  ["fullscreen", "fullscreen"],
  ["picture-in-picture", "picture-in-picture"],
  ["screen-wake-lock", "screen-wake-lock"],
  ["encrypted-media", "mediaKeySystem"],
  ["local-fonts", "local-fonts"],
  ["autoplay", "autoplay"],
];

/** The value of a frame's `allow`: all that the partition's rule grants the page. */
export function allowedFeatures(page: Page, partition: ChromiumPartition): string {
  return features
    .filter(([, permission, details = {}]) => partition.allows(page, permission, details))
    .map(([feature]) => `${feature} *`)
    .join("; ");
}

/** A window's own page has these, and asks the user for none; its frames have what `allow` says. */
export const windowPermissions = [
  "videoCapture",
  "audioCapture",
  "displayCapture",
  "geolocation",
  "midi",
  "idleDetection",
  "clipboardReadWrite",
  "clipboardSanitizedWrite",
  "notifications",
  "wakeLockScreen",
  "localFonts",
  "windowManagement",
];
