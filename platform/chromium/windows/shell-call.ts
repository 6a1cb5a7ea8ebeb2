import type { Shell } from "../page/contract.ts";

/** The script that makes a window's own page do something. */
export function shellCall<K extends keyof Shell>(name: K, ...args: Parameters<Shell[K]>): string {
  return `shell.${name}(${args.map(arg => JSON.stringify(arg)).join(", ")})`;
}
