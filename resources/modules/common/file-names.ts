import { baseName } from "../../../main/common/base-name.ts";

/** What some system refuses in file names; `..` leads to another folder. */
const unfitForNames = /[/\\:*?"<>|]|\.\./;

/** Whether a title, with an extension behind it, names a file on any system. */
export function isFileName(title: string): boolean {
  return title.trim() !== "" && !unfitForNames.test(`${title.trim()}.x`);
}

/** A file's name without its folder and its extension. */
export function titleOf(path: string): string {
  return baseName(path).replace(/(?<=.)\.[a-z0-9]+$/i, "");
}
