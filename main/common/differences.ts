/** What two lists have in common, such as the words of two versions of a text. */

/** Lists that differ in more places have little to do with each other. */
const MOST_DIFFERENCES = 1000;

/** Where the longest list that two have in common stands in each. `isSame` compares a place of the one with one of the other. */
export function commonPlaces(
  length: number,
  otherLength: number,
  isSame: (i: number, j: number) => boolean,
): [number, number][] {
  let start = 0;
  let [end, otherEnd] = [length, otherLength];
  while (start < Math.min(end, otherEnd) && isSame(start, start)) start++;
  for (; Math.min(end, otherEnd) > start && isSame(end - 1, otherEnd - 1); end--) otherEnd--;
  const middle = leastDifferences(end - start, otherEnd - start, (i, j) =>
    isSame(start + i, start + j),
  );
  return [
    ...Array.from({ length: start }, (_, i): [number, number] => [i, i]),
    ...middle.map(([i, j]): [number, number] => [start + i, start + j]),
    ...Array.from({ length: length - end }, (_, i): [number, number] => [end + i, otherEnd + i]),
  ];
}

/** Goes through two lists at once with as few skips as possible, by Myers' algorithm. Gives the places that it did not skip. */
function leastDifferences(
  length: number,
  otherLength: number,
  isSame: (i: number, j: number) => boolean,
): [number, number][] {
  if (length === 0 || otherLength === 0) return [];
  const most = Math.min(MOST_DIFFERENCES, length + otherLength);
  /** By how far the first list is ahead: the furthest place in it that so many skips lead to. */
  const furthest = new Int32Array(2 * most + 4);
  const ahead = (by: number) => most + 1 + by;
  const skipsOther = (reached: Int32Array, by: number, skips: number) =>
    by === -skips ||
    (by !== skips && (reached[ahead(by - 1)] ?? 0) < (reached[ahead(by + 1)] ?? 0));
  const ways: Int32Array[] = [];
  for (let skips = 0; skips <= most; skips++) {
    ways.push(furthest.slice());
    for (let by = -skips; by <= skips; by += 2) {
      let i = skipsOther(furthest, by, skips)
        ? (furthest[ahead(by + 1)] ?? 0)
        : (furthest[ahead(by - 1)] ?? 0) + 1;
      while (i < length && i - by < otherLength && isSame(i, i - by)) i++;
      furthest[ahead(by)] = i;
      if (i >= length && i - by >= otherLength) return wayBack(i, i - by);
    }
  }
  return [];

  function wayBack(i: number, j: number): [number, number][] {
    const places: [number, number][] = [];
    for (let skips = ways.length - 1; skips >= 0; skips--) {
      const reached = ways[skips] as Int32Array;
      const by = i - j;
      const from = skipsOther(reached, by, skips) ? by + 1 : by - 1;
      const last = reached[ahead(from)] ?? 0;
      while (i > last && j > last - from) places.push([--i, --j]);
      [i, j] = [last, last - from];
    }
    return places.reverse();
  }
}
