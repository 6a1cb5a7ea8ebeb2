/** What decides, when two have gone on without each other, is the latest text that both have known. */
import type { Node } from "prosemirror-model";
import { readAlike, readingOf } from "./changes.ts";

/** Of what a file has held so many are looked for in a room. */
export const MOST_STATES = 10;

export interface Known {
  /** The member's own text. */
  readonly own: Node;
  /** What her file has held before she opened it, each with the SHA-256 of that file. */
  readonly earlier: ReadonlyMap<Node, string>;
  /** And since then; `openedHash` is that of the first. */
  readonly file: { readonly states: readonly Node[]; readonly openedHash: string };
  /** What she last had in common with a room: in which meeting, and after how many of those states. */
  readonly last?: { readonly doc: Node; readonly meeting?: string; readonly after: number };
}

export interface Told {
  /** The room's text after each commit since its base. */
  readonly states: readonly Node[];
  /** The files that were saved in it, by SHA-256. */
  readonly files: readonly string[];
  /** What came with the base: a mark of the meeting, and the readings of what files have held on the way there. */
  readonly past: readonly string[];
}

/** The latest text that a member and a room have both known, if there is one, and the room's past with all such texts. */
export async function commonText(
  { own, earlier, file, last }: Known,
  { states, files, past }: Told,
): Promise<{ readonly common?: Node; readonly past: readonly string[] }> {
  const all = [...file.states, own];
  if (last) all.splice(last.after, 0, last.doc);
  const recent = all.filter((doc, i) => doc === last?.doc || i >= all.length - MOST_STATES);
  const known = [...earlier.keys(), ...recent];
  const readings = await Promise.all(known.map(readingOf));
  const hashOf = (doc: Node) => earlier.get(doc) ?? (doc === file.states[0] ? file.openedHash : "");
  const isCommon = (doc: Node, i: number) =>
    (doc === last?.doc && past[0] === last.meeting) ||
    past.includes(readings[i] ?? "") ||
    files.includes(hashOf(doc)) ||
    states.some(state => readAlike(state, doc));
  const areCommon = known.map(isCommon);
  const common = known[areCommon.lastIndexOf(true)];
  return {
    ...(common && { common }),
    past: [...new Set([...past, ...readings.filter((_, i) => areCommon[i])])],
  };
}
