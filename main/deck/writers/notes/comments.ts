/*
 * Reads, adds and removes the comments of a slide by cutting and joining XML text, without
 * building a tree. Comments lie in a part that the slide leads to, their authors in one list for
 * the whole deck, and `authorId` ties the two together. An addition first takes a number from the
 * author's counter in that list, then stores the comment under it. A removal leaves the author
 * list as it is, so the counter does not go back.
 */
import {
  appendContent,
  childSpans,
  childXml,
  childXmls,
  contentOf,
  ownAttribute,
  sliceOf,
  splice,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { decodeXml, escapeXmlText } from "../../../common/xml/tags.ts";
import type { OpenedDeck, PptxArchive } from "../../reader/index.ts";
import { parseIntOr } from "../../reader/values.ts";
import { NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { ensureOverrideContentType, presentationContentType } from "../package/content-types.ts";
import { nextPartPath, PRESENTATION_PATH, writePart } from "../package/parts.ts";
import { isSharedPart, retargetRelationship } from "../package/references.ts";
import {
  ensurePartRelationship,
  isStandardRelationship,
  targetPartOf,
} from "../package/relationships.ts";
import { removeRelationshipsAndSweep } from "../package/sweep.ts";

/** A comment is known by its author's id together with its number among that author's. */
export interface SlideComment {
  /**
   * Points to the `id` of an entry in the author list; it says nothing about a place in that list.
   */
  authorId: number;
  author: string;
  initials: string;
  /** Its time as written. */
  dt: string;
  /**
   * Counts per author, from 1 for an author added here, so two authors may have the same number on
   * one slide.
   */
  idx: number;
  text: string;
}

/**
 * Reading goes straight to this path and does not follow the presentation's relationship to it.
 */
const AUTHORS_PATH = "ppt/commentAuthors.xml";

const emptyList = (root: string) => XML_DECLARATION + xmlElement(root, { "xmlns:p": NAMESPACES.p });
const numberIn = (xml: string | undefined, name: string) => parseIntOr(ownAttribute(xml, name), 0);

/** Newer programs keep threads beside these comments. */
function commentsRelOf(
  archive: PptxArchive,
  slidePath: string,
): { id: string; path: string } | undefined {
  // The path is empty when the relationship leads to no part; callers then read no text from it.
  const rel = archive
    .readRels(slidePath)
    .values()
    .find(one => isStandardRelationship(one, "comments"));
  return rel && { id: rel.id, path: targetPartOf(slidePath, rel) ?? "" };
}

export function readComments(archive: PptxArchive, slidePath: string): SlideComment[] {
  const authors = childXmls(archive.readText(AUTHORS_PATH) ?? "", "p:cmAuthor");
  return childXmls(
    archive.readText(commentsRelOf(archive, slidePath)?.path ?? "") ?? "",
    "p:cm",
  ).map(comment => {
    const authorId = numberIn(comment, "authorId");
    const author = authors.find(one => ownAttribute(one, "id") === String(authorId));
    return {
      authorId,
      author: author ? (ownAttribute(author, "name") ?? "") : "Unknown author",
      initials: ownAttribute(author, "initials") ?? "",
      dt: ownAttribute(comment, "dt") ?? "",
      idx: numberIn(comment, "idx"),
      text: decodeXml(contentOf(childXml(comment, "p:text") ?? "")),
    };
  });
}

/** Counts one more comment for the author of a name, who is added to the deck's list when new. */
function ensureCommentAuthor(
  archive: PptxArchive,
  name: string,
  initials: string,
): { authorId: number; idx: number } {
  // An empty part counts as a missing one here, hence `||`: both start from a fresh list.
  const list = archive.readText(AUTHORS_PATH) || emptyList("p:cmAuthorLst");
  ensureOverrideContentType(archive, AUTHORS_PATH, presentationContentType("commentAuthors"));
  ensurePartRelationship(archive, PRESENTATION_PATH, "commentAuthors", AUTHORS_PATH);
  const authors = childSpans(list, "p:cmAuthor").map(span => ({ span, xml: sliceOf(list, span) }));
  // The name must match exactly. A known author keeps the stored id and initials, and just the
  // counter is rewritten.
  const known = authors.find(({ xml }) => ownAttribute(xml, "name") === name);
  // The -1 lets an empty list begin at id 0; ids 0 and 3 give 4, so the gap is not filled.
  const id = known
    ? numberIn(known.xml, "id")
    : Math.max(-1, ...authors.map(({ xml }) => numberIn(xml, "id"))) + 1;
  // A new author has no entry to read, so the count is 0 + 1 = 1; a stored `lastIdx` of 4 gives 5.
  // Taking it from the counter and not from the comments keeps the number of a removed comment
  // from being given out again.
  const lastIdx = numberIn(known?.xml, "lastIdx") + 1;
  const written = known
    ? splice(list, known.span, withAttributes(known.xml, { lastIdx }, "last"))
    : appendContent(list, xmlElement("p:cmAuthor", { id, name, initials, lastIdx, clrIdx: id }));
  writePart(archive, AUTHORS_PATH, written);
  return { authorId: id, idx: lastIdx };
}

/** Stores a slide's comments; in a new part when it had none, or shared one with another slide. */
function writeComments(archive: PptxArchive, slidePath: string, xml: string): void {
  const rel = commentsRelOf(archive, slidePath);
  // A shared part is left untouched and the slide gets a copy of its own, or the change would show
  // on the other slide too.
  const isOwn = rel && !isSharedPart(archive, rel.path);
  const path = isOwn ? rel.path : nextPartPath(archive, "ppt/comments/comment", ".xml");
  writePart(archive, path, xml);
  ensureOverrideContentType(archive, path, presentationContentType("comments"));
  // The slide's relationship keeps its id and gets the new target. Adding another one instead
  // would leave the slide leading to the old part as well.
  if (rel) retargetRelationship(archive, slidePath, rel.id, path);
  else ensurePartRelationship(archive, slidePath, "comments", path);
}

/** What a comment says by itself, wherever it stands. */
export type SaidComment = Pick<SlideComment, "author" | "text"> & Partial<Pick<SlideComment, "dt">>;

/** Adds a comment, by default with the time of now; null when the slide or the part that it names is missing. */
export function appendComment(
  { archive, deck }: OpenedDeck,
  slideIndex: number,
  { author, text, dt = new Date().toISOString() }: SaidComment,
): SlideComment | null {
  const slide = deck.slides[slideIndex];
  const rel = slide && commentsRelOf(archive, slide.path);
  // A slide without comments starts from an empty list, but a relationship to a missing part gives
  // null and ends the call below. That happens before the author's counter is touched, so a failed
  // call changes nothing.
  const list = rel ? archive.readText(rel.path) : emptyList("p:cmLst");
  if (!slide || !list) return null;
  // Takes the first letter of each word: "ann lee" gives "AL". Space at either end splits off an
  // empty word, which adds nothing.
  const initials = author
    .split(/\s+/)
    .map(([first = ""]) => first)
    .join("")
    .toUpperCase();
  const { authorId, idx } = ensureCommentAuthor(archive, author, initials);
  // Shifts the markers so that they do not all cover one another: with 0 comments present the
  // place is 10, with 7 it is 52, and with 8 it is 10 again.
  const place = 10 + (childSpans(list, "p:cm").length % 8) * 6;
  const content = `${xmlElement("p:pos", { x: place, y: place })}<p:text>${escapeXmlText(text)}</p:text>`;
  writeComments(
    archive,
    slide.path,
    appendContent(list, xmlElement("p:cm", { authorId, dt, idx }, content)),
  );
  return { authorId, author, initials, dt, idx, text };
}

/** Removes a comment, and with the last one the slide's part for them. False when there is no such comment. */
export function removeComment(
  { archive, deck }: OpenedDeck,
  slideIndex: number,
  { authorId, idx }: Pick<SlideComment, "authorId" | "idx">,
): boolean {
  const slide = deck.slides[slideIndex];
  const rel = slide && commentsRelOf(archive, slide.path);
  const list = archive.readText(rel?.path ?? "") ?? "";
  const comments = childSpans(list, "p:cm");
  // Both numbers must agree, since `idx` repeats between authors.
  const span = comments.find(
    one =>
      numberIn(sliceOf(list, one), "authorId") === authorId &&
      numberIn(sliceOf(list, one), "idx") === idx,
  );
  if (!slide || !rel || !span) return false;
  // While others remain, the shortened list is stored, in a copy if the part is shared. For the
  // last one the slide gives up its relationship instead of keeping an empty list.
  if (comments.length > 1) writeComments(archive, slide.path, splice(list, span, ""));
  else removeRelationshipsAndSweep(archive, slide.path, [rel.id]);
  return true;
}
