import type { DocumentKind } from "../../../bridge/records/documents.ts";

type OfficeKind = Extract<DocumentKind, "docs" | "sheets" | "slides">;

const kindByWord = new Map<string, OfficeKind>([
  ["sheet", "sheets"],
  ["sheets", "sheets"],
  ["xlsx", "sheets"],
  ["excel", "sheets"],
  ["doc", "docs"],
  ["docs", "docs"],
  ["docx", "docs"],
  ["word", "docs"],
  ["slide", "slides"],
  ["slides", "slides"],
  ["pptx", "slides"],
]);

/** The kind of office document that a word names, as a model or a user writes it. */
export function officeKindOf(word: unknown): OfficeKind | undefined {
  return kindByWord.get(
    String(word ?? "")
      .trim()
      .toLowerCase(),
  );
}
