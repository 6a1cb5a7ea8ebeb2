import { asBuffer } from "./image-formats.ts";

const UNSUPPORTED_AUDIO_CODECS = new Set(
  "ac-3 ec-3 ac-4 dtsc dtse dtsh dtsl dtsx alac mlpa samr sawb".split(" "),
);

/** The code of the first sound in an MP4 file that the page's player cannot decode, if there is one. */
export function unsupportedAudioCodec(bytes: Uint8Array): string | undefined {
  return boxesAt([asBuffer(bytes)], "moov", "trak", "mdia")
    .filter(media => boxesAt([media], "hdlr")[0]?.toString("latin1", 8, 12) === "soun")
    .flatMap(media => boxesAt([media], "minf", "stbl", "stsd"))
    .flatMap(descriptions => [...walkMp4Boxes(descriptions.subarray(8))])
    .map(({ type }) => type.trim().toLowerCase())
    .find(code => UNSUPPORTED_AUDIO_CODECS.has(code));
}

/** The contents of the boxes at the end of a path of types. Only that path is followed, however deep a file nests. */
function boxesAt(contents: Buffer[], ...path: string[]): Buffer[] {
  return path.reduce(
    (outer, wanted) =>
      outer.flatMap(content => [
        ...walkMp4Boxes(content)
          .filter(({ type }) => type === wanted)
          .map(box => box.content),
      ]),
    contents,
  );
}

/** The boxes of one level, up to the first that is damaged. */
function* walkMp4Boxes(bytes: Buffer): Generator<{ type: string; content: Buffer }> {
  for (let at = 0; at + 8 <= bytes.length; ) {
    const short = bytes.readUInt32BE(at);
    const head = short === 1 ? 16 : 8;
    if (at + head > bytes.length) return;
    const size = short === 1 ? Number(bytes.readBigUInt64BE(at + 8)) : short || bytes.length - at;
    if (size < head || at + size > bytes.length) return;
    yield {
      type: bytes.toString("latin1", at + 4, at + 8),
      content: bytes.subarray(at + head, at + size),
    };
    at += size;
  }
}
