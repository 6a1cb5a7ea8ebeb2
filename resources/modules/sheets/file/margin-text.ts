/** The text of headers and footers, in which "&" begins a code and "&&" is the sign itself. */

/** The codes of the format: fonts, colours and sizes, and what a page fills in. An "&" before anything else is none. */
const pieces = /&(?:&|"[^"]*"|K(?:[\dA-F]{6}|\d\d[+-]\d{3})|\d+|[ABD-IN-PS-UX-Z])|&|[^&]+/g;

/** What a text consists of: codes, "&&", and text, of which a lone "&" is a part. */
export const marginPieces = (text: string): string[] => text.match(pieces) ?? [];

/** What the form offers: page, pages and date. Before a letter, as in "GD&DT", none is meant. */
const offered = /^&[PND](?!\p{L})/u;

/** A section as it is stored. Its codes are those that the form offers, and those that it had before. */
export function storedMargin(typed: string, before = ""): string {
  const known = marginPieces(before).filter(piece => piece.length > 1 && piece.startsWith("&"));
  let stored = "";
  for (let at = 0; at < typed.length; ) {
    const rest = typed.slice(at);
    const code =
      known.find(piece => rest.startsWith(piece)) ?? /^&&/.exec(rest) ?? offered.exec(rest);
    const piece = String(code ?? rest[0]);
    stored += piece === "&" ? "&&" : piece;
    at += piece.length;
  }
  return stored;
}

/** A section as the form shows it, so that it is stored as it was when it stays as it is. */
export function shownMargin(stored = ""): string {
  const plain = marginPieces(stored)
    .map(piece => (piece === "&&" ? "&" : piece))
    .join("");
  return storedMargin(plain, stored) === stored ? plain : stored;
}
