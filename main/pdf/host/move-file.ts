/*
 * Moves a file by giving it a second name and then removing the first, so the content has a name
 * at each step. A hard link does this where the disk allows it, and an exclusive copy elsewhere.
 * The target's identity and the bytes read at the start then decide whether the target may be
 * removed, or the source must be written again.
 */
import { constants, copyFile, link, readFile, stat, unlink, writeFile } from "node:fs/promises";

/** How a disk without hard links says so. */
const noLinks = new Set<unknown>(["ENOSYS", "ENOTSUP", "EOPNOTSUPP", "EPERM", "EXDEV"]);
const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** Moves a file without ever replacing another, and without ever losing it. */
export async function moveFileSafely(
  source: string,
  target: string,
): Promise<"moved" | "occupied" | "failed"> {
  let bytes: Buffer;
  let identity: string;
  try {
    bytes = await readFile(source);
    // Link refuses a target that exists, where rename could replace it. COPYFILE_EXCL makes the
    // copy refuse in the same way, so both routes report EEXIST, which becomes "occupied".
    await link(source, target).catch(error => {
      if (!noLinks.has(codeOf(error))) throw error;
      return copyFile(source, target, constants.COPYFILE_EXCL);
    });
    identity = await identityOf(target);
  } catch (error) {
    return codeOf(error) === "EEXIST" ? "occupied" : "failed";
  }
  // Both must hold: the same file on disk and the same bytes. A target that can't be read counts
  // as not ours.
  const isOurs = () =>
    Promise.all([identityOf(target), readFile(target)]).then(
      ([now, content]) => now === identity && content.equals(bytes),
      () => false,
    );
  try {
    await unlink(source);
  } catch {
    // The source is still there, so the new name is taken back, but only if nobody has put another
    // file in its place.
    if (await isOurs()) await unlink(target).catch(() => {});
    return "failed";
  }
  if (await isOurs()) return "moved";
  // The target changed or vanished after the source was removed, so the source is restored from
  // memory. The "wx" flag keeps this from overwriting a file that has since taken the old name.
  await writeFile(source, bytes, { flag: "wx", flush: true }).catch(() => {});
  return "failed";
}

async function identityOf(path: string): Promise<string> {
  // Bigint, because a file number above 2^53 would be rounded as a plain number and two files
  // could look the same.
  const { dev, ino } = await stat(path, { bigint: true });
  return `${dev} ${ino}`;
}
