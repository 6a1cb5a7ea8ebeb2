import type { UpdateBanner } from "../../../bridge/records/shell.ts";
import { shell } from "../../common/shell/state.ts";

let banner: UpdateBanner = { trang: "an" };

/** What the title bar says about updates now. */
export function getUpdateBanner(): UpdateBanner {
  return banner;
}

/** Changes it, and tells the main page. */
export function showUpdateBanner(next: UpdateBanner): void {
  banner = next;
  shell.mainWindow?.page.send("giao-dien:cap-nhat-trang", next);
}

/** Tells the main page how far a download is: 0 to 99, then 100 when the installer is in place. */
export function sendUpdateProgress(percent: number): void {
  shell.mainWindow?.page.send("giao-dien:cap-nhat-tien-do", percent);
}
