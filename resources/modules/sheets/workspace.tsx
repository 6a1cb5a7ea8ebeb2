/*
 * Renders one open workbook session as a frame around the formula bar, grid and sheet tabs, with a
 * find bar and a question dialog when they are called for. The component itself holds only the
 * find state and the ref of the text field; what it shows of the workbook is read from the session
 * on each render. Commands are built anew per render from the session, the saving state and the
 * find object.
 */
import { useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { DocumentFrame, notices, titleOf } from "../common/index.ts";
import { workbookAgent } from "./agent.ts";
import { useChanges } from "./changes.ts";
import { commandsOf } from "./commands/index.ts";
import { useWorkbookFile } from "./file/use-file.ts";
import { FindBar, goToNext } from "./grid/find-bar.tsx";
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
  // 0 means closed. A count instead of a flag lets a second call reach a bar that already stands,
  // as its call prop goes from 1 to 2.
  const [findCall, setFindCall] = useState(0);
  const [sought, setSought] = useState("");
  const finding = {
    // At once: what is typed next is sought, and replaces no cell.
    open: () => flushSync(() => setFindCall(findCall + 1)),
    // With nothing sought, the empty text ends the expression before goToNext is called, and no
    // note appears.
    async goOn() {
      const told = sought && (await goToNext(session, sought));
      if (told) notices.note(told);
    },
    isBegun: sought !== "",
  };
  const { cellMenu, ...commands } = commandsOf(session, saving, finding);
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
      {findCall > 0 && (
        <FindBar
          {...{ session, text: sought, onText: setSought, call: findCall }}
          onClose={() => {
            // Only the count is reset. The sought text stays, so isBegun remains true and goOn
            // works with the bar closed.
            setFindCall(0);
            focusGrid();
          }}
        />
      )}
      <FormulaBar {...{ session, focusGrid }} />
      <Grid {...{ session, field }} menu={cellMenu} />
      <SheetTabs {...{ session, focusGrid }} />
      {session.asked && <QuestionDialog {...session.asked} />}
    </DocumentFrame>
  );
}
