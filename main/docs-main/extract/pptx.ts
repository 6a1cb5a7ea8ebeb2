import { elementsOf, parseXml, textContent, type XmlElement } from "../../common/xml/tree.ts";
import { isSlideHidden, loadSlide, PptxArchive } from "../../deck/reader/index.ts";
import { toldSlide } from "../../deck/told/index.ts";
import { readComments, readSpeakerNotes } from "../../deck/writers/index.ts";
import { slidesAsText, type ToldPage } from "./slides.ts";

type NumberedPart = readonly [number: number, path: string];

/** What every slide says, in the order in which they are shown. */
export async function pptxToText(bytes: Uint8Array): Promise<string> {
  const archive = await PptxArchive.open(bytes);
  const listed = listedSlides(archive);
  const slides = listed.length ? listed : slidesByFileName(archive);
  return slidesAsText(slides.map(([number, path]) => ({ number, ...pageOf(archive, path) })));
}

/** None when the list cannot be read. */
function listedSlides(archive: PptxArchive): NumberedPart[] {
  try {
    return archive.readPresentation().slidePaths.map((path, i) => [i + 1, path]);
  } catch {
    return [];
  }
}

function slidesByFileName(archive: PptxArchive): NumberedPart[] {
  return [...archive.entries.keys()]
    .map(path => [Number(/^ppt\/slides\/slide(\d+)\.xml$/.exec(path)?.[1]), path] as const)
    .filter(([number]) => !Number.isNaN(number))
    .sort(([a], [b]) => a - b);
}

function pageOf(archive: PptxArchive, path: string): Omit<ToldPage, "number"> {
  try {
    const slide = loadSlide(archive, path);
    if (!slide) return { text: "" };
    const comments = readComments(archive, path);
    return {
      text: toldSlide(slide, archive).text,
      isHidden: isSlideHidden(slide),
      notes: readSpeakerNotes(archive, path),
      comments: comments.map(({ author, text }) => `${author}: ${text}`),
    };
  } catch {
    // What no page could show may still have words.
    const xml = archive.readText(path);
    return { text: xml ? paragraphsIn(parseXml(xml)).join("\n") : "" };
  }
}

function paragraphsIn(element: XmlElement): string[] {
  if (element.name !== "a:p") return elementsOf(element).flatMap(paragraphsIn);
  const text = textIn(element);
  return text.trim() ? [text] : [];
}

function textIn(element: XmlElement): string {
  if (element.name === "a:t") return textContent(element);
  return element.name === "a:br" ? "\n" : elementsOf(element).map(textIn).join("");
}
