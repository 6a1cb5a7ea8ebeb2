import {
  decodePDFRawStream,
  PDFArray,
  PDFContentStream,
  PDFDict,
  type PDFName,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFStream,
} from "@cantoo/pdf-lib";
import { Failure } from "../failures.ts";
import { arrayAt, dictAt, nameOf } from "./lookup.ts";

/** A stream's bytes without its filters. Throws for one that does not decode. */
export function decodedStream(stream: PDFStream): Buffer {
  if (stream instanceof PDFContentStream) return Buffer.from(stream.getUnencodedContents());
  if (!(stream instanceof PDFRawStream))
    throw new Failure("DAMAGED", "pdf: a stream cannot be read");
  return Buffer.from(decodePDFRawStream(stream).decode());
}

/** All that draws a page, as one text of operators. */
export function contentOf({ node }: PDFPage): Buffer {
  const contents = node.lookup(nameOf("Contents"));
  const streams = (contents instanceof PDFArray ? contents.asArray() : [contents])
    .map(part => node.context.lookup(part))
    .filter(part => part instanceof PDFStream);
  return Buffer.concat(streams.flatMap(stream => [decodedStream(stream), Buffer.from("\n")]));
}

/** Pages that look alike may share the list of what draws them. One that gets more to draw needs its own. */
export function separateContent({ node }: PDFPage): void {
  const contents = arrayAt(node, "Contents");
  if (contents) node.set(nameOf("Contents"), contents.clone());
}

/**
 * Many programs list the pictures of all pages for each of them. This gives each page that lists a picture of the
 * others a list of what it draws itself, so that it does not keep their pictures in the file.
 */
export function separatePictures(pages: readonly PDFPage[], others: readonly PDFPage[]): void {
  const listOf = ({ node }: PDFPage) => dictAt(dictAt(node, "Resources"), "XObject");
  const theirs = new Set([...new Set(others.map(listOf))].flatMap(list => list?.values() ?? []));
  for (const page of pages) {
    const list = listOf(page);
    if (!list?.values().some(picture => theirs.has(picture))) continue;
    try {
      keepDrawn(page.node, contentOf(page), list);
    } catch {
      // What a page draws that cannot be read is unknown: it keeps everything.
    }
  }
}

function keepDrawn(owner: PDFDict, content: Buffer, list: PDFDict): void {
  const drawn = PDFDict.withContext(list.context);
  const forms: PDFDict[] = [];
  const collect = (operators: Buffer) => {
    for (const name of namesDrawnBy(operators)) {
      const object = list.lookup(name);
      if (!object || drawn.has(name)) continue;
      drawn.set(name, list.get(name) as PDFObject);
      if (!drawsFrom(object, list)) continue;
      forms.push(object.dict);
      collect(decodedStream(object));
    }
  };
  collect(content);
  for (const dict of [owner, ...forms]) {
    const resources = dictAt(dict, "Resources")?.clone();
    if (!resources) continue;
    resources.set(nameOf("XObject"), drawn);
    // A reference: a form may stand in the list that it names.
    dict.set(nameOf("Resources"), list.context.register(resources));
  }
}

function namesDrawnBy(operators: Buffer): PDFName[] {
  const calls = operators.toString("latin1").matchAll(/\/([^\s/<>[\]()%]+)\s+Do\b/g);
  return [...calls].map(([, name = ""]) => nameOf(name));
}

/** Whether it is a form that takes its own pictures from this list. */
function drawsFrom(object: PDFObject, list: PDFDict): object is PDFStream {
  if (!(object instanceof PDFStream)) return false;
  if (object.dict.lookup(nameOf("Subtype")) !== nameOf("Form")) return false;
  const resources = dictAt(object.dict, "Resources");
  return !resources || dictAt(resources, "XObject") === list;
}
