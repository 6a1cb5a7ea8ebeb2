/*
 * Names the Drive tabs, each with its label key and icon, and derives the tab type from them.
 */
import type { IconName } from "../../../ui/index.ts";
import type { MessageKey } from "../../i18n/index.ts";

/**
 * The order of the keys is the order of the navigation buttons.
 */
export const driveTabs = {
  kho: { label: "drNavMine", icon: "folder" },
  nhom: { label: "drNavGroups", icon: "people" },
  "chia-se": { label: "drNavShared", icon: "share" },
  "gan-day": { label: "drNavRecent", icon: "clock" },
  "yeu-thich": { label: "drNavStarred", icon: "star" },
  oskel: { label: "drNavOskel", icon: "together" },
  "thung-rac": { label: "drNavTrash", icon: "trash" },
  "quan-tri": { label: "drNavAdmin", icon: "gear" },
} as const satisfies Record<string, { label: MessageKey; icon: IconName }>;

export type DriveTab = keyof typeof driveTabs;
