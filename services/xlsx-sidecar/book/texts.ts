import type { PackedEntry } from "../../../main/common/archive/zip-stream.ts";
import { decodeXml } from "../../../main/common/xml/tags.ts";
import { childrenNamed, firstChild, textContent } from "../../../main/common/xml/tree.ts";
import type { RichTextRun } from "../../../main/workbook/records/index.ts";
import { fromStoredText } from "../../../main/workbook/worksheet/cell-text.ts";
import { piecesOf } from "../package/pieces.ts";
import { type Found, oneOf, parsePart, val } from "../package/xml.ts";
import type { Palette } from "./colors.ts";
import { fontStyle } from "./styles.ts";

/** The text of a cell: plain, or runs of which some have a format of their own. */
export type CellText = string | RichTextRun[];

/** What stands between two tags, as a reader sees it. */
export function decodeText(raw: string): string {
  const text = decodeXml(raw.includes("\r") ? raw.replace(/\r\n?/g, "\n") : raw);
  return text.includes("_x") ? fromStoredText(text) : text;
}

/** The runs of a shared text, an inline text or a note, without its phonetic readings. */
export function runsOf(item: Found, palette: Palette): RichTextRun[] {
  return childrenNamed(item, "t", "r").map(run => {
    const properties = firstChild(run, "rPr");
    const font = fontStyle(properties, palette);
    return {
      text: fromStoredText(textContent(run.name === "t" ? run : firstChild(run, "t"))),
      bold: font.bold,
      italic: font.italic,
      underline: font.underline,
      strikethrough: font.strikethrough,
      color: font.fontColor,
      size: font.fontSize,
      family: font.fontFamily,
      vertAlign: oneOf(val(properties, "vertAlign"), "subscript", "superscript"),
    };
  });
}

export const joinRuns = (runs: readonly RichTextRun[]) => runs.map(run => run.text).join("");

/** The text that the content of an `si` or `is` element stands for. */
export function readText(content: string, palette: Palette): CellText {
  const plain = /^<t(?: xml:space="preserve")?>([^<]*)<\/t>$/.exec(content)?.[1];
  if (plain !== undefined) return decodeText(plain);
  const runs = runsOf(parsePart(`<si>${content}</si>`), palette);
  return content.includes("<rPr") ? runs : joinRuns(runs);
}

/** The texts that the cells of all sheets share, read only as far as they are needed. */
export class SharedTexts {
  readonly #texts: CellText[] = [];
  readonly #steps: AsyncGenerator<void>;
  #failure: unknown;

  constructor(entry: PackedEntry | undefined, palette: Palette) {
    this.#steps = this.#read(entry, palette);
  }

  /** The texts up to an index, as far as there are so many. */
  async through(index: number): Promise<readonly CellText[]> {
    while (this.#texts.length <= index && !(await this.#steps.next()).done);
    if (this.#failure) throw this.#failure;
    return this.#texts;
  }

  async *#read(entry: PackedEntry | undefined, palette: Palette): AsyncGenerator<void> {
    if (!entry) return;
    try {
      for await (const piece of piecesOf(entry, "sst", "si")) {
        if (piece.kind === "frame") continue;
        for (const item of piece.text().matchAll(/<si(?:\s[^>]*?)?(?:\/>|>(.*?)<\/si\s*>)/gs))
          this.#texts.push(readText(item[1] ?? "", palette));
        yield;
      }
    } catch (cause) {
      this.#failure = new Error("The texts of the workbook are damaged.", { cause });
    }
  }
}
