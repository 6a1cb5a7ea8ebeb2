/*
 * Shows a PDF in one of three ways, chosen from the editor's shared state: a password form, a
 * notice that it was not opened, or the frame with its pages. Opening starts once the component
 * has mounted, and its outcome comes back through that state rather than as a result. A password
 * given in the form runs the same opening again, so both ways in end in the same render.
 */
import { useEffect } from "react";
import { Empty, Spinner } from "../../../ui/index.ts";
import {
  commonTexts,
  DocumentFrame,
  filled,
  NotOpened,
  PasswordForm,
  titleOf,
  useSaving,
} from "../common/index.ts";
import { agent } from "./agent.ts";
import { pageCommands } from "./commands/index.ts";
import { selectionCommands } from "./commands/selection.ts";
import { hasThumbnails, isDirty, state, useEditor } from "./editor.ts";
import { openFile, save } from "./file.ts";
import { texts } from "./texts.ts";
import { Pages } from "./view/pages.tsx";
import { SelectionBar } from "./view/selection-bar.tsx";
import { SignatureDialog } from "./view/signature-dialog.tsx";
import { Thumbnails } from "./view/thumbnails.tsx";

/** A PDF: its pages, and everything that can be done with them. */
export function Workspace() {
  const { path, reader, obstacle, edits, current, isSigning } = useEditor(state => state);
  const saving = useSaving({ write: save, isDirty });
  // `void` drops the promise, since React takes whatever an effect returns for its cleanup
  // function.
  useEffect(() => void openFile(), []);

  // This has to come before the general case below, which would also catch an obstacle that a
  // password can remove.
  if (obstacle?.wantsPassword) {
    const form = <PasswordForm verb={texts.open} open={unlock} />;
    return <Empty icon="lock" title={texts.wantsPassword} action={form} />;
  }
  if (obstacle) return <NotOpened icon="warning">{obstacle.text}</NotOpened>;
  // One list serves both the shortcuts of the frame and the selection bar.
  const forSelection = selectionCommands();
  return (
    <DocumentFrame
      {...{ path, saving, agent }}
      {...pageCommands(saving)}
      state={!reader ? "loading" : isDirty() ? "dirty" : "clean"}
      untitled="PDF"
      extension="pdf"
      suggestTitle={() => titleOf(path ?? "")}
      shortcuts={forSelection}
      focus={focusPages}
      aside={
        reader && (
          <span className="page-count">
            {filled(texts.pageOf, current + 1, edits.order.length)}
          </span>
        )
      }
    >
      <div className="desk">
        {reader && hasThumbnails() && <Thumbnails />}
        <div className="stage">
          {reader ? <Pages /> : <Spinner label={commonTexts.loading} />}
          <SelectionBar commands={forSelection} />
        </div>
      </div>
      {isSigning && <SignatureDialog />}
    </DocumentFrame>
  );
}

/** A field on a page keeps the keyboard. */
function focusPages(): void {
  const pages = document.querySelector<HTMLElement>(".pages");
  // Without a `.pages` element the condition holds, but the optional call then does nothing.
  if (!pages?.contains(document.activeElement)) pages?.focus({ preventScroll: true });
}

async function unlock(password: string): Promise<string | undefined> {
  await openFile(password);
  // Read only after the wait, because `openFile` leaves its outcome in the shared state. No
  // obstacle means no message for the form.
  return state.obstacle && texts.wrongPassword;
}
