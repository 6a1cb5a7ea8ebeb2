/** The file behind the page: read, saved, and read again after every write. */
import type { PdfChoice, PdfSkips } from "../../../bridge/records/pdf.ts";
import {
  errorOf,
  failed,
  failedToRead,
  filled,
  notices,
  reasonOf,
  type SaveWay,
} from "../common/index.ts";
import { type EditorState, type Edits, noEdits, set, state, subscribe } from "./editor.ts";
import { requestOf } from "./edits/request.ts";
import { allTried } from "./edits/trials.ts";
import { finishTyping, keepTyped, textInTurn } from "./edits/typing.ts";
import type { PdfSource, Reader } from "./reader/index.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { keepEditsInSight } from "./view/afterimage.ts";

/** Shows the file that the tab was opened with. */
export async function openFile(password?: string): Promise<void> {
  const path = await tavri.document.pending();
  set({ path, password });
  if (!path) return set({ obstacle: { wantsPassword: false, text: texts.noFile } });
  await readAgain(path);
  if (state.reader?.isProtected) notices.note(texts.isProtected);
  else if (state.reader?.isSigned) notices.note(texts.isSigned);
}

/** `saved` are the edits that the file holds by now. */
async function readAgain(path: string, saved?: Edits): Promise<void> {
  const old = state.reader;
  const history = { past: [], future: [], written: undefined };
  const fresh = { path, ...history, selected: undefined, typing: undefined };
  try {
    const reader = await readerOf(path);
    const current = Math.min(state.current, reader.count - 1);
    if (saved) keepEditsInSight();
    set({
      ...fresh,
      ...editsAfter(reader.count, saved),
      reader,
      current,
      obstacle: undefined,
      isBusy: false,
    });
  } catch (error) {
    const wantsPassword = (error as Error).name === "PasswordException";
    const text = failedToRead(texts.notRead, error);
    set({ ...fresh, reader: undefined, edits: noEdits(0), obstacle: { wantsPassword, text } });
  }
  old?.close();
}

/** What was typed into fields while the file was saved is not lost. */
function editsAfter(count: number, saved?: Edits): Partial<EditorState> {
  const untouched = noEdits(count);
  const isRearranged = String(saved?.order) !== String(untouched.order);
  const layout = isRearranged ? state.layout + 1 : state.layout;
  if (!saved) return { edits: untouched, layout };
  const { values } = state.edits;
  const late = Object.entries(values).filter(([name, value]) => value !== saved.values[name]);
  // Until the fields are read anew, they show what was saved of them.
  const edits = { ...untouched, values: isRearranged ? Object.fromEntries(late) : values };
  const before = { ...untouched, values: isRearranged ? {} : saved.values };
  return { edits, layout, past: late.length ? [before] : [] };
}

/** The reader of a file, which is to be closed. */
export async function readerOf(path: string): Promise<Reader> {
  const [{ openReader }, source] = await Promise.all([import("./reader/index.ts"), sourceOf(path)]);
  return openReader(source, state.password);
}

async function sourceOf(path: string): Promise<PdfSource> {
  return {
    size: await tavri.document.size(path),
    read: (offset, length) => tavri.document.read(path, { offset, length }),
    pressed: pageIndex =>
      tavri.document.pressedButtons({ path, pageIndex, password: state.password }),
    onFailure(error) {
      // Our own write has replaced the file, which is read again in a moment.
      if (!state.isBusy) notices.problem(failed(texts.notRead, error));
    },
  };
}

/** What a request has done; undefined when the user changed their mind. Throws its failure. */
export function outcomeOf<Done>(reply: PdfChoice<Done>): Done | undefined {
  if (!reply.ok) throw errorOf(reply);
  return "canceled" in reply ? undefined : reply;
}

/** Holds all edits back while the file is written, and shows it anew from the path that `write` gives. */
export async function rewriting(
  write: () => Promise<string | undefined>,
  saved?: Edits,
): Promise<boolean> {
  set({ isBusy: true, isSaving: saved !== undefined });
  try {
    const path = await write();
    if (path) await readAgain(path, saved);
    return path !== undefined;
  } finally {
    set({ isBusy: false, isSaving: false });
  }
}

/** False too when an edit was left out: the user is to see that before the tab closes. */
export const save = (way: SaveWay) => textInTurn(() => saveNow(way));

async function saveNow(way: SaveWay): Promise<boolean> {
  const isTyping = way.to === "same" && document.activeElement?.matches(".typing");
  const isWritable = await (isTyping ? keepTyped() : finishTyping());
  // Words that cannot be written stay open, and keep nothing else from the disk.
  if (!isWritable && way.to !== "same") return false;
  const isWhole = (await allTried()) && isWritable;
  const { path, reader, edits, past, isBusy, written } = state;
  if (!path || !reader || isBusy) return false;
  if (way.to === "same" && !past.length && !written) return isWhole;
  // On pages that are read anew, the text would no longer be there to type on in.
  const keepsPages = state.typing !== undefined;
  let skips: Partial<PdfSkips> | undefined;
  const write = async () => {
    const targetPath = await targetOf(way, path);
    if (!targetPath) return undefined;
    const request = await requestOf(edits, reader, () => tavri.document.fills(path));
    skips = outcomeOf(await tavri.document.save({ ...request, path, targetPath, keepsPages }));
    if (!skips) return undefined;
    if (way.to === "same") return keepsPages ? path : named(path, edits);
    if (way.to === "dialog" || way.place.loai !== "drive") return targetPath;
    return outcomeOf(await tavri.document.sendToDrive(targetPath, way.fileName, way.place))?.path;
  };
  const newPath = keepsPages ? await write() : undefined;
  const isWritten = keepsPages ? newPath !== undefined : await rewriting(write, edits);
  const skipped = [
    skips?.skippedTextEdits,
    skips?.skippedTextInserts,
    skips?.skippedImageEdits,
  ].flatMap(list => list ?? []);
  const [first] = skipped;
  // Another record than the edits are: something of them is still to be saved.
  if (newPath) {
    set({ path: newPath, written: first ? { ...edits } : edits });
    nameOnceTyped(newPath);
  }
  if (first)
    notices.problem(
      filled(
        texts.skipped,
        skipped.length,
        edits.order.indexOf(first.pageIndex) + 1,
        reasonOf(first),
      ),
    );
  return isWritten && isWhole && !first;
}

async function targetOf(way: SaveWay, path: string): Promise<string | undefined> {
  if (way.to === "same") return path;
  const { pickPath, pathInPlace } = tavri.document;
  return outcomeOf(await (way.to === "dialog" ? pickPath() : pathInPlace(way.fileName, way.place)))
    ?.path;
}

/** Half a word is no name. */
function nameOnceTyped(path: string): void {
  const stop = subscribe(() => {
    if (state.typing) return;
    stop();
    void textInTurn(async () => {
      if (state.path === path) set({ path: await named(path, state.edits) });
    });
  });
}

/** A blank PDF takes the name of its title, or of the first text that was written into it. */
async function named(path: string, { metadata, items }: Edits): Promise<string> {
  const title = metadata?.title || items.find(item => item.is === "text")?.text.split("\n")[0];
  if (!title || !(await tavri.document.isUntitled(path))) return path;
  const reply = await tavri.document.rename(path, title);
  return reply.renamed ? reply.path : path;
}
