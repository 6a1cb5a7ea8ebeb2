/** What an editor's field does not keep of a file's text: its line ends and its mark at the start. */
export interface FileForm {
  readonly lineEnd: "\n" | "\r\n";
  readonly mark: "" | "\ufeff";
}

export const newFileForm: FileForm = { lineEnd: "\n", mark: "" };

/** Parts a file's text into what is edited and the form to save it in. */
export function fromFile(content: string): { text: string; form: FileForm } {
  const mark = content.startsWith("\ufeff") ? "\ufeff" : "";
  const lineEnd = /\r?\n/.exec(content)?.[0] === "\r\n" ? "\r\n" : "\n";
  return { text: content.slice(mark.length).replace(/\r\n?/g, "\n"), form: { lineEnd, mark } };
}

export function toFile(text: string, { lineEnd, mark }: FileForm): string {
  return mark + (lineEnd === "\n" ? text : text.replaceAll("\n", lineEnd));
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
