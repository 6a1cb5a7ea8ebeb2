/** The records of which PowerPoint's older, binary format is made: a tree in one stream. */

export interface PptRecord {
  readonly type: number;
  /**
   * The upper 12 bits of the header's first two bytes. Its meaning depends on the type: it can
   * number a list or count properties.
   */
  readonly instance: number;
  readonly isContainer: boolean;
  readonly body: Buffer;
}

export const types = {
  document: 0x03e8,
  documentInfo: 0x03e9,
  slide: 0x03ee,
  slideInfo: 0x03ef,
  slidePersist: 0x03f3,
  showInfo: 0x03f9,
  fontName: 0x0fb7,
  objectLink: 0x0bc1,
  textReference: 0x0f9e,
  textKind: 0x0f9f,
  textChars: 0x0fa0,
  textBytes: 0x0fa8,
  textStyle: 0x0fa1,
  textNumbers: 0x0fac,
  outlineNumbers: 0x0fae,
  outlinePlace: 0x0faf,
  text: 0x0fba,
  slideNumber: 0x0fd8,
  date: 0x0ff7,
  dateOfEdge: 0x0ff8,
  header: 0x0ff9,
  footer: 0x0ffa,
  writtenDate: 0x1015,
  object: 0x0fcc,
  objectInfo: 0x0fc3,
  pageEdges: 0x0fd9,
  pageEdgeFlags: 0x0fda,
  slideList: 0x0ff0,
  userEdit: 0x0ff5,
  currentUser: 0x0ff6,
  /** Records without the mark of a container that hold others all the same. */
  extension: 0x138b,
  comment: 0x2ee0,
  group: 0xf003,
  shape: 0xf004,
  groupSpace: 0xf009,
  shapeKind: 0xf00a,
  textBox: 0xf00d,
  childAnchor: 0xf00f,
  anchor: 0xf010,
  moreProperties: 0xf122,
} as const;

const HEADER_BYTES = 8;

/**
 * The header holds form, type and body length at bytes 0, 2 and 4. A form of 0x2f means instance 2
 * and a container. The body is a view into `bytes`, cut off where they end if its length runs
 * further, but a header beyond the end throws a RangeError.
 */
export function recordAt(bytes: Buffer, at: number): PptRecord {
  const form = bytes.readUInt16LE(at);
  const start = at + HEADER_BYTES;
  const type = bytes.readUInt16LE(at + 2);
  return {
    type,
    instance: form >>> 4,
    isContainer: (form & 0xf) === 0xf || type === types.extension,
    body: bytes.subarray(start, start + bytes.readUInt32LE(at + 4)),
  };
}

export function childrenOf({ body }: PptRecord): PptRecord[] {
  const children: PptRecord[] = [];
  // Leftover bytes too few for a header are ignored. Even an empty child moves the walk on by
  // eight bytes, so it ends.
  for (let at = 0; at + HEADER_BYTES <= body.length; ) {
    const child = recordAt(body, at);
    children.push(child);
    at += HEADER_BYTES + child.body.length;
  }
  return children;
}

/** The nearest records of a type below another one. */
export function findAll(record: PptRecord, type: number): PptRecord[] {
  if (!record.isContainer) return [];
  return childrenOf(record).flatMap(child => (child.type === type ? child : findAll(child, type)));
}

/**
 * The search goes depth first in stored order, so a match deep inside an early child comes before
 * a later direct child.
 */
export const find = (record: PptRecord, type: number): PptRecord | undefined =>
  findAll(record, type)[0];
