export interface ZipEntry {
  readonly name: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

/** Packs files into a zip archive. In the page, which has no Node for the archives of the main process. */
export async function zipOf(entries: readonly ZipEntry[]): Promise<Uint8Array<ArrayBuffer>> {
  const files: Uint8Array<ArrayBuffer>[] = [];
  const directory: Uint8Array<ArrayBuffer>[] = [];
  let offset = 0;
  for (const { name, bytes } of entries) {
    const path = new TextEncoder().encode(name);
    const packed = await deflated(bytes);
    // Version, names in UTF-8, deflate, the earliest date, and what unpacking is checked by.
    const facts = numbers(
      "2222244422",
      ...[20, 0x0800, 8, 0, 0x21, crc32(bytes), packed.length, bytes.length, path.length, 0],
    );
    files.push(numbers("4", 0x04034b50), facts, path, packed);
    directory.push(
      numbers("42", 0x02014b50, 20),
      facts,
      numbers("22244", 0, 0, 0, 0, offset),
      path,
    );
    offset += 4 + facts.length + path.length + packed.length;
  }
  const length = directory.reduce((sum, part) => sum + part.length, 0);
  const count = entries.length;
  const end = numbers("42222442", 0x06054b50, 0, 0, count, count, length, offset, 0);
  return new Uint8Array(await new Blob([...files, ...directory, end]).arrayBuffer());
}

/** Values one after the other, each in as many bytes as its digit says, the lowest byte first. */
function numbers(sizes: string, ...values: number[]): Uint8Array<ArrayBuffer> {
  const bytes = [...sizes].flatMap((size, index) =>
    Array.from({ length: Number(size) }, (_, byte) => ((values[index] ?? 0) >>> (8 * byte)) & 0xff),
  );
  return new Uint8Array(bytes);
}

async function deflated(bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
  const packed = new Blob([bytes]).stream().pipeThrough(new CompressionStream("deflate-raw"));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

const crcTable = Uint32Array.from({ length: 256 }, (_, value) => {
  let crc = value;
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1;
  return crc;
});

function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crcTable[(crc ^ byte) & 0xff] as number) ^ (crc >>> 8);
  return (crc ^ 0xffffffff) >>> 0;
}
