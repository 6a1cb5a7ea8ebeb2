/** The word of a text that a place in it lies in, or touches. */
export function wordAround(text: string, at: number): { from: number; to: number } | undefined {
  const words = new Intl.Segmenter(undefined, { granularity: "word" }).segment(text);
  const word = [at, at - 1].map(place => words.containing(place)).find(one => one?.isWordLike);
  return word && { from: word.index, to: word.index + word.segment.length };
}
