import { attempt } from "../../../common/attempt.ts";
import { editSpans } from "../../../common/xml/patch.ts";
import {
  callOf,
  linksAmong,
  type StrayReference,
  strayReferences,
} from "../../../common/xml/references.ts";
import { PptxArchive, relsPathOf } from "../../reader/index.ts";
import { withoutReferences } from "./references.ts";

const HAS_REFERENCES = /\.(?:xml|vml)$/i;
/** Stands for a relationship that is gone. */
const GONE = "gone";

/**
 * The last look at the parts that a save writes: the texts of those that call an address of the web by themselves, and
 * did not when the package was opened, without what does.
 */
export function withoutNewCalls(
  parts: Map<string, Uint8Array>,
  opened: ReadonlyMap<string, Uint8Array>,
): Map<string, string> {
  const [now, before] = [new PptxArchive(parts), new PptxArchive(new Map(opened))];
  const edited = new Map<string, string>();
  let known: ReadonlySet<string> | undefined;
  for (const path of parts.keys()) {
    const isAsOpened = [path, relsPathOf(path)].every(one => parts.get(one) === opened.get(one));
    const strays = isAsOpened ? [] : straysIn(now, path);
    if (strays.length === 0) continue;
    known ??= new Set([...opened.keys()].flatMap(one => straysIn(before, one).map(callOf)));
    const calls = strays.filter(one => !known?.has(callOf(one)));
    if (calls.length > 0) edited.set(path, withoutCalls(now.readText(path) ?? "", calls));
  }
  return edited;
}

function straysIn(archive: PptxArchive, path: string): StrayReference[] {
  if (!HAS_REFERENCES.test(path)) return [];
  // What no program can read calls nobody.
  const links = attempt(() => linksAmong(archive.readRels(path)));
  return links?.size ? strayReferences(archive.readText(path) ?? "", links) : [];
}

function withoutCalls(xml: string, calls: readonly StrayReference[]): string {
  const marked = editSpans(xml, calls, (_, __, { attribute }) =>
    attribute.startsWith("r:") ? `${attribute}="${GONE}"` : "",
  );
  return withoutReferences(marked, id => id === GONE);
}
