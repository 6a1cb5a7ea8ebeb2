import { randomUUID } from "node:crypto";

/** A name that nobody can guess, fit for a host name and for a path. */
export function secretName(): string {
  return randomUUID().replaceAll("-", "");
}
