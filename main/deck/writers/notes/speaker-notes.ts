/*
 * Reads a slide's speaker notes as plain lines and replaces them. The text stands in the body
 * placeholder of a notes part that the slide leads to, and both directions find it by its
 * placeholder type. Writing first makes the notes part if there is none, and before it a notes
 * master if the package has none. The new text body then goes into the notes by offsets in the XML
 * text, so what lies around it stays as written.
 */
import { drawnWords } from "../../../common/told/drawn.ts";
import {
  appendContent,
  childSpans,
  elementSpans,
  elementXml,
  ownAttribute,
  putChild,
  sliceOf,
  splice,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { escapeXmlText, findElement, type XmlSpan } from "../../../common/xml/tags.ts";
import { childrenNamed, firstChild, tryParseXml } from "../../../common/xml/tree.ts";
import { type OpenedDeck, oldFontsIn, type PptxArchive } from "../../reader/index.ts";
import { EMPTY_SPTREE_XML, MASTER_COLORS_XML, PLAIN_COLOR_MAP_XML } from "../file/blank-deck.ts";
import { SLIDE_NAMESPACES, XML_DECLARATION } from "../namespaces.ts";
import { ensureOverrideContentType, presentationContentType } from "../package/content-types.ts";
import {
  editPart,
  largestNumber,
  nextPartPath,
  PRESENTATION_ORDER,
  PRESENTATION_PATH,
  writePart,
} from "../package/parts.ts";
import { ensurePartRelationship } from "../package/relationships.ts";
import { LINE_BREAK, SHAPE_ORDER } from "../text/text-xml.ts";

/**
 * The first shape of type "body" wins; the slide image on the same page has type "sldImg" and is
 * passed over.
 */
function findNotesBodyShape(notes: string): XmlSpan | undefined {
  return elementSpans(notes, "p:sp").find(
    span => ownAttribute(elementXml(sliceOf(notes, span), "p:ph"), "type") === "body",
  );
}

/**
 * A slide's notes as plain lines, each as it was written; empty when it has none. They are written back without their
 * fonts, so letters and signs are those that any font shows.
 */
export function readSpeakerNotes(archive: PptxArchive, slidePath: string): string {
  const notes = archive.readText(archive.firstTarget(slidePath, "notesSlide") ?? "") ?? "";
  const shape = findNotesBodyShape(notes);
  const body = shape && firstChild(tryParseXml(sliceOf(notes, shape)), "p:txBody");
  const fonts = oldFontsIn(archive);
  return childrenNamed(body, "a:p")
    .map(paragraph => drawnWords(paragraph, "\n", fonts))
    .join("\n");
}

/** Replaces a slide's notes by plain lines, and makes the parts that the deck lacks for it. False when it cannot. */
export function writeSpeakerNotes(
  { archive, deck }: OpenedDeck,
  index: number,
  text: string,
): boolean {
  const slide = deck.slides[index];
  if (!slide) return false;
  // A notes part made here has a slide image but no body yet, so the code below adds the body as
  // it would to an older part that lacks one.
  const path =
    archive.firstTarget(slide.path, "notesSlide") ?? createNotesSlide(archive, slide.path);
  const notes = archive.readText(path) ?? "";
  const tree = findElement(notes, "p:spTree");
  if (!tree) return false;
  const body = notesTextBodyXml(text);
  const shape = findNotesBodyShape(notes);
  // The new shape's id must differ from those on the page: ids 2 and 7 give 8, and the result is
  // at least 3. It is used just when there is no body shape.
  const id = largestNumber([notes], /:cNvPr\s(?:[^>]*?\s)?id="(\d+)"/g, 2) + 1;
  const added = placeholderXml(id, "Notes Placeholder", "", `type="body" idx="1"`, body);
  // This offset counts from the start of the shape tree, so `tree.start` is added below.
  const end = childSpans(sliceOf(notes, tree), "p:extLst")[0]?.start;
  // The extension list must stay last in the tree, so a new shape goes before it. Without one,
  // searching backwards from the tree's end finds its closing tag, and the shape goes in front of
  // that.
  const at = end === undefined ? notes.lastIndexOf("</", tree.end - 1) : tree.start + end;
  // An existing shape keeps its id, place and size; its text body is replaced whole, and earlier
  // formatting of the text goes with it.
  const written = shape ? putChild(sliceOf(notes, shape), body, SHAPE_ORDER) : added;
  writePart(archive, path, splice(notes, shape ?? { start: at, end: at }, written));
  return true;
}

/**
 * An empty line becomes a paragraph without a run, so blank lines keep their place and empty notes
 * still have the one paragraph that a text body needs.
 */
function notesTextBodyXml(text: string): string {
  const paragraphs = text
    .split(LINE_BREAK)
    .map(line =>
      line === ""
        ? `<a:p><a:endParaRPr lang="zh-CN"/></a:p>`
        : `<a:p><a:r><a:rPr lang="zh-CN" dirty="0"/><a:t>${escapeXmlText(line)}</a:t></a:r></a:p>`,
    );
  return `<p:txBody><a:bodyPr/><a:lstStyle/>${paragraphs.join("")}</p:txBody>`;
}

/**
 * `locks` and `ph` go into the tags as they are: they must be finished attributes, and `locks`
 * needs its leading space. The empty `p:spPr` gives the shape no place or size of its own.
 */
function placeholderXml(id: number, name: string, locks: string, ph: string, body = ""): string {
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"${locks}/></p:cNvSpPr>` +
    `<p:nvPr><p:ph ${ph}/></p:nvPr></p:nvSpPr><p:spPr/>${body}</p:sp>`
  );
}

/**
 * `kind` sets folder, file name and content type alike: "notesSlide" gives
 * "ppt/notesSlides/notesSlide1.xml" when there is none yet. Relationships are left to the caller.
 */
function addNotesPart(
  archive: PptxArchive,
  kind: "notesMaster" | "notesSlide",
  root: string,
  content: string,
): string {
  const path = nextPartPath(archive, `ppt/${kind}s/${kind}`, ".xml");
  writePart(archive, path, XML_DECLARATION + xmlElement(root, SLIDE_NAMESPACES, content));
  ensureOverrideContentType(archive, path, presentationContentType(kind));
  return path;
}

/**
 * A presentation has at most one notes master, so one that is present is used as it is.
 */
function ensureNotesMaster(archive: PptxArchive): string {
  const firstPart = (pattern: RegExp) => archive.entries.keys().find(path => pattern.test(path));
  const present = firstPart(/^ppt\/notesMasters\/notesMaster\d+\.xml$/);
  if (present) return present;
  const path = addNotesPart(
    archive,
    "notesMaster",
    "p:notesMaster",
    `<p:cSld>${EMPTY_SPTREE_XML}</p:cSld>${PLAIN_COLOR_MAP_XML}`,
  );
  // The first theme in the order of the package is linked, not copied, so other masters may share
  // it.
  const theme = firstPart(/^ppt\/theme\/theme\d+\.xml$/);
  if (theme) ensurePartRelationship(archive, path, "theme", theme);
  // The relationship comes first because the entry in the presentation must carry its id.
  const entry = xmlElement("p:notesMasterId", {
    "r:id": ensurePartRelationship(archive, PRESENTATION_PATH, "notesMaster", path),
  });
  editPart(archive, PRESENTATION_PATH, xml =>
    putChild(xml, xmlElement("p:notesMasterIdLst", {}, entry), PRESENTATION_ORDER),
  );
  return path;
}

/**
 * The links run both ways: the notes name their master and their slide, and the slide names the
 * notes. Without the last one, reading would not find them and the next write would make a second
 * part.
 */
function createNotesSlide(archive: PptxArchive, slidePath: string): string {
  const master = ensureNotesMaster(archive);
  const image = placeholderXml(
    2,
    "Slide Image Placeholder",
    ` noRot="1" noChangeAspect="1"`,
    `type="sldImg"`,
  );
  const content = `<p:cSld>${appendContent(EMPTY_SPTREE_XML, image)}</p:cSld>${MASTER_COLORS_XML}`;
  const path = addNotesPart(archive, "notesSlide", "p:notes", content);
  ensurePartRelationship(archive, path, "notesMaster", master);
  ensurePartRelationship(archive, path, "slide", slidePath);
  ensurePartRelationship(archive, slidePath, "notesSlide", path);
  return path;
}
