import { createHash } from "node:crypto";

export const DEFAULT_PROJECT = "default";

/** An id as the name of a file or folder. Pages choose ids: one that could lead elsewhere is refused. */
export function checkedId(id: unknown): string {
  if (typeof id === "string" && !/^\.{0,2}$|[/\\:\p{Cc}]/u.test(id)) return id;
  throw new Error(`Invalid id: ${JSON.stringify(id)}`);
}

/** The chat id that a file gets when it is first met. */
export function chatIdForFile(path: string): string {
  return sha256(path).slice(0, 16);
}

export function projectIdFor(name: string, createdAt: string): string {
  return `proj-${sha256(name + createdAt).slice(0, 12)}`;
}

const sha256 = (text: string) => createHash("sha256").update(text).digest("hex");
