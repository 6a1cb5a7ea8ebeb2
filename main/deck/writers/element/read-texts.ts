import type { Paragraph, TextRun } from "../../model/index.ts";
import { type OpenedDeck, readElementOn } from "../../reader/index.ts";
import { type ElementPlace, isShape } from "./place.ts";
import { serializeElement } from "./serialize.ts";

/**
 * Reads the texts of an element or child again after they were written: new words look as what they inherit, and links
 * as links. On masters and layouts the model stays as it is.
 */
export function readTextsAgain(
  { archive, deck }: OpenedDeck,
  { slide, el, group }: ElementPlace,
): void {
  if (!deck.slides.includes(slide)) return;
  const whole = readElementOn(slide, archive, serializeElement(group ?? el));
  const read =
    group && whole?.type === "group" ? whole.children[group.children.indexOf(el)] : whole;
  if (el.type === "table" && read?.type === "table") el.rows = read.rows;
  if (!isShape(el) || !read || !isShape(read) || !read.text) return;
  const old = el.text?.paragraphs ?? [];
  el.text = { ...read.text, paragraphs: read.text.paragraphs.map((one, i) => joined(one, old[i])) };
}

/** The file has several runs for one with line breaks; who wrote it goes on naming it as one. */
function joined(read: Paragraph, written: Paragraph | undefined): Paragraph {
  const piecesOf = ({ text }: TextRun) => text.split(/(\n)/).filter(Boolean);
  if (!written?.runs.some(run => piecesOf(run).length > 1)) return read;
  const rest = [...read.runs];
  const runs = written.runs.map(run => {
    const pieces = rest.splice(0, Math.max(piecesOf(run).length, 1));
    const look = pieces.find(({ text }) => text !== "\n") ?? pieces[0];
    return { ...look, text: run.text };
  });
  return { ...read, runs };
}
