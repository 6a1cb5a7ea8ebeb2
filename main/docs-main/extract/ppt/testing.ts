/** Tiny presentations in PowerPoint's older format. */
import CFB from "cfb";

export const words = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);

export function record(type: number, form: number, ...body: Buffer[]): Buffer {
  const content = Buffer.concat(body);
  return Buffer.concat([words(((type << 16) | form) >>> 0, content.length), content]);
}

export const container = (type: number, ...body: Buffer[]) => record(type, 15, ...body);
export const text = (value: string) => record(0x0fa0, 0, Buffer.from(value, "utf16le"));
export const slide = (...body: Buffer[]) => container(0x03ee, ...body);

/** The document: its slides by their numbers, each with the texts of its placeholders behind it. */
export const documentOf = (...entries: (number | Buffer)[]) => {
  const records = entries.map(entry =>
    typeof entry === "number" ? record(0x03f3, 0, words(entry)) : entry,
  );
  return container(0x03e8, container(0x0ff0, ...records));
};

/** A file after one or more saves. Each holds the objects that it stored, numbered from 1; the first is the document. */
export function smallPpt(...saves: (Buffer | undefined)[][]): Uint8Array {
  let stream = Buffer.alloc(0);
  const add = (bytes: Buffer) => {
    stream = Buffer.concat([stream, bytes]);
    return stream.length - bytes.length;
  };
  let last = 0;
  for (const objects of saves) {
    const places = objects.flatMap((object, i) =>
      object ? [(1 << 20) | (i + 1), add(object)] : [],
    );
    const directory = add(record(0x1772, 0, words(...places)));
    last = add(record(0x0ff5, 0, words(0, 0, last, directory, 1)));
  }
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, "Current User", record(0x0ff6, 0, words(20, 0xe391c05f, last)));
  CFB.utils.cfb_add(file, "PowerPoint Document", stream);
  return CFB.write(file, { type: "buffer" });
}
