/** A note that was changed in two places, as on another computer of the user. */
import type { RillaNote } from "./records.ts";

const texts: readonly string[] = ["title", "content", "checklist"];
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/**
 * What was changed here since `before`, on top of what the site holds now. `isWhole`, unless that leaves out words
 * which were written elsewhere. `sent`: what went there last from here; its answer may have been lost.
 */
export function joinedNote(
  before: RillaNote,
  own: RillaNote,
  theirs: RillaNote,
  sent = before,
): { note: RillaNote; isWhole: boolean } {
  const fields = Object.keys(own) as (keyof RillaNote)[];
  const known = (field: keyof RillaNote) =>
    (isSame(theirs[field], sent[field]) ? theirs : before)[field];
  const changed = fields.filter(field => !isSame(own[field], known(field)));
  const isLost = (field: keyof RillaNote) =>
    texts.includes(field) && ![own[field], known(field)].some(text => isSame(theirs[field], text));
  return {
    note: { ...theirs, ...Object.fromEntries(changed.map(field => [field, own[field]])) },
    isWhole: !changed.some(isLost),
  };
}
