/** What stands in a text for Pirro where a file shows something that is no text. */

/** A sign that something stands here, with its words if it has any: "⟦picture: a triangle⟧". */
export function mark(kind: string, words = ""): string {
  return words.trim() ? `⟦${kind}: ${words.trim()}⟧` : `⟦${kind}⟧`;
}

export const PICTURE = mark("picture");
export const FORMULA = mark("formula");
