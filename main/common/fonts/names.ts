/** A font name as it is compared: without letter case, white space, hyphens and underscores. */
export function foldFontName(name: string): string {
  return name
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[\s\-_]+/g, "");
}

const styleWords =
  /semibold|extrabold|bold|italic|oblique|light|thin|medium|heavy|black|regular|w\d/g;
const plainStyles = new Set(["regular", "medium", "w3", "w4"]);

/** The words of a style text that tell faces of one family apart. */
export function fontStyleTokens(style: string): Set<string> {
  const found = foldFontName(style).match(styleWords) ?? [];
  return new Set(found.map(word => (word === "oblique" ? "italic" : word)));
}

/** How well a face fits the wanted style words; with none wanted, the plainest face fits best. */
export function scoreFontStyle(
  face: { readonly style: string },
  wanted: ReadonlySet<string>,
): number {
  const found = fontStyleTokens(face.style);
  const accepted = wanted.size ? wanted : plainStyles;
  const plain = !wanted.size && !found.isDisjointFrom(plainStyles);
  return 4 * found.intersection(wanted).size - found.difference(accepted).size + (plain ? 1 : 0);
}
