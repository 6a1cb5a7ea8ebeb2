export type ElementIdPrefix =
  "sp" | "cxn" | "grp" | "pic" | "chart" | "tbl" | "gf" | "pt" | "olepic";

let made = 0;

/** An id that no other element of this process has. */
export function newElementId(prefix: ElementIdPrefix): string {
  return `${prefix}_${(made++).toString(36)}`;
}
