import {
  childXmls,
  ownAttribute,
  replaceContent,
  withAttributes,
} from "../../../../main/common/xml/patch.ts";

const patternOf = (kind: string) => new RegExp(`<w:${kind}Reference\\s[^>]*>`, "g");
const idOf = (xml: string) => ownAttribute(xml, "w:id") ?? "";

/** The numbers of the notes or comments to which the strings of a main part refer, in their order. */
export function notedIn(strings: readonly string[], kind: string): string[] {
  return strings.flatMap(string =>
    string.includes(`${kind}Reference`)
      ? Array.from(string.matchAll(patternOf(kind)), ([tag]) => idOf(tag))
      : [],
  );
}

/** The strings of a main part with other numbers in its references. */
export function renumbered(
  strings: readonly string[],
  kind: string,
  numbers: ReadonlyMap<string, number>,
): string[] {
  return strings.map(string =>
    string.includes("noteReference")
      ? string.replace(patternOf(kind), tag =>
          withAttributes(tag, { "w:id": numbers.get(idOf(tag)) }),
        )
      : string,
  );
}

/**
 * The notes part with the notes of a text in its order and with rising numbers, since some readers tell them by their
 * order alone. `added` are new ones. Those whose reference has gone are left out; those that never had one stay.
 */
export function withNotes(
  xml: string,
  wanted: readonly string[],
  before: readonly string[],
  added: ReadonlyMap<string, string>,
): { xml: string; numbers: Map<string, number> } {
  const isText = (note: string) => !ownAttribute(note, "w:type");
  const known = childXmls(xml);
  const lines = known.filter(note => !isText(note));
  const notes = new Map([
    ...known.filter(isText).map(note => [idOf(note), note] as const),
    ...added,
  ]);
  const others = [...notes.keys()].filter(id => !wanted.includes(id) && !before.includes(id));
  const first = Math.max(0, ...lines.map(note => Number(idOf(note)))) + 1;
  const ids = [...new Set(wanted), ...others].filter(id => notes.has(id));
  const numbers = new Map(ids.map((id, index) => [id, first + index]));
  const content = ids.map(id => withAttributes(notes.get(id) ?? "", { "w:id": numbers.get(id) }));
  return { xml: replaceContent(xml, [...lines, ...content].join("")), numbers };
}
