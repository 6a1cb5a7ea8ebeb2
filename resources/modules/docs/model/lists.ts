/**
 * Lists that are made while editing. The number of one says all about it, so a paragraph that names it is enough,
 * here and for every other editor; a save adds the definitions that the file lacks.
 */
import type { ListKind, NumberingDef } from "../../../../main/docx/index.ts";
import { abstractListXml, type Counting } from "../../../../main/docx/new/parts.ts";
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

/** `own` tells of one of its levels where it begins, when not with 1, and how it counts, when not with digits. */
export function listXml(
  numId: string,
  own?: { level: number; start: number; format?: Counting["format"] | undefined },
): ListXml {
  const begins = own
    ? `<w:lvlOverride w:ilvl="${own.level}"><w:startOverride w:val="${own.start}"/></w:lvlOverride>`
    : "";
  const counting = own?.format && { level: own.level, format: own.format };
  return {
    abstract: abstractListXml(Number(numId), newListKind(numId), counting),
    num: `<w:num w:numId="${numId}"><w:abstractNumId w:val="${numId}"/>${begins}</w:num>`,
  };
}

export function newListDefinition(
  numId: string,
  { abstract, num } = listXml(numId),
): NumberingDef | undefined {
  return readNumbering(`<w:numbering>${abstract}${num}</w:numbering>`).defs.get(numId);
}
