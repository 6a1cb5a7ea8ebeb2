import { rmSync } from "node:fs";
import { join } from "node:path";
import { platform } from "../../platform/current.ts";

/** Forgets the sign-in at the notes site. */
export function deleteNotesConnection(): void {
  rmSync(join(platform.app.folder("userData"), "rilla-auth.bin"), { force: true });
}
