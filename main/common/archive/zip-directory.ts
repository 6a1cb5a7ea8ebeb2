import { Failure } from "../failures.ts";

/** What the directory at the end of a zip archive says of one entry. */
export interface DirectoryRecord {
  readonly name: Uint8Array;
  readonly encrypted: boolean;
  readonly method: number;
  readonly crc: number;
  readonly packedSize: number;
  readonly size: number;
  /** Where the entry's own header stands. */
  readonly offset: number;
  /** Where each of its extra fields stands. */
  readonly extraFields: readonly { readonly id: number; readonly at: number }[];
}

const signatures = { end: 0x06054b50, longEndLocator: 0x07064b50, record: 0x02014b50 };
const endSize = 22;
const recordSize = 46;
const longSizesField = 1;
const seeLongField = 0xffffffff;

/** The records of an archive's directory. Throws where it is missing or damaged. */
export function* directoryRecords(bytes: Uint8Array): Generator<DirectoryRecord> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const short = (at: number) => view.getUint16(at, true);
  const word = (at: number) => view.getUint32(at, true);
  let { count, at } = findDirectory(view);
  for (; count > 0; count--) {
    if (at + recordSize > bytes.length || word(at) !== signatures.record)
      throw new Failure("DAMAGED", "The directory of the archive is damaged.");
    const nameEnd = at + recordSize + short(at + 28);
    const extraEnd = Math.min(nameEnd + short(at + 30), bytes.length);
    const extraFields = [];
    for (let field = nameEnd; field + 4 <= extraEnd; field += 4 + short(field + 2))
      extraFields.push({ id: short(field), at: field });
    // What does not fit into four bytes follows in an extra field, in this order.
    let long = extraFields.find(({ id }) => id === longSizesField)?.at;
    const measure = (place: number) => {
      if (word(place) !== seeLongField || long === undefined) return word(place);
      long += 8;
      return Number(view.getBigUint64(long - 4, true));
    };
    yield {
      name: bytes.subarray(at + recordSize, nameEnd),
      encrypted: (short(at + 8) & 1) === 1,
      method: short(at + 10),
      crc: word(at + 16),
      size: measure(at + 24),
      packedSize: measure(at + 20),
      offset: measure(at + 42),
      extraFields,
    };
    at = extraEnd + short(at + 32);
  }
}

function findDirectory(view: DataView): { count: number; at: number } {
  const last = view.byteLength - endSize;
  for (let end = last; end >= Math.max(0, last - 0xffff); end--) {
    if (view.getUint32(end, true) !== signatures.end) continue;
    if (end < 20 || view.getUint32(end - 20, true) !== signatures.longEndLocator)
      return { count: view.getUint16(end + 10, true), at: view.getUint32(end + 16, true) };
    const long = (at: number) => Number(view.getBigUint64(at, true));
    const longEnd = long(end - 12);
    if (longEnd + 56 <= end) return { count: long(longEnd + 32), at: long(longEnd + 48) };
  }
  throw new Failure("DAMAGED", "This is not a zip archive, or its end is missing.");
}
