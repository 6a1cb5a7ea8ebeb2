import type { Page } from "../../../platform/index.ts";
import { listen } from "../channels.ts";

const pagesInRooms = new WeakSet<Page>();

/** Learns from now on which documents are edited together. */
export function watchRooms(): void {
  listen("cowork:trang-thai", (page, isInRoom) => {
    if (isInRoom === true) pagesInRooms.add(page);
    else pagesInRooms.delete(page);
  });
}

/** Whether others work on a page's document too, so that its file changes with each of their saves. */
export function isInRoom(page: Page): boolean {
  return pagesInRooms.has(page);
}
