import { elementsOf, parseXml, textContent, type XmlElement } from "../../common/xml/tree.ts";
import { PptxArchive } from "../../deck/reader/package/archive.ts";
import { slidesAsText } from "./slides.ts";

type NumberedPart = readonly [number: number, path: string];

/** The paragraphs of every slide, in the order in which the slides are shown. */
export async function pptxToText(bytes: Uint8Array): Promise<string> {
  const archive = await PptxArchive.open(bytes);
  const listed = listedSlides(archive);
  const slides = listed.length ? listed : slidesByFileName(archive);
  return slidesAsText(
    slides.map(([number, path]) => {
      const xml = new TextDecoder().decode(archive.entries.get(path));
      return [number, xml && paragraphsIn(parseXml(xml)).join("\n")];
    }),
  );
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

function paragraphsIn(element: XmlElement): string[] {
  if (element.name !== "a:p") return elementsOf(element).flatMap(paragraphsIn);
  const text = textIn(element);
  return text.trim() ? [text] : [];
}

function textIn(element: XmlElement): string {
  if (element.name === "a:t") return textContent(element);
  return element.name === "a:br" ? "\n" : elementsOf(element).map(textIn).join("");
}
