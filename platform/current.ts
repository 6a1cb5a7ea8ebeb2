import type { Platform } from "./index.ts";

/** The one platform of this process. Set by the entry point, and by tests, before anything reads it. */
export let platform: Platform;

export function usePlatform(chosen: Platform): void {
  platform = chosen;
}
