/** An open project: its document with the way back and forth, and the files beside it. */
import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from "fflate";
import { type Camera, checked, type Document } from "./document.ts";
import { type EditArguments, type EditKind, edits } from "./edits.ts";

const documentEntry = "project.json";
const largestUnpacked = 2 ** 30;
const mostSteps = 200;

/** Documents that differ only in what is selected are of one version. */
interface Step {
  readonly document: Document;
  readonly version: object;
}

/** Where the files of a model lie in the archive. */
export const folderOf = (assetId: string) => `assets/data/${assetId}/`;

export class Project {
  /** By their paths in the archive. Those of removed models stay for undo; unknown ones are saved as they came. */
  readonly files: Map<string, Uint8Array>;
  /** Called after every change. */
  onChange = () => {};
  #now: Step;
  #saved: object;
  #past: Step[] = [];
  #future: Step[] = [];
  readonly #everHeld = new Set<string>();

  constructor(document: Document, files = new Map<string, Uint8Array>()) {
    this.files = files;
    this.#now = { document, version: {} };
    this.#saved = this.#now.version;
  }

  /** Fails for an archive that holds no sound project. */
  static fromArchive(archive: Uint8Array): Project {
    let size = 0;
    const filter = ({ name, originalSize }: { name: string; originalSize: number }) => {
      size += originalSize;
      if (size > largestUnpacked) throw new RangeError("Project archive is too large.");
      return !name.endsWith("/");
    };
    const { [documentEntry]: text, ...files } = unzipSync(archive, { filter });
    if (!text) throw new Error("Invalid project archive bytes.");
    return new Project(
      checked(JSON.parse(strFromU8(text)), "DAMAGED"),
      new Map(Object.entries(files)),
    );
  }

  get document(): Document {
    return this.#now.document;
  }
  get isDirty(): boolean {
    return this.#now.version !== this.#saved;
  }
  get canUndo(): boolean {
    return this.#past.length > 0;
  }
  get canRedo(): boolean {
    return this.#future.length > 0;
  }

  /** One step of undo, unless it only selects. An edit that would spoil the document fails and changes nothing. */
  edit<Kind extends EditKind>(kind: Kind, ...given: EditArguments<Kind>): void {
    const edit = edits[kind] as (document: Document, ...given: unknown[]) => Document;
    const document = edit(this.document, ...given);
    const isStep = kind !== "selection:set";
    if (isStep) {
      checked(document);
      this.#past = [...this.#past.slice(1 - mostSteps), this.#now];
      this.#future = [];
    }
    this.#show({ document, version: isStep ? {} : this.#now.version });
  }

  undo(): void {
    this.#travel(this.#past, this.#future);
  }
  redo(): void {
    this.#travel(this.#future, this.#past);
  }

  /** The archive as the project is now, seen through `camera`, and what to call once it is on the disk. */
  toArchive(camera: Camera): { bytes: Uint8Array; markSaved(): void } {
    const { version } = this.#now;
    const seen = edits["camera:update"](this.document, camera);
    const document = checked({
      ...seen,
      manifest: { ...seen.manifest, updatedAt: new Date().toISOString() },
    });
    const removed = [
      ...this.#everHeld.difference(new Set(document.assets.map(({ id }) => id))),
    ].map(folderOf);
    const entries: Zippable = { [documentEntry]: strToU8(JSON.stringify(document)) };
    for (const [path, bytes] of this.files) {
      // Packing a large model would hold the page for many seconds.
      if (!removed.some(folder => path.startsWith(folder)))
        entries[path] = [bytes, { level: bytes.length > 2 ** 22 ? 0 : 6 }];
    }
    const markSaved = () => {
      this.#saved = version;
      this.onChange();
    };
    return { bytes: zipSync(entries), markSaved };
  }

  #travel(from: Step[], to: Step[]): void {
    const step = from.pop();
    if (!step) return;
    to.push(this.#now);
    this.#show(step);
  }

  #show(step: Step): void {
    for (const { id } of this.document.assets) this.#everHeld.add(id);
    this.#now = step;
    this.onChange();
  }
}
