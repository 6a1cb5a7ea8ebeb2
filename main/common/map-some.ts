/** Maps a list with only some pieces of work under way at a time: each may hold a file open. */
export async function mapSomeAtATime<T, R>(
  items: readonly T[],
  work: (item: T) => Promise<R>,
  atATime = 32,
): Promise<R[]> {
  const results: R[] = new Array(items.length);
  let next = 0;
  async function worker(): Promise<void> {
    while (next < items.length) {
      const index = next++;
      results[index] = await work(items[index] as T);
    }
  }
  await Promise.all(Array.from({ length: atATime }, worker));
  return results;
}
