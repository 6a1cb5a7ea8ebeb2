/*
 * Connects three channels to the updater, for checking, downloading and reading the current
 * banner, and passes on the functions that install on quitting or hand over to a sibling.
 */
import { answer } from "../../common/channels.ts";
import { getUpdateBanner } from "./banner.ts";
import { downloadUpdate } from "./download.ts";
import { queryLatestVersion } from "./query.ts";

export { downloadUpdate } from "./download.ts";
export { installUpdateOnQuit } from "./install-on-quit.ts";
export { handOverToSibling } from "./sibling.ts";

/** Answers the channels about new versions. */
export function registerUpdateChannels(): void {
  answer("giao-dien:cap-nhat", queryLatestVersion);
  answer("giao-dien:tai-ban", downloadUpdate);
  answer("giao-dien:trang-cap-nhat", getUpdateBanner);
}
