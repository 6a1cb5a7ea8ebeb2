/**
 * Lists that are made while editing. The number of one says all about it, so a paragraph that names it is enough,
 * here and for every other editor; a save adds the definitions that the file lacks.
 */
import type { ListKind, NumberingDef } from "../../../../main/docx/index.ts";
import { abstractListXml, type LevelLabels } from "../../../../main/docx/new/parts.ts";
import { readNumbering } from "../../../../main/docx/numbering/definitions.ts";
import { newId } from "./schema.ts";

export const newListId = (kind: ListKind): string =>
  String(newId() * 2 + (kind === "bullet" ? 1 : 0));

export const isNewList = (numId: string): boolean => /^\d{9,10}$/.test(numId);

export const newListKind = (numId: string): ListKind => (Number(numId) % 2 ? "bullet" : "ordered");

/** The two elements that define a list. */
export interface ListXml {
  readonly abstract: string;
  readonly num: string;
}

/** `own` tells of one of its levels what it has before its items, and where it begins. */
export function listXml(numId: string, own?: LevelLabels & { readonly start: number }): ListXml {
  const begins = own
    ? `<w:lvlOverride w:ilvl="${own.level}"><w:startOverride w:val="${own.start}"/></w:lvlOverride>`
    : "";
  return {
    abstract: abstractListXml(Number(numId), newListKind(numId), own),
    num: `<w:num w:numId="${numId}"><w:abstractNumId w:val="${numId}"/>${begins}</w:num>`,
  };
}

export function newListDefinition(
  numId: string,
  { abstract, num } = listXml(numId),
): NumberingDef | undefined {
  return readNumbering(`<w:numbering>${abstract}${num}</w:numbering>`).defs.get(numId);
}
