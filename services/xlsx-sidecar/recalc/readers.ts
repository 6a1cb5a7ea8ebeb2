import { heightOf } from "../../../main/workbook/references/ranges.ts";
import { type Area, holds, type Key, keyOf, placeOf } from "./places.ts";

/** An area with all who read it. There is one for each area, however many formulas name it. */
export interface ReadArea<Reader> extends Area {
  readonly readers: Reader[];
}

/**
 * Finds the areas that hold a cell. Each is filed in bands of rows that are just as high as it needs, so it lies in
 * two bands at most, and a cell is looked up in one band of each height.
 */
export class AreaIndex<Reader> {
  readonly #areas = new Map<string, ReadArea<Reader>>();
  /** By the bands' height as a power of two, then by band. */
  readonly #bands = new Map<number, Map<Key, ReadArea<Reader>[]>>();

  /** The one object for an area, to which readers can be added. */
  file(area: Area): ReadArea<Reader> {
    const name = `${area.sheet} ${area.startRow} ${area.endRow} ${area.startColumn} ${area.endColumn}`;
    return this.#areas.getOrInsertComputed(name, () => this.#place({ ...area, readers: [] }));
  }

  around(key: Key): ReadArea<Reader>[] {
    const { sheet, row } = placeOf(key);
    const found = [];
    for (const [power, bands] of this.#bands)
      for (const area of bands.get(keyOf(sheet, row >> power, 0)) ?? [])
        if (holds(area, key)) found.push(area);
    return found;
  }

  #place(area: ReadArea<Reader>): ReadArea<Reader> {
    const power = Math.ceil(Math.log2(heightOf(area)));
    const bands = this.#bands.getOrInsertComputed(power, () => new Map());
    for (let band = area.startRow >> power; band <= area.endRow >> power; band++)
      bands.getOrInsert(keyOf(area.sheet, band, 0), []).push(area);
    return area;
  }
}
