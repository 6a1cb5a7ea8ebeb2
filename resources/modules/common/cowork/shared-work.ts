import type { RoomCommit } from "../../../../bridge/records/cowork-room.ts";

/** What a room holds when a page comes in without a version of its own. */
export interface RoomStart {
  /** The document at `baseTai`, as a member's `base` gave it. Null: the page's own stands for it at `version`. */
  readonly base: unknown;
  readonly baseTai: number;
  /** The commits after `baseTai`. They do not go through `receive`. */
  readonly log: readonly RoomCommit[];
  readonly version: number;
  /** On the page's own commits. */
  readonly cid: string;
  /** Nobody else is there: what the room holds is left from an earlier meeting. */
  readonly isFirst: boolean;
  /** The files, by SHA-256, that were saved on the way to it. */
  readonly files: readonly string[];
  /** All that it holds is in a file that somebody has saved. */
  readonly isSaved: boolean;
  /** And the page's own file has taken that one's place: an earlier version was put back. */
  readonly isReplaced: boolean;
  /** The base came from somebody who could not read the one before: it follows from nothing that was known. */
  readonly isAnew: boolean;
  /** Whether the page's file is the newest one: opening it again brings nothing that it lacks. */
  isNewest(): Promise<boolean>;
}

/**
 * A document as a room needs it. Steps and bases are its own JSON values. The calls come one after the other, each
 * awaited; what one throws ends the visit and is told to the user.
 */
export interface SharedWork {
  /**
   * On entering, and again when the room no longer knows the page's version. "anew": words that the room had are given
   * up for the page's own file. "unreadable": nobody can read the room's base. Whoever is first has begun anew. "later":
   * what it takes cannot be had now. "joined": what only the page's file had is in the document of all now, and the room
   * knows no file that has it.
   */
  begin(start: RoomStart): unknown;
  /**
   * The next commit, or all that came while the page was away. `isMissed`: that, or what comes before the room has taken all
   * that was written here meanwhile. One of the page's own, which have its `cid`, confirms that many of its unconfirmed steps.
   */
  receive(commits: readonly RoomCommit[], cid: string, isMissed: boolean): unknown;
  /** The page's steps that the room has not confirmed, as made on the latest commit. */
  unconfirmed(): readonly unknown[];
  /** The document as of the latest commit, without unconfirmed steps. Never null. */
  base(): unknown;
}
