import { useEffect, useState } from "react";
import type { RecoveryPromptPayload } from "../../../../bridge/records/sheets.ts";
import { Button, Dialog, Empty, Spinner } from "../../../../ui/index.ts";
import { failed, language } from "../../common/index.ts";
import { loadFonts } from "../grid/text-measure.ts";
import { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { bookOf } from "../workbook/sheets.ts";
import { Workspace } from "../workspace.tsx";

/** The page until it has a workbook: the one that waits for it, or one that the user picks. */
export function Start() {
  const [session, setSession] = useState<Session>();
  const [problem, setProblem] = useState<string>();
  const [prompt, setPrompt] = useState<RecoveryPromptPayload>();

  const open = async (isWanted: () => Promise<boolean>) => {
    setProblem(undefined);
    try {
      const [file] = await Promise.all([
        isWanted().then(wanted => (wanted ? tavri.workbook.select() : null)),
        loadFonts(),
      ]);
      if (file) setSession(new Session(bookOf(file)));
      else setProblem(texts.noWorkbook);
    } catch (error) {
      setProblem(failed(texts.notOpened, error));
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page starts once
  useEffect(() => {
    const stop = tavri.recovery.onPrompt(setPrompt);
    void open(async () => (await tavri.start.isBlank()) || tavri.start.isQueued());
    return stop;
  }, []);

  if (session) return <Workspace session={session} />;
  return (
    <div className="starting">
      {prompt && <RecoveryOffer prompt={prompt} onAnswered={() => setPrompt(undefined)} />}
      {problem ? (
        <Empty
          icon="table"
          action={<Button onClick={() => open(async () => true)}>{texts.open}</Button>}
        >
          {problem}
        </Empty>
      ) : (
        <Spinner label={texts.opening} />
      )}
    </div>
  );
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
          <Button onClick={answer(false)}>{prompt.discardLabel}</Button>
          <Button look="primary" data-autofocus onClick={answer(true)}>
            {prompt.restoreLabel}
          </Button>
        </>
      }
    >
      <p>
        <strong>{prompt.fileName}</strong> · {new Date(prompt.savedAtMs).toLocaleString(language)}
      </p>
    </Dialog>
  );
}
