import {
  appendContent,
  childXml,
  childXmls,
  contentOf,
  editChildren,
  editElement,
  elementXml,
  ownAttribute,
  replaceContent,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { decodeXml } from "../../common/xml/tags.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import type { NoteEntry } from "../records/sheet-states.ts";
import { cellRef, parseCellRef } from "../references/a1.ts";
import { encodeCellText, readStringItem, textElement } from "../worksheet/cell-text.ts";

// The part with the texts of a sheet's notes. Those that stay keep their fonts, and all else that is said of them.

export const emptyComments = partXml(
  xmlElement("comments", { xmlns: namespaces.main }, "<authors></authors><commentList/>"),
);

const authorsIn = (part: string) =>
  childXmls(elementXml(part, "authors") ?? "", "author").map(xml => decodeXml(contentOf(xml)));

const textIn = (xml = "") => readStringItem(xml.replace(/\r\n?/g, "\n"));

/** The notes that a part holds, in its order and as the page is told of them. */
export function readComments(part: string): NoteEntry[] {
  const authors = authorsIn(part);
  return childXmls(elementXml(part, "commentList") ?? "", "comment").map(xml => ({
    ...(parseCellRef(ownAttribute(xml, "ref") ?? "") ?? { row: -1, column: -1 }),
    author: authors[Number(ownAttribute(xml, "authorId"))] ?? "",
    text: textIn(childXml(xml, "text")),
  }));
}

const cellOf = ({ row, column }: NoteEntry) => `${row} ${column}`;
const wordsOf = ({ author, text }: NoteEntry) => JSON.stringify([author, text]);

/**
 * What has become of each old note: it is the same, maybe in another cell, or has another text in its cell. Nothing for
 * one that is gone.
 */
export function followNotes(
  old: readonly NoteEntry[],
  notes: readonly NoteEntry[],
): (NoteEntry | undefined)[] {
  const left = new Set(notes);
  const followed: (NoteEntry | undefined)[] = old.map(() => undefined);
  for (const keyOf of [(note: NoteEntry) => cellOf(note) + wordsOf(note), wordsOf, cellOf]) {
    const candidates = Map.groupBy(left, keyOf);
    old.forEach((one, i) => {
      followed[i] ??= candidates.get(keyOf(one))?.shift();
      if (followed[i]) left.delete(followed[i]);
    });
  }
  return followed;
}

/** The part with exactly these notes. `followed` says what has become of each that it holds. */
export function withComments(
  part: string,
  notes: readonly NoteEntry[],
  followed: readonly (NoteEntry | undefined)[],
): string {
  const old = readComments(part);
  const authors = authorsIn(part);
  const known = authors.length;
  const authorId = (author: string) => {
    if (!authors.includes(author)) authors.push(author);
    return authors.indexOf(author);
  };
  const changed = (comment: string, i: number) => {
    const [was, is] = [old[i], followed[i]];
    if (!was || !is) return "";
    const placed =
      cellOf(was) === cellOf(is)
        ? comment
        : withAttributes(comment, { ref: cellRef(is.row, is.column) });
    if (wordsOf(was) === wordsOf(is)) return placed;
    return editChildren(withAttributes(placed, { authorId: authorId(is.author) }), "text", text =>
      replaceContent(text, rewritten(text, is.text)),
    );
  };
  const added = notes
    .filter(note => !followed.includes(note))
    .map(({ row, column, author, text }) =>
      xmlElement(
        "comment",
        { ref: cellRef(row, column), authorId: authorId(author) },
        `<text>${textElement(text)}</text>`,
      ),
    );
  const listed = editElement(part, "commentList", list =>
    appendContent(editChildren(list, "comment", changed), added.join("")),
  );
  const newAuthors = authors
    .slice(known)
    .map(author => `<author>${encodeCellText(author)}</author>`)
    .join("");
  return newAuthors
    ? editElement(listed, "authors", list => appendContent(list, newAuthors))
    : listed;
}

/** The runs of another text: those with which it still begins, and the rest in the font of the next. */
function rewritten(old: string, text: string): string {
  const runs = childXmls(old, "r");
  const changes = runs.findIndex((_, i) => !text.startsWith(textIn(runs.slice(0, i + 1).join(""))));
  const at = changes < 0 ? runs.length - 1 : changes;
  const begun = runs.slice(0, Math.max(0, at)).join("");
  const font = childXml(runs[at], "rPr");
  const rest = textElement(text.slice(textIn(begun).length));
  return begun + (font ? `<r>${font}${rest}</r>` : begun ? `<r>${rest}</r>` : rest);
}
