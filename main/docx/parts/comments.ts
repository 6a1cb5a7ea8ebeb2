/*
 * Turns each w:comment element that has an id into a model entry, with its text joined from its
 * paragraphs. It then links replies to their parents and marks the finished ones. Those facts lie
 * in a second part that names a comment by a paragraph id, so the entries are built first and
 * changed in place afterwards.
 */
import type { DocxComment } from "../model/index.ts";
import type { DocxPackage } from "../package/package.ts";
import { rootOf } from "../package/relationships.ts";
import { childrenNamed, textContent, type XmlElement } from "../xml/nodes.ts";
import { rawAttribute, tagsOf } from "../xml/raw.ts";
import { defined, isTrue, notEmpty } from "../xml/values.ts";

/** The comments in their order, with what answers what and what is done. Fails on a part that is not well-formed. */
export async function readDocxComments(
  zip: DocxPackage,
  wordsOf: (paragraph: XmlElement) => string = textContent,
): Promise<DocxComment[]> {
  const root = rootOf(await zip.text("word/comments.xml"), "w:comments");
  const comments = childrenNamed(root, "w:comment").flatMap((comment): DocxComment[] => {
    const {
      "w:id": id,
      "w:author": author = "",
      "w:initials": initials,
      "w:date": date,
    } = comment.attributes;
    const paragraphs = childrenNamed(comment, "w:p");
    const text = paragraphs.map(wordsOf).join("\n");
    // The last paragraph stands for the whole comment in the extended part: of two paragraphs "a"
    // and "b", the id of "b" is kept.
    const paraId = notEmpty(paragraphs.at(-1)?.attributes["w14:paraId"]);
    return id ? [defined({ id, author, initials, date, text, paraId })] : [];
  });
  if (comments.length > 0)
    addThreads(comments, (await zip.text("word/commentsExtended.xml")) ?? "");
  return comments;
}

function addThreads(comments: readonly DocxComment[], xml: string): void {
  // Comments without a paragraph id stay out. Otherwise a tag without w15:paraIdParent, looked up
  // as undefined, could find one of them as its parent.
  const byParagraph = new Map(
    comments.filter(({ paraId }) => paraId).map(comment => [comment.paraId, comment]),
  );
  for (const tag of tagsOf(xml, "w15:commentEx")) {
    const comment = byParagraph.get(rawAttribute(tag, "w15:paraId"));
    const parent = byParagraph.get(rawAttribute(tag, "w15:paraIdParent"));
    if (comment && isTrue(rawAttribute(tag, "w15:done"))) comment.done = true;
    if (comment && parent) comment.parentId = parent.id;
  }
}
