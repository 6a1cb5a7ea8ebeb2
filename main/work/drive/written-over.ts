/**
 * Whoever puts a version over those of others says so in its comment on Drive. By it the computers of the others tell them
 * that what they saved is no longer in the file.
 */
import type { CachedCopy } from "./cached-copies.ts";
import { tellForSure } from "./notices.ts";
import { withDrive } from "./session.ts";

/** For a version that lacks all that came after the one it was made from. */
export const writtenOver = ({ version }: CachedCopy): string => `Ghi đè, dựa trên bản ${version}`;

const basisIn = (comment: string | null | undefined) =>
  Number(/^Ghi đè, dựa trên bản (\d+)$/.exec(comment ?? "")?.[1] ?? Number.POSITIVE_INFINITY);

/** Tells the user of a copy when somebody has written over one of her versions since she last had the file. */
export async function tellOfWrittenOver({
  entity,
  user,
  name,
  version,
}: CachedCopy): Promise<void> {
  const { versions } = await withDrive(client => client.versions(entity), user);
  for (const over of versions) {
    if (over.version_no <= version || over.created_by === user) continue;
    const lost = versions.find(
      own =>
        own.created_by === user &&
        own.version_no < over.version_no &&
        own.version_no > basisIn(over.comment),
    );
    if (!lost) continue;
    const who = over.created_by_name || over.created_by;
    return tellForSure("writtenOverTitle", "writtenOverBody", { who, name, own: lost.version_no });
  }
}
