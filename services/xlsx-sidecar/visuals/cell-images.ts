/*
 * Finds the pictures that cells hold as their values and registers each under an id in the book's
 * media. The workbook's descriptions are first resolved to picture paths through a chain of
 * numbered lists; the cells that carry a description number are then matched to these paths. The
 * matched cells are changed in place, so anyone who reads their values afterwards finds null.
 */
import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
} from "../../../main/common/xml/tree.ts";
import type { CellImageMeta } from "../../../main/workbook/records/index.ts";
import type { Book } from "../book/book.ts";
import { partsOfKind, relationshipOf } from "../package/package.ts";
import { descendants, listOf } from "../package/xml.ts";
import type { Sheet } from "../sheet/sheet.ts";

/** The pictures that are the values of cells. */
export async function readCellImages(book: Book, sheet: Sheet): Promise<CellImageMeta[]> {
  const pictures = await picturesByDescription(book);
  // Without a picture the sheet need not be read to its end.
  if (!pictures.some(Boolean)) return [];
  // The described cells are complete only once all rows are read.
  await sheet.cells.whole();
  return [...sheet.cells.described].flatMap(([cell, description]) => {
    // Descriptions are counted from 1: number 1 is pictures[0].
    const path = pictures[description - 1];
    if (!path) return [];
    const id = `${sheet.id}-cell-${cell.row}-${cell.column}`;
    book.media.set(id, path);
    // The cell holds an error for programs that do not know such pictures.
    cell.value = null;
    return { id, row: cell.row, column: cell.column };
  });
}

/** A description names a rich value, one of whose fields names a relationship, which leads to the picture. */
async function picturesByDescription({ parts, relationships }: Book) {
  const [listPath] = partsOfKind(relationships, "richValueRel");
  if (!listPath) return [];
  const part = (kind: string) => parts.xml(partsOfKind(relationships, kind)[0]);
  const related = await parts.relationships(listPath);
  const paths = elementsOf(await parts.xml(listPath)).map(
    rel => relationshipOf(related, rel)?.path,
  );
  const structures = elementsOf(await part("rdRichValueStructure"));
  const ofValues = childrenNamed(await part("rdRichValue"), "rv").map(value => {
    // The keys of a structure and the v elements of a value run in the same order. If the picture
    // key is the second key, the second v holds an index into paths.
    const field = childrenNamed(structures[Number(value.attributes.s)], "k").findIndex(
      key => key.attributes.n === "_rvRel:LocalImageIdentifier",
    );
    return field < 0 ? undefined : paths[Number(textContent(childrenNamed(value, "v")[field]))];
  });
  const metadata = await part("sheetMetadata");
  const blocks = descendants(metadata, "rvb");
  // The result keeps one entry per description, undefined where no picture is found, because cells
  // refer to it by position. The steps lead from description to block, from block to value and
  // from value to path.
  return listOf(metadata, "valueMetadata").map(description => {
    const block = blocks[Number(firstChild(description, "rc")?.attributes.v)];
    return ofValues[Number(block?.attributes.i)];
  });
}
