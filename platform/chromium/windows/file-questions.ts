/*
 * Answers the file dialog's questions about the disk: what a folder holds, whether a new one can
 * be made, and what a typed name leads to. Errors carry text in the language that language() gives
 * at that moment, ready to be shown. list() and makeFolder() reject on failure, whereas find()
 * reports a problem as part of its answer.
 */
import type { Dirent } from "node:fs";
import { mkdir, readdir, stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { isFileName } from "../../../ui/file-names.ts";
import type { FileEntry, Language, Listing, Questions } from "../page/contract.ts";
import { text } from "../page/texts.ts";
import { pathOnDisk } from "../system/path-on-disk.ts";
import { isFolder } from "./places.ts";

/**
 * The same questions as in the contract, but each answer comes as a promise.
 */
type Answers = {
  readonly [K in keyof Questions]: (
    ...args: Parameters<Questions[K]>
  ) => Promise<ReturnType<Questions[K]>>;
};

const atOnce = 200;
/** What systems and open programs keep beside the user's files. */
const hidden =
  /^(\.|~\$|\$recycle\.bin$|system volume information$|ntuser\.|desktop\.ini$|thumbs\.db$)/i;

/** What the file dialog learns of the disk. */
export function fileQuestions(language: () => Language): Answers {
  return {
    async list(folder): Promise<Listing> {
      const found = await readdir(folder, { withFileTypes: true }).catch(() => {
        // The root of a disk has an empty basename, so its whole path is named instead.
        throw new Error(text(language(), "noAccess", basename(folder) || folder));
      });
      const visible = found.filter(({ name }) => !hidden.test(name));
      const entries: FileEntry[] = [];
      // In pieces: thousands of answers at once would hold up everything else.
      for (let done = 0; done < visible.length; done += atOnce) {
        // 450 names are looked up as 200, 200 and 50; each piece finishes before the next starts,
        // and the order of the names is kept.
        const piece = visible.slice(done, done + atOnce);
        entries.push(...(await Promise.all(piece.map(one => describe(folder, one)))));
      }
      return { path: folder, trail: trailTo(folder), entries };
    },

    async makeFolder(parent, name) {
      if (!isFileName(name)) throw new Error(text(language(), "badName", name));
      const path = join(parent, name);
      // mkdir also fails when the name is taken. If a folder has it, that one serves; otherwise
      // the error is shown.
      await mkdir(path).catch(async () => {
        if (!(await isFolder(path))) throw new Error(text(language(), "noNewFolder", name));
      });
      return path;
    },

    async find(folder, name) {
      // resolve() lets an absolute name replace the folder, so full paths can be typed as well.
      const path = pathOnDisk(resolve(folder, name));
      const facts = await stat(path).catch(() => undefined);
      if (facts?.isDirectory()) return { path, is: "folder" };
      if (facts?.isFile()) return { path, is: "file" };
      const [above, self] = [dirname(path), basename(path)];
      // The folder is checked before the name: "Tuần 1/9.docx" without a "Tuần 1" reports the
      // missing folder. No problem at all means that the name is free, as saving a new file needs.
      const problem = !(await isFolder(above))
        ? text(language(), "noFolder", basename(above))
        : !isFileName(self)
          ? text(language(), "badName", self)
          : undefined;
      return { path, is: "nothing", problem };
    },
  };
}

/** Links count as what they lead to; a file that vanishes meanwhile stays in the list without facts. */
async function describe(folder: string, found: Dirent): Promise<FileEntry> {
  const path = join(folder, found.name);
  const facts = await stat(path).catch(() => undefined);
  return {
    name: found.name,
    path,
    folder: facts?.isDirectory() ?? found.isDirectory(),
    size: facts?.size ?? 0,
    modified: facts?.mtimeMs ?? 0,
  };
}

function trailTo(folder: string): Listing["trail"] {
  // The root is its own parent, which ends the recursion: "/a/b" gives "/", "a", "b", outermost
  // first.
  const above = dirname(folder);
  const self = { name: basename(folder) || folder, path: folder };
  return above === folder ? [self] : [...trailTo(above), self];
}
