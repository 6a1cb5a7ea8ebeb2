import { type PDFContext, PDFName, PDFNumber, PDFStream } from "@cantoo/pdf-lib";

/** What the library can write into memory. */
interface Part {
  sizeInBytes(): number;
  copyBytesInto(buffer: Uint8Array, offset: number): number;
}

/**
 * All objects as a file, in pieces that follow each other. What streams hold stays where it lies: to touch new memory
 * for it takes longer than the rest of a save.
 */
export function piecesOf(context: PDFContext): Uint8Array[] {
  const pieces: Uint8Array[] = [];
  let size = 0;
  const add = (...parts: (Part | Uint8Array | string)[]) => {
    for (const piece of parts.map(bytesOf)) {
      pieces.push(piece);
      size += piece.length;
    }
  };
  const table = new Table();
  add(context.header, "\n\n");
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    table.add(ref.objectNumber, size, ref.generationNumber, "n");
    add(`${ref.objectNumber} ${ref.generationNumber} obj\n`);
    if (object instanceof PDFStream) {
      const contents = object.getContents();
      object.dict.set(PDFName.Length, PDFNumber.of(contents.length));
      add(object.dict, "\nstream\n", contents, "\nendstream");
    } else add(object);
    add("\nendobj\n\n");
  }
  const { Root, Info, ID } = context.trailerInfo;
  const trailer = context.obj({ Size: context.largestObjectNumber + 1, Root, Info, ID });
  add(`${table}trailer\n`, trailer, `\n\nstartxref\n${size}\n%%EOF`);
  return pieces;
}

function bytesOf(part: Part | Uint8Array | string): Uint8Array {
  if (part instanceof Uint8Array) return part;
  if (typeof part === "string") return Buffer.from(part);
  const bytes = Buffer.allocUnsafe(part.sizeInBytes());
  part.copyBytesInto(bytes, 0);
  return bytes;
}

/** Tells readers where each object begins, in sections of numbers that follow each other. */
class Table {
  readonly #sections: { first: number; entries: string[] }[] = [];

  constructor() {
    // The head of the list of free numbers, which has no other members.
    this.add(0, 0, 65535, "f");
  }

  add(number: number, offset: number, age: number, use: "n" | "f"): void {
    let section = this.#sections.at(-1);
    if (!section || number !== section.first + section.entries.length) {
      section = { first: number, entries: [] };
      this.#sections.push(section);
    }
    section.entries.push(
      `${String(offset).padStart(10, "0")} ${String(age).padStart(5, "0")} ${use} \n`,
    );
  }

  toString(): string {
    const sections = this.#sections.map(
      ({ first, entries }) => `${first} ${entries.length}\n${entries.join("")}`,
    );
    return `xref\n${sections.join("")}`;
  }
}
