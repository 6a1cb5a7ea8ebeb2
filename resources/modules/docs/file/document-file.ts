import type { Node } from "prosemirror-model";
import type { DocsSaveResult, OpenedDocx } from "../../../../bridge/records/docs.ts";
import { errorOf, notices, type SaveWay, titleOf, worded } from "../../common/index.ts";
import { Store } from "../../common/store.ts";
import type { Editor } from "../editing/editor.ts";
import { bytesOfDocument, prepareSaving } from "../saving/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/** At most so many milliseconds of work are lost in a crash. */
const RECOVERY_DELAY = 3000;
const LONGEST_TITLE = 60;

/** The file behind an editor: where it lies, whether it holds what is shown, and the way to it. */
export class DocumentFile {
  readonly id = crypto.randomUUID();
  readonly editor: Editor;
  /** What components go by: they hear of its changes. */
  readonly state: Store<{ readonly path: string | null; readonly isLoading: boolean }>;
  /** SHA-256 of the file in which the first of them was read; empty when something else is shown, as after a recovery. */
  readonly openedHash: string;
  /** What a new document was called by whoever made it. */
  title?: string;
  hasPassword: boolean;
  /** What the file has held, as far as this page knows. */
  readonly states: Node[] = [];
  /** What the file holds; nothing when that is not what was read, as after a recovery. */
  #saved: Node | undefined;
  #isPasswordPending = false;
  #isUntitled = false;
  readonly #wasRecovered: boolean;
  #recovered: Node | undefined;
  #recovery?: ReturnType<typeof setTimeout>;

  constructor(editor: Editor, opened: OpenedDocx | null) {
    this.editor = editor;
    this.state = new Store({ path: opened?.path ?? null, isLoading: true });
    this.hasPassword = opened?.encrypted ?? false;
    this.#wasRecovered = opened?.recovered ?? false;
    this.openedHash = (!this.#wasRecovered && opened?.hash) || "";
  }

  get path(): string | null {
    return this.state.now.path;
  }

  get isLoading(): boolean {
    return this.state.now.isLoading;
  }

  /** The whole document has been read. Nothing is saved before: its beginning would take the place of all. */
  async complete(doc: Node): Promise<void> {
    this.#saved = this.#wasRecovered ? undefined : doc;
    if (this.#saved) this.states.push(doc);
    this.#recovered = doc;
    this.state.set({ isLoading: false });
    this.editor.complete(doc);
    this.editor.subscribe(() => {
      if (this.editor.doc !== this.#recovered)
        this.#recovery ??= setTimeout(() => this.#writeRecovery(), RECOVERY_DELAY);
    });
    if (this.editor.isProtected) notices.note(texts.protected);
    else setTimeout(prepareSaving, 0, doc, this.editor.source);
    this.#isUntitled = this.path !== null && (await tavri.document.isUntitled(this.path));
  }

  isDirty(): boolean {
    return !this.isLoading && (this.#isPasswordPending || !this.#saved?.eq(this.editor.doc));
  }

  /** The page now shows what the file holds in another form, such as that of a colleague's copy. */
  takeAsSaved(): void {
    this.#saved = this.editor.doc;
  }

  /** Without extension: its file's name, or for a new one its first words. */
  suggestTitle(): string {
    if (this.path && !this.#isUntitled) return titleOf(this.path);
    const { doc } = this.editor;
    const line =
      doc.textBetween(0, Math.min(2000, doc.content.size), "\n").trim().split("\n")[0] ?? "";
    return (
      this.title ??
      (line
        .replace(/[/\\:*?"<>|.\p{C}\s]+/gu, " ")
        .slice(0, LONGEST_TITLE)
        .trim() ||
        texts.untitled)
    );
  }

  /** False when the user has changed their mind; throws what went wrong. */
  async write(way: SaveWay): Promise<boolean> {
    if (this.isLoading) return false;
    const { doc, source } = this.editor;
    const answer = await this.#send(way, await bytesOfDocument(doc, source));
    if (!answer.ok && answer.error) throw errorOf(answer);
    if (!answer.ok) return false;
    this.state.set({ path: answer.path });
    this.#saved = doc;
    this.states.push(doc);
    this.#isPasswordPending = answer.passwordIntentPending;
    // The save has taken the recovery copy away: what was typed meanwhile needs a new one.
    this.#recovered = doc;
    if (this.editor.doc !== doc) void this.#writeRecovery();
    this.#isUntitled = await tavri.document.isUntitled(answer.path);
    return true;
  }

  async #send(way: SaveWay, bytes: Uint8Array): Promise<DocsSaveResult> {
    const { path } = this;
    const name = `${this.suggestTitle()}.docx`;
    if (way.to === "place") return tavri.document.saveTo(way.fileName, bytes, way.place, path);
    if (way.to === "dialog")
      return tavri.document.saveAs(path && !this.#isUntitled ? path : name, bytes, path);
    if (!path) return tavri.document.saveNew(name, bytes);
    const answer = await tavri.document.save(path, bytes);
    return answer.ok ? { ...answer, path } : answer;
  }

  /** Puts a text that is about to be replaced among the user's documents, and gives its path. */
  async keepCopy(doc: Node): Promise<string> {
    const answer = await tavri.document.keepCopy(
      this.path,
      `${this.suggestTitle()}.docx`,
      await bytesOfDocument(doc, this.editor.source),
    );
    if (!answer.ok) throw errorOf(answer);
    return answer.path;
  }

  /** The next save applies it; the empty one removes the password. */
  async setPassword(password: string): Promise<void> {
    const { ok } = await tavri.password.set(this.path, password || null);
    if (!ok) throw worded(texts.passwordRefused);
    this.hasPassword = password !== "";
    this.#isPasswordPending = true;
  }

  async #writeRecovery(): Promise<void> {
    clearTimeout(this.#recovery);
    this.#recovery = undefined;
    const { doc, source } = this.editor;
    if (!this.path || doc === this.#recovered) return;
    this.#recovered = doc;
    const bytes = await bytesOfDocument(doc, source);
    // A save may have overtaken it, and would be followed by the offer of an older text.
    if (this.#recovered === doc && this.#saved !== doc)
      await tavri.document.writeRecovery(this.path, bytes);
  }

  /** Another document takes the page. */
  close(): void {
    clearTimeout(this.#recovery);
    this.editor.view.destroy();
    if (this.#isPasswordPending) void tavri.password.revision().then(tavri.password.discard);
  }
}
