import { useEffect, useState } from "react";
import type { RecoveryPromptPayload } from "../../../../bridge/records/sheets.ts";
import { Button, Dialog, Spinner } from "../../../../ui/index.ts";
import { failedToRead, NotOpened, notices } from "../../common/index.ts";
import { loadFonts } from "../grid/text-measure.ts";
import { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import type { Book } from "../workbook/model.ts";
import { bookOf, bookWithoutFile } from "../workbook/sheets.ts";
import { Workspace } from "../workspace.tsx";

/** The page until it has a workbook: the one that waits for it, or one that the user picks. */
export function Start() {
  const [session, setSession] = useState<Session>();
  const [problem, setProblem] = useState<string>();
  const [prompt, setPrompt] = useState<RecoveryPromptPayload>();

  const open = async (find: () => Promise<Book | null>) => {
    setProblem(undefined);
    try {
      const [book] = await Promise.all([find(), loadFonts()]);
      if (!book) return setProblem(texts.noWorkbook);
      setSession(new Session(book));
      if (book.file.lostFormats) notices.note(texts.lostFormats);
    } catch (error) {
      setProblem(failedToRead(texts.notOpened, error));
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page starts once
  useEffect(() => {
    const stop = tavri.recovery.onPrompt(setPrompt);
    void open(firstBook);
    return stop;
  }, []);

  if (session) return <Workspace session={session} />;
  return (
    <div className="starting">
      {prompt && <RecoveryOffer prompt={prompt} onAnswered={() => setPrompt(undefined)} />}
      {problem ? (
        <NotOpened
          icon="table"
          action={<Button onClick={() => open(selectBook)}>{texts.open}</Button>}
        >
          {problem}
        </NotOpened>
      ) : (
        <Spinner label={texts.opening} />
      )}
    </div>
  );
}

async function selectBook(): Promise<Book | null> {
  const file = await tavri.workbook.select();
  return file && bookOf(file);
}

async function firstBook(): Promise<Book | null> {
  if ((await tavri.start.isBlank()) || (await tavri.start.isQueued())) return selectBook();
  notices.note(texts.withoutFile);
  return bookWithoutFile(texts.untitled, texts.firstSheet);
}

function RecoveryOffer({
  prompt,
  onAnswered,
}: {
  prompt: RecoveryPromptPayload;
  onAnswered: () => void;
}) {
  const answer = (restore: boolean) => () => {
    tavri.recovery.reply(restore);
    onAnswered();
  };
  return (
    <Dialog
      title={prompt.title}
      lead={prompt.body}
      // Either answer is for good, so Escape gives none.
      busy
      onClose={onAnswered}
      actions={
        <>
          <Button look="primary" data-autofocus onClick={answer(true)}>
            {prompt.restoreLabel}
          </Button>
          <Button onClick={answer(false)}>{prompt.discardLabel}</Button>
        </>
      }
    >
      <p>
        <strong>{prompt.fileName}</strong> · {new Date(prompt.savedAtMs).toLocaleString("vi")}
      </p>
    </Dialog>
  );
}
