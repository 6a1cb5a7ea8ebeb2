const utf16 = new TextDecoder("utf-16le");

/**
 * A stretch of a metafile, read as little-endian numbers at offsets from its start. Handlers ask `has` for what a
 * record may lack; a read beyond the end of the whole file throws, and ends the conversion.
 */
export class Fields {
  readonly #view: DataView;
  readonly #start: number;
  readonly size: number;

  constructor(view: DataView, start: number, size: number) {
    this.#view = view;
    this.#start = start;
    this.size = size;
  }

  static of({ buffer, byteOffset, byteLength }: Uint8Array): Fields {
    return new Fields(new DataView(buffer, byteOffset, byteLength), 0, byteLength);
  }

  /** A stretch that begins at an offset: of the given size, else up to the end of this one. */
  from(at: number, size = this.size - at): Fields {
    return new Fields(this.#view, this.#start + at, size);
  }

  /** From an offset to the end of the file: for what a record points to. */
  beyond(at: number): Fields {
    return this.from(at, this.#view.byteLength - this.#start - at);
  }

  has(at: number, length: number): boolean {
    return at + length <= this.size;
  }

  u8(at: number): number {
    return this.#view.getUint8(this.#start + at);
  }
  i16(at: number): number {
    return this.#view.getInt16(this.#start + at, true);
  }
  u16(at: number): number {
    return this.#view.getUint16(this.#start + at, true);
  }
  i32(at: number): number {
    return this.#view.getInt32(this.#start + at, true);
  }
  u32(at: number): number {
    return this.#view.getUint32(this.#start + at, true);
  }
  f32(at: number): number {
    return this.#view.getFloat32(this.#start + at, true);
  }

  /** As many of the bytes as this stretch and the file hold. */
  bytes(at: number, length: number): Uint8Array {
    const { buffer, byteOffset, byteLength } = this.#view;
    const start = this.#start + at;
    const end = this.#start + Math.min(at + length, this.size);
    return new Uint8Array(buffer, byteOffset, byteLength).subarray(start, Math.max(start, end));
  }

  /** Up to the first zero. */
  readUtf16String(at: number, maxChars: number): string {
    const bytes = this.bytes(at, maxChars * 2);
    return utf16.decode(bytes.subarray(0, bytes.length & ~1)).split("\0", 1)[0] ?? "";
  }

  /** A character a byte, up to the first zero. */
  readLatin1String(at: number, maxChars: number): string {
    const text = Array.from(this.bytes(at, maxChars), code => String.fromCharCode(code)).join("");
    return text.split("\0", 1)[0] ?? "";
  }
}

/** What reads one kind of record: the least size of its data, and what it does with that. Less is passed over. */
export type Handler<Replay> = readonly [
  least: number,
  play: (replay: Replay, data: Fields, flags: number) => unknown,
];
export type Handlers<Replay> = Readonly<Record<number, Handler<Replay>>>;

export const ignored: Handler<unknown> = [0, () => {}];

/** Plays a record; false when no handler knows its type. */
export function play<Replay>(
  handlers: Handlers<Replay>,
  replay: Replay,
  type: number,
  data: Fields,
  flags = 0,
): boolean {
  const handler = handlers[type];
  if (handler && data.size >= handler[0]) handler[1](replay, data, flags);
  return handler !== undefined;
}
