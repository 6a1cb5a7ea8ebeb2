/**
 * Whoever writes far from her file's room, saves and closes comes back with a copy that the others' file has never been.
 * What she did lies beside it, in the words of its kind of document: her page makes it on what the others have by then.
 */
import { rm } from "node:fs/promises";
import { dirname, extname, join } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { type FileSource, sha256Of, withFileSource } from "../../common/byte-source.ts";
import { readJsonOrNull, writeJsonAtomic } from "../../common/json-file.ts";
import { temporaryPathFor } from "../../common/temporary-files.ts";
import { hasRoom, isKnownToHaveRoom } from "../cowork/used-rooms.ts";
import { type CachedCopy, copyAt, copyPath, stepsName } from "./cached-copies.ts";
import { withDrive } from "./session.ts";

export interface StepsAhead {
  readonly steps: string;
  /** The version on Drive that they began from, as far as that is known. */
  readonly base?: number | undefined;
}

const storedSteps = z.object({
  steps: z.string(),
  base: z.number().optional(),
  /** Of the copy that they led to. */
  sha256: z.string(),
});

/** Of a copy that is in step: what is done to it later begins from whatever Drive has of it by then. */
const inStep = { steps: "[]" };

const placeOf = (path: string) => join(dirname(path), stepsName);

/**
 * Notes how a copy came by the content that a save has just given it, and gives the version that its steps began from. Of a
 * file without a room nobody asks that.
 */
export async function keepSteps(
  path: string,
  sha256: string,
  ahead: StepsAhead,
): Promise<number | undefined> {
  const copy = await copyAt(path);
  if (!copy || !isKnownToHaveRoom(copy.entity)) return undefined;
  const { steps } = ahead;
  const base = steps === inStep.steps ? undefined : (ahead.base ?? copy.version);
  await writeJsonAtomic(placeOf(path), { steps, base, sha256 });
  return base;
}

/** Those that have led to a copy with this content; nothing when that is unknown. */
export async function stepsAhead(path: string, sha256: string): Promise<StepsAhead | undefined> {
  const copy = await copyAt(path);
  const kept = copy && storedSteps.safeParse(await readJsonOrNull(placeOf(path))).data;
  if (kept?.sha256 === sha256) return kept.steps === inStep.steps ? inStep : kept;
  return copy && copy.sha256 !== sha256 ? undefined : inStep;
}

/** Whether a page can bring what only this copy has to what the others have, in the room of the file. */
export async function meetsOthers({ entity, name }: CachedCopy): Promise<boolean> {
  if (!(await hasRoom(entity))) return false;
  const path = copyPath(entity, name);
  // Two texts can be compared. A deck has to know what was done.
  if (extname(name).toLowerCase() === ".docx") return true;
  return (await stepsAhead(path, await withFileSource(path, sha256Of))) !== undefined;
}

/** What the others' work on a file goes on from. */
export interface OthersVersion {
  /** Somebody else has written since the copy was last in step. */
  readonly isBehind: boolean;
  readonly version: number;
  /** Fails when Drive does not give it. */
  lend<T>(work: (path: string, file: FileSource) => Promise<T>): Promise<T>;
}

/**
 * The newest version of a copy's file; where that came from the copy, the one that its steps began from. Fails when Drive
 * does not tell.
 */
export async function othersVersion(path: string, base?: number): Promise<OthersVersion> {
  const copy = await copyAt(path);
  if (!copy) throw new Error("This file is no copy of one on Drive.");
  const { entity, user } = copy;
  const { current, versions } = await withDrive(client => client.versions(entity), user);
  const own = await withFileSource(path, sha256Of);
  const isOwn = current.sha256 === own;
  const version = (isOwn && base) || (versions[0]?.version_no ?? 0);
  return {
    isBehind: !isOwn && current.sha256 !== copy.sha256,
    version,
    async lend(work) {
      const fetched = temporaryPathFor(path);
      try {
        const content = await withDrive(client => client.downloadVersion(entity, version), user);
        await writeFileAtomic(fetched, content, { ownsPieces: true });
        return await withFileSource(fetched, source => work(fetched, source));
      } finally {
        await rm(fetched, { force: true });
      }
    },
  };
}
