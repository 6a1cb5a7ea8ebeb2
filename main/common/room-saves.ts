/**
 * Which files hold how much of a room's document. Members put marks among their steps, and into every base that takes
 * the place of earlier steps.
 */
import type { RoomCommit } from "../../bridge/records/cowork-room.ts";
import { isRecord, numberOr, recordOf, recordsOf } from "./loose-values.ts";

/**
 * A step that changes nothing: all that a saved file holds has reached the room by now. A page that does not know it
 * takes it for an edit without any effect.
 */
export interface SaveMark {
  /** SHA-256 of the file. */
  readonly saved: string;
  /** The file holds the room's document as of this version, at the least. */
  readonly upTo: number;
  readonly mark: "";
  readonly stepType: "replace";
  readonly from: 0;
  readonly to: 0;
}

interface SavedFile {
  readonly saved: string;
  readonly upTo: number;
  /** The version that held all of the file. */
  readonly by: number;
}

export interface RoomSaves {
  /** The version that the latest edit led to. */
  readonly lastEdit: number;
  readonly files: readonly SavedFile[];
}

const MOST_FILES = 50;
/** For what a later file may lack: the room has begun anew with a document that somebody brought along. */
const NEVER = Number.MAX_SAFE_INTEGER;

export function markOfSave(saved: string, upTo: number): SaveMark {
  return { saved, upTo, mark: "", stepType: "replace", from: 0, to: 0 };
}

/** For a room whose text has given way to the file of a newcomer: what is saved from now on may lack words of before. */
export const markOfBeginning = { ...markOfSave("", 0), isAnew: true } as const;

const has = (step: unknown, field: string) => isRecord(step) && field in step;
const isSaveMark = (step: unknown): step is SaveMark =>
  isRecord(step) && typeof step.saved === "string" && typeof step.upTo === "number";

const isBeginning = (step: unknown) => has(step, "isAnew");

/** What is for the document itself. */
export function withoutSaveMarks(commit: RoomCommit): RoomCommit {
  return { ...commit, steps: commit.steps.filter(step => !isSaveMark(step)) };
}

export function savesAfter({ lastEdit, files }: RoomSaves, { v, steps }: RoomCommit): RoomSaves {
  // Steps of a text that set a mark have a record there.
  const edit = steps.findLastIndex(step => typeof recordOf(step).mark !== "string");
  const by = edit < 0 ? lastEdit : v - steps.length + edit + 1;
  const marked = steps.filter(isSaveMark).map(({ saved, upTo }) => ({ saved, upTo, by }));
  const earlier = steps.some(isBeginning) ? files.map(file => ({ ...file, by: NEVER })) : files;
  return { lastEdit: by, files: [...earlier, ...marked].slice(-MOST_FILES) };
}

/** What a base and the commits after it tell. */
export function savesOf(base: unknown, baseTai: number, log: readonly RoomCommit[]): RoomSaves {
  const holder = Array.isArray(base) ? base.find(step => has(step, "saves")) : base;
  const { lastEdit, files } = recordOf(recordOf(holder).saves);
  const before = {
    lastEdit: numberOr(lastEdit, baseTai),
    files: recordsOf(files) as unknown as SavedFile[],
  };
  return log.reduce(savesAfter, before);
}

/** A base, which is a record or a list of steps, with what is known of saves. */
export function withSaves(base: unknown, saves: RoomSaves): unknown {
  return Array.isArray(base) ? [...base, { mark: "", saves }] : { ...(base as object), saves };
}

/** The base as its document gave it; a record may keep what it does not know. */
export function withoutSaves(base: unknown): unknown {
  return Array.isArray(base) ? base.filter(step => !has(step, "saves")) : base;
}

/** The saved files that hold every edit. */
export function filesWithAll({ lastEdit, files }: RoomSaves): string[] {
  return files.filter(({ upTo }) => upTo >= lastEdit).map(({ saved }) => saved);
}

/** The saved files from which the room's present text has come. */
export function filesBefore({ files }: RoomSaves): string[] {
  return files.filter(({ saved, by }) => saved && by !== NEVER).map(({ saved }) => saved);
}

/** Whether a file that was saved in the room holds all that another one does. */
export function holdsAllOf({ files }: RoomSaves, file: string, other: string): boolean {
  const [own, last] = [other, file].map(hash => files.findLast(({ saved }) => saved === hash));
  return own !== undefined && last !== undefined && last.upTo >= own.by;
}
