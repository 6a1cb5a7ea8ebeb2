/** The last look at what a save writes: whatever went wrong before, no file gives way to one that does not open. */
import { saxParser } from "#sax-parser";
import { Failure } from "../../../../main/common/failures.ts";
import { ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import type { Source } from "../model/source.ts";

/** The main part with every namespace that it uses. Throws for one that no program opens, unless the file's was none. */
export function checkedMainPart(strings: readonly string[], source: Source): readonly string[] {
  const originals = new Set(Array.from(source.paragraphs.values(), ({ xml }) => xml));
  const missing = missingPrefixes(strings.filter(string => !originals.has(string)));
  if (missing) return missing.length > 0 ? declaring(strings, missing) : strings;
  if (missingPrefixes([source.documentXml])) throw wouldBeDamaged();
  return strings;
}

export function checkPart(part: string | Uint8Array): void {
  if (typeof part === "string" && missingPrefixes([part])?.length !== 0) throw wouldBeDamaged();
}

const wouldBeDamaged = () =>
  new Failure("WOULD_BE_DAMAGED", "No program would open what was about to be saved.");

/** Attributes whose values name prefixes too: a program refuses one that nothing declares. */
const NAMING_PREFIXES = /^(?:Requires|mc:(?:Ignorable|MustUnderstand|ProcessContent))$/;

/** The prefixes that XML uses without saying what they mean; nothing for XML that is torn. */
function missingPrefixes(pieces: readonly string[]): string[] | undefined {
  const missing = new Set<string>();
  const resolvePrefix = (prefix: string) => {
    if (prefix) missing.add(prefix);
    return prefix;
  };
  try {
    const parser = new (saxParser())({ xmlns: true, position: false, resolvePrefix });
    parser.on("opentag", ({ attributes }) => {
      for (const { name, value } of Object.values(attributes))
        if (NAMING_PREFIXES.test(name))
          for (const word of value.split(/\s+/).filter(Boolean))
            parser.resolve(word.replace(/:.*/s, ""));
    });
    for (const piece of pieces) parser.write(piece);
    parser.close();
    return [...missing];
  } catch {
    return undefined;
  }
}

/** Readers are to pass over what has a meaning only in the file that it has come from. */
function declaring([head = "", ...rest]: readonly string[], prefixes: readonly string[]): string[] {
  const known: Readonly<Record<string, string>> = namespaces;
  const start = head.indexOf("<w:document");
  const root = head.slice(start);
  const unknown = prefixes.filter(prefix => !known[prefix]);
  const ignorable = [ownAttribute(root, "mc:Ignorable"), ...unknown].filter(Boolean).join(" ");
  const declared = withAttributes(root, {
    ...Object.fromEntries(prefixes.map(one => [`xmlns:${one}`, known[one] ?? `urn:${one}`])),
    ...(unknown.length > 0 && { "xmlns:mc": namespaces.mc, "mc:Ignorable": ignorable }),
  });
  return [head.slice(0, start) + declared, ...rest];
}
