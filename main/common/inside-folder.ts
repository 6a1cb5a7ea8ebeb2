import path from "node:path";

/** Whether the path lies below the folder, judged by the names alone. */
export function isInsideFolder(folder: string, file: string, system = path): boolean {
  const way = system.relative(folder, file);
  return (
    way !== "" && way !== ".." && !way.startsWith(`..${system.sep}`) && !system.isAbsolute(way)
  );
}
