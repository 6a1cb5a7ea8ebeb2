import { readFile } from "node:fs/promises";
import { posix } from "node:path";
import { packedEntries, unpackStream } from "../../../main/common/archive/zip.ts";
import type { PackedEntry } from "../../../main/common/archive/zip-stream.ts";
import { Failure } from "../../../main/common/failures.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { childrenNamed, type XmlElement } from "../../../main/common/xml/tree.ts";
import { relsPathFor } from "../../../main/workbook/package/relationships.ts";
import { parsePart } from "./xml.ts";

/** How the old binary workbooks begin, and the new ones when they are encrypted. */
export const compoundFileSignature = Buffer.from("d0cf11e0a1b11ae1", "hex");

/** The most that is held in memory of one part; sheets and shared texts are streamed instead. */
const largestPart = 128 * 1024 ** 2;

/** The entries of a workbook by name, still packed: of the file at a path, which is not kept open, or of its bytes. */
export async function readArchive(source: string | Buffer): Promise<Map<string, PackedEntry>> {
  const bytes = typeof source === "string" ? await readFile(source) : source;
  if (bytes.subarray(0, 8).equals(compoundFileSignature))
    throw new Failure(
      "WANTS_XLSX",
      "The workbook is protected with a password, or is an XLS file under another name.",
    );
  try {
    return new Map((await packedEntries(bytes)).map(entry => [entry.path, entry]));
  } catch (cause) {
    throw new Error(`The file is not a workbook, or it is damaged (${errorMessage(cause)})`, {
      cause,
    });
  }
}

export interface Relationship {
  readonly id: string;
  /** The last word of the type, such as "drawing". */
  readonly kind: string;
  readonly target: string;
  /** The part that it leads to, if the package has it. */
  readonly path?: string;
}

/** The parts that some relationships of one kind lead to. */
export const partsOfKind = (relationships: readonly Relationship[], kind: string) =>
  relationships.flatMap(entry => (entry.kind === kind && entry.path) || []);

/** The relationship that an attribute such as `r:id` names, under whichever prefix. */
export function relationshipOf(
  relationships: readonly Relationship[],
  element: XmlElement | undefined,
  attribute = "id",
): Relationship | undefined {
  const attributes = Object.entries(element?.attributes ?? {});
  const id = attributes.find(([name]) => name.endsWith(`:${attribute}`))?.[1];
  return relationships.find(entry => entry.id === id);
}

/** The parts of a workbook. Their names are matched whatever their case. */
export class Package {
  readonly #entries: ReadonlyMap<string, PackedEntry>;

  constructor(archive: ReadonlyMap<string, PackedEntry>) {
    this.#entries = new Map([...archive].map(([name, entry]) => [name.toLowerCase(), entry]));
  }

  get entryCount(): number {
    return this.#entries.size;
  }

  entry(path: string | undefined): PackedEntry | undefined {
    return this.#entries.get(path?.toLowerCase() ?? "");
  }

  async bytes(path: string): Promise<Buffer> {
    const entry = this.entry(path);
    if (!entry) throw new Error(`Workbook is missing ${path}.`);
    if (entry.size > largestPart)
      throw new Failure("TOO_HEAVY", `${path} is too large to be read.`);
    return Buffer.concat(await Array.fromAsync(unpackStream(entry)));
  }

  async text(path: string): Promise<string> {
    const bytes = await this.bytes(path);
    return new TextDecoder(encodingOf(bytes)).decode(bytes);
  }

  /** Nothing for a part that is missing or damaged: a workbook opens without what is only shown. */
  async xml(path: string | undefined): Promise<XmlElement | undefined> {
    if (path === undefined || !this.entry(path)) return undefined;
    return this.text(path)
      .then(parsePart)
      .catch(() => undefined);
  }

  async relationships(owner: string): Promise<Relationship[]> {
    const list = childrenNamed(await this.xml(relsPathFor(owner)), "Relationship");
    return list.map(({ attributes: { Id = "", Type = "", Target = "", TargetMode } }) => {
      const relative = Target.trim().replaceAll("\\", "/");
      const path = posix.resolve("/", posix.dirname(owner), relative).slice(1);
      const entry = this.entry(path) ?? this.entry(path.replaceAll("%20", " "));
      const inside = TargetMode === "External" ? undefined : entry?.path;
      return { id: Id, kind: posix.basename(Type), target: Target, path: inside };
    });
  }
}

export function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff || second === 0) return "utf-16le";
  return first === 0xfe || first === 0 ? "utf-16be" : "utf-8";
}
