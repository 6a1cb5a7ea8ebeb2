/** What lies between the steps of a workbook, and what becomes of them when it is saved. */
import type { Book } from "./model.ts";

/** How a document is called and where it lies, which is the same for all of its steps. */
const identity = ["name", "path", "untitled", "needsSaveAs", "restoredFromRecovery"] as const;

/** Whether a save has left a workbook where it was, or given a new one its first place. */
export const isSameDocument = (before: Book, { file }: Book) =>
  !!before.file.untitled || before.file.path === file.path;

/** Tells for the steps before a save how they read as steps of the saved document. They keep the file that they began with. */
export function asStepsOf({ file }: Book): (step: Book) => Book {
  const known = new Map<Book["file"], Book["file"]>();
  return step => {
    const own = known.get(step.file) ?? {
      ...step.file,
      ...Object.fromEntries(identity.map(key => [key, file[key]])),
    };
    known.set(step.file, own);
    return { ...step, file: own };
  };
}

/** Whether a step has changed only cells. */
export function differInCellsAlone(a: Book, b: Book): boolean {
  const same = <T>(one: T, other: T | undefined, ...keys: (keyof T)[]) =>
    keys.every(key => one[key] === other?.[key]);
  return (
    same(a, b, "names", "theme", "lockStructure") &&
    a.sheets.length === b.sheets.length &&
    a.sheets.every((sheet, i) =>
      same(sheet, b.sheets[i], "id", "name", "hidden", "own", "operations"),
    )
  );
}
