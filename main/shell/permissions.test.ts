/*
 * Installs the permission policy on an in-memory platform and asks the rule of a partition
 * directly, with a page, a permission and its details. Each row below is one such question and the
 * expected answer.
 */
import { beforeEach, expect, test } from "vitest";
import { usePlatform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import { type MemoryPlatform, memoryPlatform } from "../../platform/memory/index.ts";
import { shell } from "../common/shell/state.ts";
import { installPermissionPolicy } from "./permissions.ts";

let platform: MemoryPlatform;
let pages: Record<string, Page>;
beforeEach(() => {
  platform = memoryPlatform();
  usePlatform(platform);
  shell.mainWindow = platform.windows.create({ title: "" });
  const meeting = platform.windows.create({ title: "" }).page;
  pages = {
    main: shell.mainWindow.page,
    meeting,
    other: platform.windows.create({ title: "" }).page,
  };
  // Only this page may use the devices. The main page gets no exception.
  installPermissionPolicy(page => page === meeting);
});

const camera = { mediaTypes: ["video"] };
/**
 * An empty list of media types stands for a capture of the screen, which any page may request.
 */
const screen = { mediaTypes: [] };

// Missing details count as camera or microphone and are refused to `other`. Position needs both
// the main page and the unnamed partition.
test.each([
  ["meeting", "persist:parlo", "media", camera, true],
  ["meeting", "persist:parlo", "media", { mediaType: "audio" }, true],
  ["other", "persist:tavri-site:a", "media", camera, false],
  ["other", "persist:tavri-site:a", "media", undefined, false],
  ["main", "", "media", camera, false],
  ["other", "persist:tavri-site:a", "media", screen, true],
  ["main", "", "geolocation", undefined, true],
  ["other", "", "geolocation", undefined, false],
  ["main", "persist:tavri-site:a", "geolocation", undefined, false],
  ["meeting", "persist:parlo", "geolocation", undefined, false],
  ["main", "", "usb", undefined, false],
  ["other", "persist:tavri-site:a", "notifications", undefined, true],
])("page %s in %o asks for %s %o: %s", (page, partition, permission, details, granted) => {
  const { rule } = platform.partitions.byName(partition);
  expect(rule(pages[page], permission, details)).toBe(granted);
});
