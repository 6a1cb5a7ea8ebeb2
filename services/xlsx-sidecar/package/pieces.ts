import { unpackStream } from "../../../main/common/archive/zip.ts";
import type { PackedEntry } from "../../../main/common/archive/zip-stream.ts";
import { encodingOf } from "./package.ts";

/** A stretch of a part: whole items of its long list, or what stands before or behind that list. */
export interface Piece {
  readonly kind: "frame" | "items";
  /** Decoded only when asked for. Items come without the prefix of their list. */
  text(): string;
}

/** Far more than any row or any frame; a part that goes on like this is an attack on memory. */
const largestPiece = 128 * 1024 ** 2;

/** A part as a stream that is cut between the items of one list. The frames together are the part without the items. */
export async function* piecesOf(
  entry: PackedEntry,
  list: string,
  item: string,
): AsyncGenerator<Piece> {
  const opening = new RegExp(`<((?:[\\w.-]+:)?)${list}(?:\\s[^>]*)?(?<!/)>`);
  let place: "before" | "within" | "behind" = "before";
  let prefix = "";
  let held = Buffer.alloc(0);
  const take = (kind: Piece["kind"], length: number): Piece => {
    const bytes = held.subarray(0, length);
    held = held.subarray(length);
    const text = () => bytes.toString();
    return { kind, text: kind === "items" && prefix ? () => without(prefix, text()) : text };
  };
  for await (const chunk of inUtf8(unpackStream(entry))) {
    held = Buffer.concat([held, chunk]);
    if (held.length > largestPiece) throw new Error(`${entry.path} is damaged.`);
    const found: RegExpExecArray | null | false =
      place === "before" && held.includes(list) && opening.exec(held.toString("latin1"));
    if (found) {
      place = "within";
      prefix = found[1] ?? "";
      yield take("frame", found.index + found[0].length);
    }
    if (place === "within") {
      const end = held.indexOf(`</${prefix}${list}`);
      const itemEnd = `</${prefix}${item}>`;
      const last = held.lastIndexOf(itemEnd);
      if (end >= 0) place = "behind";
      if (end >= 0 || last >= 0) yield take("items", end >= 0 ? end : last + itemEnd.length);
    }
  }
  if (place === "within") throw new Error(`${entry.path} is damaged: its end is missing.`);
  yield take("frame", held.length);
}

const without = (prefix: string, xml: string) =>
  xml.replaceAll(`<${prefix}`, "<").replaceAll(`</${prefix}`, "</");

async function* inUtf8(chunks: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let decoder: InstanceType<typeof TextDecoder> | undefined;
  for await (const chunk of chunks) {
    decoder ??= new TextDecoder(encodingOf(chunk));
    yield decoder.encoding === "utf-8"
      ? chunk
      : Buffer.from(decoder.decode(chunk, { stream: true }));
  }
}
