import { createHash } from "node:crypto";

/** Names the room of a document: one for every spelling of a Windows path. */
export function roomIdForPath(path: string): string {
  const spelling = path.replaceAll("/", "\\").toLowerCase();
  return createHash("sha256").update(spelling).digest("hex").slice(0, 24);
}
