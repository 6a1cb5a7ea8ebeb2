interface RleBitmap<Colour> {
  readonly width: number;
  readonly height: number;
  /** Two pixels a byte, the high half first. */
  readonly isRle4: boolean;
  readonly palette: readonly Colour[];
}

const escapes = { endOfLine: 0, endOfBitmap: 1, move: 2 };

/** Unpacks a bitmap that is written in runs. What the runs leave out, or give no colour, is not set. */
export function decodeRleDib<Colour>(
  bits: Uint8Array,
  { width, height, isRle4, palette }: RleBitmap<Colour>,
  setPixel: (x: number, row: number, colour: Colour) => void,
): void {
  let [at, x, row] = [0, 0, 0];
  const next = () => bits[at++] ?? 0;
  const put = (byte: number, place: number) => {
    const colour = palette[isRle4 ? (place % 2 ? byte & 15 : byte >> 4) : byte];
    if (colour && x < width) setPixel(x, row, colour);
    x++;
  };
  while (at + 2 <= bits.length && row < height) {
    const [count, value] = [next(), next()];
    if (count > 0) for (let place = 0; place < count; place++) put(value, place);
    else if (value === escapes.endOfBitmap) return;
    else if (value === escapes.endOfLine) [x, row] = [0, row + 1];
    else if (value === escapes.move) [x, row] = [x + next(), row + next()];
    else {
      const length = isRle4 ? Math.ceil(value / 2) : value;
      const run = bits.subarray(at, at + length);
      for (let place = 0; place < value; place++) {
        const byte = run[isRle4 ? place >> 1 : place];
        if (byte !== undefined) put(byte, place);
      }
      at += length + (length % 2);
    }
  }
}
