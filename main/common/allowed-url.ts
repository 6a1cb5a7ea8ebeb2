/** An address that may be opened outside the application: the text itself, or null when its scheme is another. */
export function allowedUrl(
  text: unknown,
  schemes: readonly string[] = ["http:", "https:"],
): string | null {
  const scheme = typeof text === "string" ? URL.parse(text)?.protocol : undefined;
  return scheme && schemes.includes(scheme) ? (text as string) : null;
}

/** Whether a link leads to a page or a person, and does nothing else. */
export const isWebAddress = (href: string): boolean => /^(?:https?:\/\/|mailto:)/i.test(href);

const FILES =
  "docx?|odt|rtf|txt|pdf|xlsx?|ods|csv|pptx?|ppsx?|odp|png|jpe?g|gif|bmp|webp|mp3|wav|m4a|wma|mp4|m4v|mov|avi|wmv|webm";
const FILE = new RegExp(
  String.raw`^(?:/?[a-z]:[/\\])?[^:#?/\\\s][^:#?]*\.(?:${FILES})(?:#.*)?$`,
  "i",
);

/** Whether a link leads to a document, a picture, a sound or a film of the reader's own: to no program, and no server. */
export const isFileLink = (href: string): boolean =>
  FILE.test(href.replace(/^file:\/\/\//i, "").replace(/%(?:2f|5c|3a)/gi, decodeURIComponent));

/** Whether a link may come along with what was copied: any web page can offer a copy. */
export const mayBeCopied = (href: string): boolean => isWebAddress(href) || isFileLink(href);
