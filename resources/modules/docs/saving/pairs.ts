/**
 * Deleting and copying text takes along the marks that stand in it, of which the format wants each once and with its
 * partner. Only what an edit has broken is mended: what the file had wrong before stays as it was.
 */
import { editSpans, ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { newId } from "../model/schema.ts";

interface Found {
  readonly start: number;
  readonly end: number;
  readonly xml: string;
}

const RANGE_EDGES =
  /<w:(?:bookmark|perm|commentRange|move(?:From|To)Range)(?:Start|End)\s[^>]*?(?:\/>|>\s*<\/w:\w+>)/g;
const REFERENCES = /<w:(?:comment|footnote|endnote)Reference\s[^>]*\/>/g;
const FIELD_PARTS = /<w:(fldChar|instrText)\b[^>]*?(?:\/>|>.*?<\/w:\1>)/gs;
const NUMBERED =
  /<(?:wp:docPr|w:id|w:ins|w:del|w:rPrChange|w:pPrChange|w:moveTo|w:moveFrom)\s[^>]*>/g;
const ANY_MARK = /w:id\b|wp:docPr|w:fldChar|w:instrText/;
/** Texts are compared in pieces of so many characters, which is more than a tag has. */
const PIECE = 1024;

const findAll = (xml: string, pattern: RegExp): Found[] =>
  Array.from(xml.matchAll(pattern), ({ 0: tag, index }) => ({
    start: index,
    end: index + tag.length,
    xml: tag,
  }));
const nameIn = ({ xml }: Found) => xml.slice(1, xml.search(/\s/));
const idAttribute = (found: Found) =>
  ({ "wp:docPr": "id", "w:id": "w:val" })[nameIn(found)] ?? "w:id";
const keyOf = (found: Found) => `${nameIn(found)} ${ownAttribute(found.xml, idAttribute(found))}`;
const without = (xml: string, spans: readonly Found[]) => editSpans(xml, spans, () => "");

/** The main part after an edit, given the one before. */
export function mended(xml: string, original: string): string {
  if (!differences(xml, original).some(stretch => ANY_MARK.test(stretch))) return xml;
  let result = without(xml, surplus(xml, original, REFERENCES));
  result = without(result, surplus(result, original, RANGE_EDGES));
  result = without(result, widowed(result, original));
  const broken = brokenFields(result);
  if (broken.length > 0 && brokenFields(original).length === 0) result = without(result, broken);
  return editSpans(result, surplus(result, original, NUMBERED), (tag, _, found) =>
    withAttributes(tag, { [idAttribute(found)]: newId() }),
  );
}

/** Of each text, the stretch outside which both are alike, and a little more. */
function differences(one: string, other: string): string[] {
  const most = Math.min(one.length, other.length) - PIECE;
  const alike = (from: number, to?: number) => one.slice(from, to) === other.slice(from, to);
  let [head, tail] = [0, 0];
  while (head < most && alike(head, head + PIECE)) head += PIECE;
  while (head + tail < most && alike(-tail - PIECE, -tail || undefined)) tail += PIECE;
  return [one, other].map(text =>
    text.slice(Math.max(0, head - PIECE), text.length - tail + PIECE),
  );
}

/** Those that repeat an id more often than the file did. */
function surplus(xml: string, original: string, pattern: RegExp): Found[] {
  const repeated = [...Map.groupBy(findAll(xml, pattern), keyOf)].filter(
    ([, alike]) => alike.length > 1,
  );
  if (repeated.length === 0) return [];
  const before = Map.groupBy(findAll(original, pattern), keyOf);
  return repeated
    .flatMap(([key, alike]) => alike.slice(before.get(key)?.length ?? 1))
    .sort((a, b) => a.start - b.start);
}

/** The edges of ranges that have lost their other edge, or have changed places with it. */
function widowed(xml: string, original: string): Found[] {
  const unpaired = (text: string) => {
    const ranges = Map.groupBy(findAll(text, RANGE_EDGES), edge =>
      keyOf(edge).replace(/Start|End/, ""),
    );
    return new Map(
      [...ranges].filter(
        ([, [first, second]]) => !second || !first || nameIn(first).endsWith("End"),
      ),
    );
  };
  const now = unpaired(xml);
  if (now.size === 0) return [];
  const before = unpaired(original);
  return [...now]
    .flatMap(([key, edges]) => (before.has(key) ? [] : edges))
    .sort((a, b) => a.start - b.start);
}

/** The parts of fields that lack their beginning or their end. What such a field showed stays as plain text. */
function brokenFields(xml: string): Found[] {
  const open: Found[][] = [];
  const stray: Found[] = [];
  for (const part of findAll(xml, FIELD_PARTS)) {
    const type = ownAttribute(part.xml, "w:fldCharType");
    if (type === "begin") open.push([part]);
    else if (open.length === 0) stray.push(part);
    else if (type === "end") open.pop();
    else open.at(-1)?.push(part);
  }
  return [...stray, ...open.flat()].sort((a, b) => a.start - b.start);
}
