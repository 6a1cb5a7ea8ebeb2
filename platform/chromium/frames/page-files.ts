/** Files on the disk and the objects that stand for them in a page: only the debugger leads from one to the other. */
import type { Session } from "../browser/devtools.ts";

/** Where the bridge script keeps the files that its page asks about. */
export const askedFiles = "tavri:files";

/** The path of the file that the page has kept under a number; "" for one that is on no disk. */
export async function pathOfAskedFile(page: Session, number: number): Promise<string> {
  const file = `globalThis[Symbol.for("${askedFiles}")].get(${Number(number)})`;
  const found = await withObject(page, file, "DOM.getFileInfo").catch(() => undefined);
  return found?.path ?? "";
}

/** Puts a file into the page's first field, as if the user had picked it. */
export async function fillFileField(page: Session, path: string): Promise<void> {
  await withObject(page, 'document.querySelector("input")', "DOM.setFileInputFiles", {
    files: [path],
  });
}

async function withObject(page: Session, expression: string, method: string, params = {}) {
  const { objectId } = (await page.send("Runtime.evaluate", { expression })).result;
  try {
    return await page.send(method, { objectId, ...params });
  } finally {
    page.tell("Runtime.releaseObject", { objectId });
  }
}
