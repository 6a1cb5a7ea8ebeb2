import { isAbsolute, relative, sep } from "node:path";

/** Whether the path lies below the folder, judged by the names alone. */
export function isInsideFolder(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== "" && way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
