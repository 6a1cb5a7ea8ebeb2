/** No language puts more on one letter, and their orders would be too many to try. */
const MOST_MARKS = 4;

/**
 * Finds a text, taken literally, however its accents are written: a keyboard may write "ế" as one character, as "ê" and
 * an accent, or as "e" and two. A letter without its accent is another letter.
 */
export function textPattern(text: string, mindCase = false): RegExp {
  const letters = text.normalize().match(/\P{M}\p{M}*|\p{M}+/gu) ?? [];
  const source = letters.map(letter => {
    const spellings = spellingsOf(letter).map(spelling =>
      spelling.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"),
    );
    return spellings.length > 1 ? `(?:${spellings.join("|")})` : spellings[0];
  });
  return new RegExp(`${source.join("")}(?!\\p{M})`, mindCase ? "gu" : "giu");
}

function spellingsOf(letter: string): string[] {
  const [base = "", ...marks] = letter.normalize("NFD");
  if (marks.length > MOST_MARKS) return [letter];
  const meant = letter.normalize("NFD");
  const spellings = ordersOf(marks).flatMap(order =>
    [...order, ""].map((_, count) => {
      const composed = (base + order.slice(0, count).join("")).normalize();
      return composed + order.slice(count).join("");
    }),
  );
  return [...new Set(spellings)].filter(spelling => spelling.normalize("NFD") === meant);
}

const ordersOf = (marks: readonly string[]): string[][] =>
  marks.length < 2
    ? [[...marks]]
    : marks.flatMap((mark, i) => ordersOf(marks.toSpliced(i, 1)).map(rest => [mark, ...rest]));
