/** The indices of pages written like "1-3, 7", in that order; undefined unless all of them exist. */
export function pagesIn(text: string, count: number): number[] | undefined {
  const pages: number[] = [];
  for (const part of text.split(/[,;]/)) {
    const [, first, last = first] = /^\s*(\d+)\s*(?:[-–]\s*(\d+)\s*)?$/.exec(part) ?? [];
    const [from, to] = [Number(first), Number(last)];
    if (!(from >= 1 && from <= to && to <= count)) return undefined;
    for (let page = from; page <= to; page++) pages.push(page - 1);
  }
  return pages;
}
