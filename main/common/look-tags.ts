/** What sets words apart, as tags of HTML: there are programs that do not read the styles for it. */
export interface TaggedLook {
  readonly bold?: boolean | undefined;
  readonly italic?: boolean | undefined;
  readonly underline?: boolean | undefined;
  readonly strike?: boolean | undefined;
  readonly height?: "superscript" | "subscript" | undefined;
}

/** From the outermost on. */
export const tagsOf = ({ bold, italic, underline, strike, height }: TaggedLook): string[] =>
  [
    height && (height === "superscript" ? "sup" : "sub"),
    bold && "b",
    italic && "i",
    underline && "u",
    strike && "s",
  ].filter(tag => typeof tag === "string");

/** A piece of HTML within the tags of its look. */
export const tagged = (html: string, look: TaggedLook): string =>
  tagsOf(look).reduceRight((inner, tag) => `<${tag}>${inner}</${tag}>`, html);
