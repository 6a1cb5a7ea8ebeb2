/** As much as one part of a document may have. */
const largestFile = 512 * 1024 ** 2;

export function hasGzipMagic(bytes: Uint8Array): boolean {
  return bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b;
}

/** Fails on a damaged stream, and on one that unpacks to more than the limit. */
export async function gunzipBytes(bytes: Uint8Array, limit = largestFile): Promise<Uint8Array> {
  let size = 0;
  const counted = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, output) {
      size += piece.length;
      if (size > limit) throw new Error("The picture is too large when unpacked.");
      output.enqueue(piece);
    },
  });
  const packed = new Blob([bytes as Uint8Array<ArrayBuffer>]).stream();
  const unpacked = packed.pipeThrough(new DecompressionStream("gzip")).pipeThrough(counted);
  return new Uint8Array(await new Response(unpacked).arrayBuffer());
}
