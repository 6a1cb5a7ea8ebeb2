/** Where the rows, or the columns, of a sheet lie, in pixels. Most have one size; the others are listed. */
import { firstWhere } from "../../../../main/common/binary-search.ts";

export class Axis {
  readonly #usual: number;
  readonly #sizes: ReadonlyMap<number, number>;
  readonly #indexes: Int32Array;
  /** For each listed one, by how much those before it exceed the usual size. */
  readonly #excess: Float64Array;
  readonly last: number;

  constructor(usual: number, sizes: ReadonlyMap<number, number>, last: number) {
    this.#usual = usual;
    this.#sizes = sizes;
    this.last = last;
    this.#indexes = Int32Array.from(sizes.keys()).sort();
    this.#excess = new Float64Array(sizes.size + 1);
    this.#indexes.forEach((index, i) => {
      this.#excess[i + 1] = (this.#excess[i] ?? 0) + this.size(index) - usual;
    });
  }

  size(index: number): number {
    return this.#sizes.get(index) ?? this.#usual;
  }

  start(index: number): number {
    const listedBefore = firstWhere(this.#indexes.length, i => (this.#indexes[i] ?? 0) >= index);
    return index * this.#usual + (this.#excess[listedBefore] ?? 0);
  }

  end(index: number): number {
    return this.start(index + 1);
  }

  indexAt(pixel: number): number {
    return firstWhere(this.last, index => this.end(index) > pixel);
  }

  /** Those from one to another that are not hidden. */
  shown(first: number, last: number): number[] {
    const found: number[] = [];
    for (let index = first; index <= last; index++) if (this.size(index) > 0) found.push(index);
    return found;
  }

  /** The next one that is not hidden, forwards or backwards; the same one at the sheet's edge. */
  next(index: number, step: number): number {
    for (let next = index + step; step && next >= 0 && next <= this.last; next += step)
      if (this.size(next) > 0) return next;
    return index;
  }
}
