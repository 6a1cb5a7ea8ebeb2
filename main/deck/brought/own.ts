/**
 * What a deck's file has, its users may have again: a film of the web, or a button to a file, that is cut and pasted or
 * doubled leads where it did. All members of a room have that file.
 */
import { attempt } from "../../common/attempt.ts";
import { ownAttribute } from "../../common/xml/patch.ts";
import { PptxArchive, type RelEntry, relsPathOf } from "../reader/index.ts";

export interface Own {
  /** Whether something there has this lead, or this action. */
  has(lead: string): boolean;
  /** Whether it has a part that is the same to the byte. */
  holds(part: Uint8Array): boolean;
}

/** Where a relationship leads out of its deck. Two are alike when one kind of them leads to one target. */
export const leadOf = (type: string, target: string): string =>
  `${type.slice(type.lastIndexOf("/") + 1)} ${target}`;

/** What a click does, and with what. */
export const actionOf = (action: string, lead = ""): string => `${action} ${lead}`;

interface Opened {
  readonly archive: PptxArchive;
}
type Leads = ReadonlySet<string>;
const [opened, written] = [new WeakMap<PptxArchive, Leads>(), new WeakMap<PptxArchive, Leads>()];

/** Of the file as it was opened. */
export const openedOwn = ({ archive }: Opened): Own => ({
  has: lead =>
    opened
      .getOrInsertComputed(archive, () => leadsIn(new PptxArchive(new Map(archive.opened))))
      .has(lead),
  holds: part => archive.opened.values().some(one => Buffer.compare(one, part) === 0),
});

/** Of the file as it was opened, and as it has been written since. */
export function ownOf(deck: Opened): Own {
  const before = openedOwn(deck);
  const has = (lead: string) => Boolean(written.get(deck.archive)?.has(lead)) || before.has(lead);
  return { ...before, has };
}

/** To be called when the deck has been written to its file. */
export function noteFile({ archive }: Opened): void {
  written.set(archive, leadsIn(archive).union(written.get(archive) ?? new Set()));
}

const leadsIn = (archive: PptxArchive) =>
  new Set([...archive.entries.keys()].flatMap(path => leadsOfPart(archive, path)));

const ACTING = /<[^<>]*\saction=["']ppaction:[^<>]*>/g;

function leadsOfPart(archive: PptxArchive, path: string): readonly string[] {
  if (!path.endsWith(".xml")) return [];
  return archive.derive(`leads ${path}`, [path, relsPathOf(path)], () => {
    const rels = attempt(() => archive.readRels(path)) ?? new Map<string, RelEntry>();
    const outside = new Map<string | undefined, string>();
    for (const { id, type, target, targetMode } of rels.values())
      if (targetMode === "External") outside.set(id, leadOf(type, target));
    const text = archive.readText(path) ?? "";
    const acting = text.includes("ppaction:") ? text.match(ACTING) : null;
    const actions = (acting ?? []).map(tag =>
      actionOf(ownAttribute(tag, "action") ?? "", outside.get(ownAttribute(tag, "r:id"))),
    );
    return [...outside.values(), ...actions];
  });
}
