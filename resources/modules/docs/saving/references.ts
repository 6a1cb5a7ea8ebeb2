/**
 * Comments, notes and bookmarks are told apart by number, and each number may stand once. Of what has been copied the
 * original keeps its own; a copy gets a comment or a note like it, and no bookmark.
 */
import type { Node } from "prosemirror-model";
import type { Transform } from "prosemirror-transform";
import { ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { type Brought, newId, nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";

interface Mark {
  readonly pos: number;
  readonly tag: string;
  /** "comment", "footnote", "bookmark" and the like, and the number. */
  readonly owner: string;
  /** "Start", "End" or "Reference". */
  readonly role: string;
  /** It stands in the paragraph in which the file has it. */
  readonly isAtHome: boolean;
}

const MARKS =
  /<w:(bookmark|perm|comment|footnote|endnote|moveFrom|moveTo)(?:Range)?(Start|End|Reference)\s[^>]*?(?:\/>|>\s*<\/w:\w+>)/g;

export function settleReferences(tr: Transform, source: Source): void {
  const marks = marksIn(tr.doc, source);
  const replace = ({ pos, tag }: Mark, replacement: string, brings?: Brought) => {
    tr.setNodeAttribute(
      pos,
      "xml",
      tr.doc.nodeAt(pos)?.attrs.xml.replace(tag, () => replacement),
    );
    if (brings) tr.setNodeAttribute(pos, "brings", brings);
  };
  for (const [owner, alike] of Map.groupBy(marks, mark => mark.owner)) {
    const roles = Map.groupBy(alike, mark => mark.role);
    if (roles.size === alike.length) continue;
    const references = roles.get("Reference") ?? [];
    const isWhole = [...roles.values()].every(({ length }) => length === references.length);
    const original = (role: readonly Mark[]) =>
      Math.max(
        0,
        role.findIndex(mark => mark.isAtHome),
      );
    const kept = original(references);
    const ids = references.map(newId);
    for (const [role, found] of roles)
      for (const [index, mark] of found.entries()) {
        if (index === (isWhole ? kept : original(found))) continue;
        const id = role === "Reference" || isWhole ? ids[index] : undefined;
        const brings =
          role === "Reference" ? contentOf(owner, tr.doc.nodeAt(mark.pos), source) : undefined;
        replace(mark, id ? withAttributes(mark.tag, { "w:id": id }) : "", brings);
      }
  }
}

function marksIn(doc: Node, { paragraphs }: Source): Mark[] {
  const marks: Mark[] = [];
  const met = new Map<string, number>();
  doc.descendants((node, pos, parent) => {
    if (node.type !== nodes.marker && node.type !== nodes.object) return;
    for (const { 0: tag, 1: kind, 2: role = "" } of node.attrs.xml.matchAll(MARKS)) {
      const at = parent?.attrs.at;
      const count = (met.get(`${at} ${tag}`) ?? 0) + 1;
      met.set(`${at} ${tag}`, count);
      marks.push({
        pos,
        tag,
        role,
        owner: `${kind}:${ownAttribute(tag, "w:id")}`,
        isAtHome: (paragraphs.get(at)?.xml.split(tag).length ?? 0) > count,
      });
    }
  });
  return marks;
}

/** What the copy of a reference refers to. */
function contentOf(owner: string, copy: Node | null, { comments, notes }: Source): Brought {
  if (copy?.attrs.brings) return copy.attrs.brings;
  const [kind, id] = owner.split(":");
  if (kind !== "comment") return { note: notes.get(owner) ?? "" };
  const { text = "", author = "", date = "" } = comments.find(known => known.id === id) ?? {};
  return { comment: { text, author, date } };
}
