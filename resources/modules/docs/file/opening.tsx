/*
 * Turns what the page was started with into what it shows: a workspace, a password form or a
 * message. `start` asks the bridge and `load` reads, each handing its stages to a `show` callback,
 * which is the state setter of `Opening`. A document that is unlocked or opened later goes through
 * the same `load`. The file in that state is also the one that close checks ask, and it is closed
 * as soon as another state takes its place.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import type { DocsOpenResult } from "../../../../bridge/records/docs.ts";
import { newDocx } from "../../../../main/docx/new/index.ts";
import { Empty, Spinner } from "../../../../ui/index.ts";
import { endAwaiting } from "../../common/early-typing.ts";
import { failedToRead, filled, NotOpened, PasswordForm } from "../../common/index.ts";
import { loadOldFonts } from "../../common/old-fonts.ts";
import { Editor } from "../editing/editor.ts";
import { blocksOfHtml } from "../editing/html.ts";
import { roomAt } from "../editing/insert.ts";
import { readSource } from "../model/source.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { Workspace } from "../workspace.tsx";
import { DocumentFile } from "./document-file.ts";

type Locked = Extract<DocsOpenResult, { needsPassword: true }>;
type Shown =
  | { readonly file: DocumentFile; readonly isNew?: true }
  | { readonly locked: Locked }
  | { readonly problem: string };

/**
 * A frame's callback runs before that frame is painted; the timeout inside it lets the painting go
 * first.
 */
const painted = () =>
  new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)));

/** Reads a document, or makes a blank one; `show` has its first pages before the rest is read. */
async function load(
  result: DocsOpenResult | null,
  show: (shown: Shown) => void,
): Promise<DocumentFile | undefined> {
  // Gives no file, so `start` ends here too; unlocking calls `load` again with the decrypted
  // result.
  if (result && "needsPassword" in result) return void show({ locked: result });
  let file: DocumentFile | undefined;
  const begin: Parameters<typeof readSource>[1] = async (source, doc) => {
    await loadOldFonts(source.context.oldFonts);
    const editor = new Editor(source, doc);
    await editor.layout.margins.load();
    file = new DocumentFile(editor, result);
    // The file is still loading here, so it is neither dirty nor can it be saved until `complete`
    // below.
    show({ file });
    // A tab in the background is never painted.
    await Promise.race([painted().then(painted), new Promise(resolve => setTimeout(resolve, 500))]);
    performance.mark("first-pages");
  };
  const { source, doc } = await readSource(result?.data ?? newDocx(), begin);
  // When reading has not called `begin`, the whole document is shown at once; `complete` needs the
  // file that this makes.
  if (!file) await begin(source, doc);
  await file?.complete(doc);
  return file;
}

/** What the page was made for: a file, a blank document, or one with what the assistant has written. */
async function start(show: (shown: Shown) => void): Promise<void> {
  const [result, isBlank, content] = await Promise.all([
    tavri.start.pending(),
    tavri.start.isBlank(),
    tavri.start.content(),
  ]);
  if (!result && !isBlank && !content) return show({ problem: texts.notOpened });
  const file = await load(result, show);
  // A pending file wins over content: only a blank document is filled.
  if (!file || result) return;
  if (content) await fill(file, content);
  // The same file as `load` has shown, so its workspace stays mounted and the effect that closes
  // files does not run.
  show({ file, isNew: true });
}

async function fill(file: DocumentFile, content: { title: string; html: string }): Promise<void> {
  const { editor } = file;
  file.title = content.title;
  const blocks = await blocksOfHtml(content.html, {
    looks: editor.looks,
    room: roomAt(editor.doc, 2, editor.source),
    pPr: "",
    rPr: "",
  });
  // The blank document's empty paragraph spans 1 to 3. It is replaced when the last block is a
  // textblock; after another kind, such as a table, or with no blocks at all, it stays as the last
  // one.
  editor.change(tr => tr.replaceWith(1, blocks.at(-1)?.isTextblock ? 3 : 1, blocks), false);
  editor.show({ from: 0, to: 0 });
}

/** The page: a document, or what stands in the way of one. */
export function Opening() {
  const [shown, setShown] = useState<Shown>();
  // Made once: a new object at each render would run the effect below, and so `start`, again.
  const [steps] = useState(() => {
    // An error after the first pages also ends here: the message takes the place of the workspace,
    // and the half-read file is closed.
    const fail = (error: unknown) => setShown({ problem: failedToRead(texts.notRead, error) });
    return { fail, open: (result: DocsOpenResult) => void load(result, setShown).catch(fail) };
  });
  useEffect(() => void start(setShown).catch(steps.fail), [steps]);
  const file = shown && "file" in shown ? shown.file : undefined;
  // Before the message or the form shows, which takes the keyboard.
  useLayoutEffect(() => {
    // While nothing is shown yet, early typing is still awaited; with a file, this is left to
    // others.
    if (!shown || file) return;
    tavri.menu.setState({ darkCanvas: false, hasDocument: false });
    endAwaiting();
  }, [shown, file]);
  useEffect(() => {
    const stop = tavri.document.onCloseCheck(() =>
      tavri.document.closeChecked({ dirty: file?.isDirty() ?? false }),
    );
    // Runs when another file, a form or a message follows, and on unmounting; it holds the former
    // file, not the new one.
    return () => {
      stop();
      file?.close();
    };
  }, [file]);

  if (shown && "file" in shown)
    return <Workspace key={shown.file.id} {...shown} open={steps.open} />;
  return (
    <main className="instead">
      {!shown && <Spinner label={texts.stillReading} />}
      {shown && "locked" in shown && <Unlocking locked={shown.locked} open={steps.open} />}
      {shown && "problem" in shown && <NotOpened icon="warning">{shown.problem}</NotOpened>}
    </main>
  );
}

function Unlocking({
  locked: { path, name },
  open,
}: {
  locked: Locked;
  open: (result: DocsOpenResult) => void;
}) {
  // Gives the message for the form, or nothing once the document is being opened.
  async function unlock(password: string): Promise<string | undefined> {
    const answer = await tavri.document.openDecrypt(path, password);
    if (answer.ok) return void open(answer.result);
    return answer.reason === "wrong-password"
      ? texts.wrongPassword
      : failedToRead(texts.notRead, answer);
  }
  return (
    <PasswordForm verb={texts.unlock} open={unlock}>
      <Empty icon="lock">{filled(texts.needsPassword, name)}</Empty>
    </PasswordForm>
  );
}
