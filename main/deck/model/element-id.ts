export type ElementIdPrefix =
  "sp" | "cxn" | "grp" | "pic" | "chart" | "tbl" | "gf" | "pt" | "olepic";

let made = 0;

/** How many ids one deck can use up that is read elsewhere. */
const block = 2 ** 32;

/** Sets ids aside for a deck that another process reads; gives what that has to call `useElementIds` with. */
export function setElementIdsAside(): number {
  made += block;
  return made - block;
}

export function useElementIds(first: number): void {
  made = first;
}

/** An id that no other element of this process has, nor of a deck that was read for it elsewhere. */
export function newElementId(prefix: ElementIdPrefix): string {
  return `${prefix}_${(made++).toString(36)}`;
}
