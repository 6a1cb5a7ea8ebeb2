import { useMemo, useRef } from "react";
import { DocumentFrame, titleOf } from "../common/index.ts";
import { workbookAgent } from "./agent.ts";
import { useChanges } from "./changes.ts";
import { commandsOf } from "./commands/index.ts";
import { useWorkbookFile } from "./file/use-file.ts";
import { FormulaBar } from "./grid/formula-bar.tsx";
import { Grid } from "./grid/grid.tsx";
import { SheetTabs } from "./grid/sheet-tabs.tsx";
import { commitDraft } from "./grid/typing.ts";
import { QuestionDialog } from "./question.tsx";
import type { Session } from "./session.ts";
import { texts } from "./texts.ts";

/** An open workbook, and everything that can be done with it. */
export function Workspace({ session }: { session: Session }) {
  useChanges();
  const field = useRef<HTMLTextAreaElement>(null);
  const { path, saving } = useWorkbookFile(session);
  const agent = useMemo(() => workbookAgent(session), [session]);
  const { cellMenu, ...commands } = commandsOf(session, saving);
  const { fileName: name, book } = session;
  const focusGrid = () => {
    commitDraft(session);
    field.current?.focus({ preventScroll: true });
  };
  return (
    <DocumentFrame
      {...{ path, saving, agent, ...commands }}
      state={session.unsavedSteps || session.draft ? "dirty" : "clean"}
      untitled={book.file.untitled && name === book.file.name ? texts.untitled : name}
      extension={/\.xlsm$/i.test(name) ? "xlsm" : "xlsx"}
      suggestTitle={() => titleOf(path ?? name)}
      focus={focusGrid}
    >
      <FormulaBar {...{ session, focusGrid }} />
      <Grid {...{ session, field }} menu={cellMenu} />
      <SheetTabs {...{ session, focusGrid }} />
      {session.asked && <QuestionDialog {...session.asked} />}
    </DocumentFrame>
  );
}
