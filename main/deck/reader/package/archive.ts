import { readZip } from "../../../common/archive/zip.ts";
import { elementsOf, parseXml, tryParseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { SlideSize } from "../../model/index.ts";
import { ReadingBudget } from "../budget.ts";
import { parseIntOr } from "../values.ts";
import { relsPathOf, resolveRelTarget } from "./part-paths.ts";

/** A relationship as written; the target is not resolved. */
export interface RelEntry {
  readonly id: string;
  /** The whole type URI. */
  readonly type: string;
  readonly target: string;
  readonly targetMode?: string;
}

export interface PresentationInfo {
  readonly size: SlideSize;
  /** Part paths in the order in which the slides are shown. */
  readonly slidePaths: readonly string[];
}

/** The parts a slide inherits from; each is absent when the one before it is. */
export interface SlideChain {
  readonly layoutPath?: string;
  readonly masterPath?: string;
  readonly themePath?: string;
}

interface Kept {
  readonly sources: readonly (Uint8Array | undefined)[];
  readonly value: unknown;
}

export const presentationPath = "ppt/presentation.xml";
const defaultSize: SlideSize = { cx: 9_144_000, cy: 6_858_000 };

/** An open PPTX package, part by part, in memory. */
export class PptxArchive {
  /**
   * The bytes of every part by its path, in the order of the package. A changed part gets a new array: bytes are
   * never changed in place.
   */
  readonly entries: Map<string, Uint8Array>;
  /** All but pictures, sound and films, as it was when the package was opened. */
  opened: ReadonlyMap<string, Uint8Array> = new Map();
  readonly #kept = new Map<string, Kept>();

  constructor(entries: Map<string, Uint8Array>) {
    this.entries = entries;
    this.noteOpened();
  }

  static async open(bytes: Uint8Array): Promise<PptxArchive> {
    return new PptxArchive(await readZip(bytes));
  }

  /** For who fills the package one part after the other: all of its file is there. */
  noteOpened(): void {
    const kept = [...this.entries].filter(([path]) => !path.startsWith("ppt/media/"));
    this.opened = new Map(kept);
  }

  has(path: string): boolean {
    return this.entries.has(path);
  }

  /** The text of a part; a part that is named often is still only one text in memory. */
  readText(path: string): string | null {
    const bytes = this.entries.get(path);
    if (!bytes) return null;
    return this.derive(`text ${path}`, [path], () =>
      Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("utf8"),
    );
  }

  /** Stores a part's text as UTF-8, and keeps it for `readText`. A part that has this text stays as it is. */
  writeText(path: string, text: string): void {
    const whole = text.toWellFormed();
    const bytes = Buffer.from(whole);
    const old = this.entries.get(path);
    if (!old || !bytes.equals(old)) this.entries.set(path, bytes);
    this.derive(`text ${path}`, [path], () => whole);
  }

  /** A part that many slides stand on, parsed once; nothing when it is missing or no XML. */
  readTree(path: string | undefined, budget = new ReadingBudget()): XmlElement | undefined {
    if (path === undefined) return undefined;
    return this.derive(`tree ${path}`, [path], () => {
      const text = this.readText(path);
      budget.spendOnXml(text);
      return text === null ? undefined : tryParseXml(text);
    });
  }

  readBytes(path: string): Uint8Array | null {
    return this.entries.get(path) ?? null;
  }

  /** What `make` derives from the given parts, made again only after one of them has changed. */
  derive<T>(name: string, parts: readonly (string | undefined)[], make: () => T): T {
    const sources = parts.map(path => (path === undefined ? undefined : this.entries.get(path)));
    const kept = this.#kept.get(name);
    if (kept?.sources.every((bytes, i) => bytes === sources[i])) return kept.value as T;
    const value = make();
    this.#kept.set(name, { sources, value });
    return value;
  }

  /** The relationships of a part by id, in the order written; none when it has no relationships part. */
  readRels(partPath: string): ReadonlyMap<string, RelEntry> {
    const path = relsPathOf(partPath);
    return this.derive(`relationships ${path}`, [path], () => this.#parseRels(path));
  }

  #parseRels(path: string): Map<string, RelEntry> {
    const rels = new Map<string, RelEntry>();
    const text = this.readText(path);
    if (!text) return rels;
    for (const { name, attributes } of elementsOf(parsePart(path, text))) {
      if (name !== "Relationship") continue;
      const { Id: id = "", Type: type = "", Target: target = "", TargetMode: mode } = attributes;
      rels.set(id, { id, type, target, ...(mode !== undefined && { targetMode: mode }) });
    }
    return rels;
  }

  /** The part that a part's first relationship of a kind leads to. */
  firstTarget(partPath: string | undefined, kind: string): string | undefined {
    if (partPath === undefined) return undefined;
    for (const { type, target } of this.readRels(partPath).values())
      if (type.endsWith(`/${kind}`)) return resolveRelTarget(partPath, target);
    return undefined;
  }

  /** Slide size and slide list. Fails when the package has no readable presentation part. */
  readPresentation(): PresentationInfo {
    const parts = [presentationPath, relsPathOf(presentationPath)];
    return this.derive("presentation", parts, () => this.#parsePresentation());
  }

  #parsePresentation(): PresentationInfo {
    const text = this.readText(presentationPath);
    if (!text) throw new Error(`pptx: missing ${presentationPath}`);
    const root = this.readTree(presentationPath) ?? parsePart(presentationPath, text);
    if (localName(root) !== "presentation") throw new Error("pptx: malformed presentation.xml");
    const child = (name: string) => elementsOf(root).find(element => localName(element) === name);
    const size = child("sldSz")?.attributes;
    const rels = this.readRels(presentationPath);
    // A set: a part is one slide, however often a damaged list names it.
    const slidePaths = new Set<string>();
    for (const { attributes } of elementsOf(child("sldIdLst"))) {
      const rel = rels.get(attributes["r:id"] ?? attributes.id ?? "");
      if (rel) slidePaths.add(resolveRelTarget(presentationPath, rel.target));
    }
    return {
      size: {
        cx: parseIntOr(size?.cx, defaultSize.cx),
        cy: parseIntOr(size?.cy, defaultSize.cy),
      },
      slidePaths: [...slidePaths],
    };
  }

  resolveSlideChain(slidePath: string): SlideChain {
    const layoutPath = this.firstTarget(slidePath, "slideLayout");
    const masterPath = this.firstTarget(layoutPath, "slideMaster");
    const themePath = this.firstTarget(masterPath, "theme");
    return {
      ...(layoutPath !== undefined && { layoutPath }),
      ...(masterPath !== undefined && { masterPath }),
      ...(themePath !== undefined && { themePath }),
    };
  }
}

/** A part's image relationships: from their ids to the pictures' part paths. */
export function imageRelsMap(archive: PptxArchive, partPath: string): Map<string, string> {
  const images = new Map<string, string>();
  for (const { id, type, target } of archive.readRels(partPath).values())
    if (type.endsWith("/image")) images.set(id, resolveRelTarget(partPath, target));
  return images;
}

function localName({ name }: XmlElement): string {
  return name.slice(name.indexOf(":") + 1);
}

function parsePart(path: string, text: string): XmlElement {
  new ReadingBudget().spendOnXml(text);
  try {
    return parseXml(text);
  } catch (error) {
    throw malformedPart(path, error);
  }
}

/** The error of a parser, with the name of the part that it met. */
export function malformedPart(path: string, cause: unknown): Error {
  return new Error(`pptx: malformed ${path}: ${(cause as Error).message}`, { cause });
}
