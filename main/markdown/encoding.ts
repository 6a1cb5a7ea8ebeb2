import { Failure } from "../common/failures.ts";

export type Encoding = "utf-8" | "utf-16le" | "utf-16be";

/** What the first two bytes of a file say that is not in UTF-8. */
const marks = new Map<number, Encoding>([
  [0xfffe, "utf-16le"],
  [0xfeff, "utf-16be"],
]);

/** A file's text, with the mark at its start if it has one. Fails for any that would come back damaged from a save. */
export function decoded(bytes: Uint8Array): { text: string; encoding: Encoding } {
  const encoding = marks.get((bytes[0] ?? 0) * 256 + (bytes[1] ?? 0)) ?? "utf-8";
  try {
    const decoder = new TextDecoder(encoding, { fatal: true, ignoreBOM: true });
    return { text: decoder.decode(bytes), encoding };
  } catch {
    throw new Failure("NOT_TEXT", "markdown: the file is not UTF-8 text");
  }
}

export function encoded(text: string, encoding: Encoding = "utf-8"): Buffer {
  if (encoding === "utf-8") return Buffer.from(text);
  const bytes = Buffer.from(text, "utf-16le");
  return encoding === "utf-16be" ? bytes.swap16() : bytes;
}
