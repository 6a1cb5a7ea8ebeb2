import { Failure } from "../../common/failures.ts";
import { sheetsText } from "../messages/index.ts";
import type { SheetsView } from "../views.ts";

/** Fails unless a workbook may be written to its own file. One that another program has changed is left to that. */
export async function requireOwnFile({ guard }: SheetsView, path: string): Promise<void> {
  await guard.mayWrite(path, () => {
    throw new Failure("CHANGED_ON_DISK", sheetsText("errDiskChanged"));
  });
}
