/**
 * PowerPoint's older, binary format: a tree of records in one stream. Saves add to its end, so only the directory
 * of the last save tells which records still count.
 */
import CFB from "cfb";
import { slidesAsText } from "./slides.ts";

interface PptRecord {
  readonly type: number;
  readonly instance: number;
  readonly isContainer: boolean;
  readonly body: Buffer;
}

const types = {
  slidePersist: 0x03f3,
  textChars: 0x0fa0,
  textBytes: 0x0fa8,
  slideList: 0x0ff0,
  userEdit: 0x0ff5,
} as const;
const HEADER_BYTES = 8;
const ENCRYPTED_MARK = 0xf3d1c4df;

/** The texts of every slide, in the order in which the slides are shown. */
export function legacyPptToText(bytes: Buffer): string {
  const texts = slideTexts(bytes).map(text => text.replace(/\r\n?|\v/g, "\n").trim());
  return slidesAsText(texts.map((text, i) => ({ number: i + 1, text })));
}

function slideTexts(bytes: Buffer): string[] {
  const file = CFB.parse(bytes);
  const [user, stream] = [streamOf(file, "Current User"), streamOf(file, "PowerPoint Document")];
  if (user.readUInt32LE(12) === ENCRYPTED_MARK) {
    throw new Error("The presentation is protected by a password.");
  }
  const { documentId, offsets } = readDirectory(stream, user.readUInt32LE(16));
  const stored = (id: number) => recordAt(stream, offsets.get(id) ?? stream.length);
  const list = childrenOf(stored(documentId)).find(
    ({ type, instance }) => type === types.slideList && instance === 0,
  );

  // The texts of placeholders stand in the list, behind their slide's entry; all others in the slide itself.
  const slides: { id: number; texts: string[] }[] = [];
  for (const record of list ? childrenOf(list) : []) {
    if (record.type === types.slidePersist)
      slides.push({ id: record.body.readUInt32LE(), texts: [] });
    else slides.at(-1)?.texts.push(...textsIn(record));
  }
  return slides.map(({ id, texts }) => [...texts, ...textsIn(stored(id))].join("\n"));
}

function streamOf(file: CFB.CFB$Container, name: string): Buffer {
  const entry = CFB.find(file, `/${name}`);
  if (!entry?.content) throw damaged();
  return Buffer.from(entry.content as Uint8Array);
}

/** Where each stored object lies. The saves are walked from the last to the first, and the newest place counts. */
function readDirectory(stream: Buffer, lastEdit: number) {
  const offsets = new Map<number, number>();
  const visited = new Set<number>();
  for (let at = lastEdit; at !== 0 && !visited.has(at); ) {
    visited.add(at);
    const edit = recordAt(stream, at);
    if (edit.type !== types.userEdit) throw damaged();
    const { body } = recordAt(stream, edit.body.readUInt32LE(12));
    for (let i = 0; i < body.length; ) {
      const run = body.readUInt32LE(i);
      const [first, count] = [run & 0xfffff, run >>> 20];
      i += 4;
      for (let id = first; id < first + count; id++, i += 4) {
        if (!offsets.has(id)) offsets.set(id, body.readUInt32LE(i));
      }
    }
    at = edit.body.readUInt32LE(8);
  }
  return { documentId: recordAt(stream, lastEdit).body.readUInt32LE(16), offsets };
}

function recordAt(bytes: Buffer, at: number): PptRecord {
  const form = bytes.readUInt16LE(at);
  const start = at + HEADER_BYTES;
  return {
    type: bytes.readUInt16LE(at + 2),
    instance: form >>> 4,
    isContainer: (form & 0xf) === 0xf,
    body: bytes.subarray(start, start + bytes.readUInt32LE(at + 4)),
  };
}

function childrenOf({ body }: PptRecord): PptRecord[] {
  const children: PptRecord[] = [];
  for (let at = 0; at + HEADER_BYTES <= body.length; ) {
    const child = recordAt(body, at);
    children.push(child);
    at += HEADER_BYTES + child.body.length;
  }
  return children;
}

function textsIn(record: PptRecord): string[] {
  if (record.type === types.textChars) return [record.body.toString("utf16le")];
  // The low bytes of UTF-16, whatever the file's code page.
  if (record.type === types.textBytes) return [record.body.toString("latin1")];
  return record.isContainer ? childrenOf(record).flatMap(textsIn) : [];
}

function damaged(): Error {
  return new Error("The presentation is damaged, or older than PowerPoint 97.");
}
