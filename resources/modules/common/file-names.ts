import { baseName } from "../../../main/common/base-name.ts";

/** A file's name without its folder and its extension. */
export function titleOf(path: string): string {
  return baseName(path).replace(/(?<=.)\.[a-z0-9]+$/i, "");
}
