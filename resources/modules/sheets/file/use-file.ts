import { useEffect } from "react";
import { type Saving, useSaving } from "../../common/index.ts";
import { commitDraft } from "../grid/typing.ts";
import type { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { keepRecoveryCopy } from "./recovery.ts";
import { saveWorkbook, writeRecoveryCopy } from "./save.ts";

/** The file behind a workbook: where it is, saving it, and keeping its host told of what is not saved. */
export function useWorkbookFile(session: Session): { path: string | null; saving: Saving } {
  const { file } = session.book;
  const unsaved = () => session.unsavedSteps + Number(!!session.draft);
  const saving = useSaving({
    isDirty: () => unsaved() > 0,
    async settle() {
      await session.store.inTurn(() => {});
      tavri.workbook.setPendingEdits(unsaved());
    },
    begin: () => commitDraft(session),
    write: way => saveWorkbook(session, way),
  });

  const count = unsaved();
  useEffect(() => tavri.workbook.setPendingEdits(count), [count]);
  useEffect(() => tavri.workbook.onRenamed(name => session.takeFileName(name)), [session]);
  useEffect(() => keepRecoveryCopy(session), [session]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a save opens another file
  useEffect(() => {
    // Whatever needs the formulas asks again, and tells of a failure then.
    session.bringUpToDate().catch(() => {});
  }, [session, file]);
  useEffect(() => {
    const close = () => {
      for (const id of session.store.sessions) void tavri.workbook.close(id);
    };
    addEventListener("pagehide", close);
    return () => removeEventListener("pagehide", close);
  }, [session]);
  useEffect(
    () =>
      tavri.recovery.onRequest(async () => {
        commitDraft(session);
        const copying = session.store.inTurn(() => writeRecoveryCopy(session));
        // What a cell refuses comes back as a draft.
        const reply = await copying.catch(() => undefined);
        tavri.recovery.report(!!reply?.ok && !session.draft);
      }),
    [session],
  );

  const path = file.csvPath ?? (file.untitled || file.needsSaveAs ? undefined : file.path);
  return { path: path ?? null, saving };
}
