import { newDocx } from "../../../../main/docx/new/index.ts";
import type { Picture } from "../../common/office-picture.ts";
import { parseMarkdown } from "../parse.ts";
import { bodyOf } from "./body.ts";

/** A Markdown text as a Word file with its pictures, which are given by their references. */
export async function docxOf(
  text: string,
  pictures: ReadonlyMap<string, Picture>,
): Promise<Uint8Array<ArrayBuffer>> {
  return newDocx(bodyOf(parseMarkdown(text), pictures));
}
