import { commonPlaces } from "../../../main/common/differences.ts";

/** What an editor's field does not keep of a file's text: how each line ends, and its mark at the start. */
export interface FileForm {
  readonly mark: "" | "\ufeff";
  readonly lines: readonly string[];
  /** The last line has none. */
  readonly ends: readonly string[];
}

export const newFileForm: FileForm = { mark: "", lines: [""], ends: [] };

/** Parts a file's text into what is edited and the form to save it in. */
export function fromFile(content: string): { text: string; form: FileForm } {
  const mark = content.startsWith("\ufeff") ? "\ufeff" : "";
  const ends = content.match(/\r\n?|\n/g) ?? [];
  const text = content.slice(mark.length).replace(/\r\n?/g, "\n");
  return { text, form: { mark, lines: text.split("\n"), ends } };
}

/** Each line ends as it did in the file, and a new one like the line before it. */
export function toFile(text: string, { mark, lines, ends }: FileForm): string {
  const [usual = "\n"] = ends;
  if (ends.every(end => end === usual)) return mark + text.replaceAll("\n", usual);
  const now = text.split("\n");
  const kept = commonPlaces(lines.length, now.length, (i, j) => lines[i] === now[j]);
  const before = new Map(kept.map(([i, j]) => [j, i]));
  let [place, next, end] = [-1, 0, usual];
  const ended = now.slice(0, -1).map((line, index) => {
    // A line that was changed stands between the same ones as before.
    const limit = kept[next]?.[0] ?? lines.length;
    const known = before.get(index) ?? (place + 1 < limit ? place + 1 : undefined);
    if (before.has(index)) next++;
    place = known ?? place;
    end = (known === undefined ? undefined : ends[known]) ?? end;
    return line + end;
  });
  return mark + ended.join("") + now.at(-1);
}

/** A name for a document that has none: its first words. */
export function nameFrom(text: string): string {
  const line = text.split("\n", 50).find(line => /[\p{L}\p{N}]/u.test(line)) ?? "";
  return line
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/[*_`~]/g, "")
    .replace(/(?<=[\p{L}\p{N}])[/\\:](?=[\p{L}\p{N}])/gu, "-")
    .replace(/(?:[/\\:*?"<>|\s]|\.{2,}|\.$)+/g, " ")
    .replace(/^[\s#.+-]+/, "")
    .slice(0, 60)
    .trim();
}

/** The document's folder as the path of an address: "/home/lan", "/C%3A/Lan", "//server/lan". */
export function folderAddress(path: string): string {
  const steps = path.split(/[/\\]/).slice(0, -1);
  return [...(steps[0] ? [""] : []), ...steps].map(encodeURIComponent).join("/");
}
