/** Font files of a few hundred bytes that hold only what the index and the metrics read. */

export interface TestFont {
  /** Names by name id, written for Windows in UTF-16. */
  readonly names?: Readonly<Record<number, string>>;
  readonly tables?: Readonly<Record<string, Buffer>>;
  /** What the header says, whatever the truth is. */
  readonly tableCount?: number;
}

/** A table of `length` bytes with 16-bit values at some places. */
export function table(length: number, values: Readonly<Record<number, number>> = {}): Buffer {
  const bytes = Buffer.alloc(length);
  for (const [at, value] of Object.entries(values)) {
    bytes.writeUInt16BE(value & 0xffff, Number(at));
  }
  return bytes;
}

/** A font file; several faces become a collection. */
export function fontFile(...faces: TestFont[]): Buffer {
  if (faces.length === 1) return face(faces[0] as TestFont, 0);
  const head = collectionHeader(faces.length);
  const parts = [head];
  let at = head.length;
  for (const [i, font] of faces.entries()) {
    head.writeUInt32BE(at, 12 + i * 4);
    const bytes = face(font, at);
    parts.push(bytes);
    at += bytes.length;
  }
  return Buffer.concat(parts);
}

export function collectionHeader(count: number): Buffer {
  const head = Buffer.alloc(12 + count * 4);
  head.write("ttcf", "latin1");
  head.writeUInt32BE(count, 8);
  return head;
}

function face({ names = {}, tables = {}, tableCount }: TestFont, start: number): Buffer {
  const all = Object.entries({ ...tables, name: nameTable(names) });
  const head = Buffer.alloc(12 + all.length * 16);
  head.writeUInt32BE(0x00010000);
  head.writeUInt16BE(tableCount ?? all.length, 4);
  let at = start + head.length;
  for (const [i, [tag, bytes]] of all.entries()) {
    head.write(tag, 12 + i * 16, "latin1");
    head.writeUInt32BE(at, 20 + i * 16);
    head.writeUInt32BE(bytes.length, 24 + i * 16);
    at += bytes.length;
  }
  return Buffer.concat([head, ...all.map(([, bytes]) => bytes)]);
}

function nameTable(names: Readonly<Record<number, string>>): Buffer {
  const texts = Object.entries(names).map(([id, text]) => ({
    id: Number(id),
    bytes: Buffer.from(text, "utf16le").swap16(),
  }));
  const head = table(6 + texts.length * 12, { 2: texts.length, 4: 6 + texts.length * 12 });
  let at = 0;
  for (const [i, { id, bytes }] of texts.entries()) {
    for (const [j, value] of [3, 1, 0x409, id, bytes.length, at].entries()) {
      head.writeUInt16BE(value, 6 + i * 12 + j * 2);
    }
    at += bytes.length;
  }
  return Buffer.concat([head, ...texts.map(({ bytes }) => bytes)]);
}
