/**
 * Pictures, notes, comments and lists lie in parts of a file, and what somebody has put in and saved far from the room is
 * in her own file alone. Everybody saves the shared text, so such objects bring along what they need.
 */
import { Fragment, type Node } from "prosemirror-model";
import { ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { pictureUrl } from "../editing/file-pictures.ts";
import { listOf, pictureIdsIn } from "../editing/parcel.ts";
import { isNewList } from "../model/lists.ts";
import { type Brought, newId, nodes } from "../model/schema.ts";
import type { Source } from "../model/source.ts";

/** A text in which whatever the `shared` one lacks needs nothing of this file. */
export async function bringing(doc: Node, shared: Node, source: Source): Promise<Node> {
  const known = new Set<unknown>();
  shared.descendants(node => void known.add(node).add(node.attrs.xml));

  async function whole(node: Node): Promise<Node> {
    if (known.has(node) || node.isText) return node;
    if (node.type === nodes.object)
      return node.attrs.brings || known.has(node.attrs.xml) ? node : withParts(node, source);
    const children = await Promise.all(node.children.map(whole));
    const numId = attributeIn(node.attrs.pPr ?? "", "w:numId", "w:val") ?? "";
    const lacksList = isNewList(numId) && !node.attrs.list;
    if (!lacksList && children.every((child, at) => child === node.child(at))) return node;
    const attrs = lacksList ? { ...node.attrs, list: listOf(numId, source) } : node.attrs;
    return node.type.create(attrs, Fragment.from(children));
  }
  return whole(doc);
}

/** Others than those given here may stand for something else in another file. */
const isOneOfItsKind = (id: string) => /^(?:rId)?\d{9}$/.test(id);

async function withParts(object: Node, source: Source): Promise<Node> {
  let xml: string = object.attrs.xml;
  const make = (brings: Brought) =>
    nodes.object.create({ ...object.attrs, xml, brings }, null, object.marks);
  const kind = /^<w:(comment|footnote|endnote)Reference\s/.exec(xml)?.[1];
  const id = ownAttribute(xml, "w:id") ?? "";
  if (kind && !isOneOfItsKind(id)) xml = withAttributes(xml, { "w:id": newId() });
  const comment = kind === "comment" && source.comments.find(one => one.id === id);
  if (comment)
    return make({
      comment: { text: comment.text, author: comment.author, date: comment.date ?? "" },
    });
  const note = source.notes.get(`${kind}:${id}`);
  if (note) return make({ note });
  const pictures: Record<string, string> = {};
  for (const id of new Set(pictureIdsIn(xml))) {
    const url = await pictureUrl(source, id);
    if (!url) continue;
    const own = isOneOfItsKind(id) ? id : `rId${newId()}`;
    xml = xml.replaceAll(`"${id}"`, `"${own}"`);
    pictures[own] = url;
  }
  return Object.keys(pictures).length > 0 ? make({ pictures }) : object;
}
