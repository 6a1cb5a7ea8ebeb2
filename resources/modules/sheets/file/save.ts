/** Saving a workbook in each of its ways, and the copy that outlives a crash. */
import type { RecoveryReply } from "../../../../bridge/records/sheets.ts";
import type {
  WorkbookOpenResult,
  WorkbookSaveRequest,
} from "../../../../main/workbook/records/index.ts";
import { commonTexts, failed, notices, type SaveWay, titleOf } from "../../common/index.ts";
import { keepCopied } from "../grid/clipboard.ts";
import { geometryOf } from "../grid/geometry.ts";
import { PIXELS_PER_POINT } from "../grid/text-measure.ts";
import type { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { withOldResultsMarked, withoutResults } from "../workbook/calculation.ts";
import { type Book, hostIdOf, type Sheet } from "../workbook/model.ts";
import { around, rangeBetween } from "../workbook/ranges.ts";
import { editsOf } from "../workbook/request.ts";
import { sendEdits } from "../workbook/sending.ts";
import { bookOf } from "../workbook/sheets.ts";
import { csvOf, exportCsv } from "./csv.ts";

type Destination = Pick<
  WorkbookSaveRequest,
  "mode" | "dich" | "tenLuu" | "imLang" | "csvContent" | "restoreWriteBack"
>;

/** Those whose user has said that they are to stay CSV files. */
const keptAsCsv = new WeakSet<Session>();

/** False when the user has changed her mind. What she types meanwhile waits, and goes into the saved workbook. */
export function saveWorkbook(session: Session, way: SaveWay): Promise<boolean> {
  return session.store.inTurn(async () => {
    const { sessionId, needsSaveAs, untitled } = session.book.file;
    if (!sessionId) return saveWithoutFile(session);
    if (way.to === "same" && !session.unsavedSteps && !needsSaveAs && !untitled) return true;
    const request = await requestOf(session);
    const destination = await destinationOf(session, way);
    if (!destination) return false;
    const reply = await sendEdits({ ...request, ...destination }, tavri.workbook.save);
    if (!reply.canceled) await goOnWith(session, reply.file);
    else if (reply.csvSaveAsPath) await exportCsv(session, reply.csvSaveAsPath);
    return !reply.canceled;
  });
}

/** CSV is all that the host writes without a workbook of its own; it holds one sheet. */
async function saveWithoutFile(session: Session): Promise<boolean> {
  const isSaved = (await exportCsv(session)) === "done" && session.book.sheets.length === 1;
  const { store, book } = session;
  if (isSaved) store.settle(book, { ...book, steps: 0 });
  return isSaved;
}

/** Only a changed workbook that will be opened again under its own path has one. */
export function takesRecoveryCopy({ steps, file }: Book): boolean {
  const hasNone = file.needsSaveAs || file.csvPath || file.automaticRecoveryDisabled;
  return steps > 0 && !hasNone;
}

/** Writing it is also a trial of the save. */
export async function writeRecoveryCopy(session: Session): Promise<RecoveryReply> {
  if (!takesRecoveryCopy(session.book)) return { ok: false };
  // Steps may undo each other, and leave a request without an edit.
  const request = { ...(await requestOf(session)), restoreWriteBack: true };
  return sendEdits(request, tavri.recovery.write);
}

/** Results that could not be worked out are left out, rather than saved as they were before. */
async function requestOf(session: Session): Promise<WorkbookSaveRequest> {
  const isCalculated = await session.calculated().then(
    () => true,
    error => {
      notices.problem(failed(commonTexts.notDone, error));
      return false;
    },
  );
  const { book } = session;
  return {
    ...editsOf(isCalculated ? book : withoutResults(book)),
    fittedRows: book.sheets
      .filter(({ cells, own }) => cells.size || own.columns)
      .flatMap(sheet => fittedRows(book, sheet)),
    sessionId: book.file.sessionId,
    mode: "save",
  };
}

const fittedRows = (book: Book, sheet: Sheet) =>
  Array.from(geometryOf(book, sheet).refitted, ([row, pixels]) => ({
    sheetId: hostIdOf(sheet),
    row,
    height: pixels / PIXELS_PER_POINT,
  }));

async function destinationOf(session: Session, way: SaveWay): Promise<Destination | undefined> {
  const { file } = session.book;
  if (way.to === "place") return { mode: "save-as", dich: way.place, tenLuu: way.fileName };
  if (way.to === "dialog" || file.needsSaveAs) return { mode: "save-as" };
  if (file.untitled) {
    const { driveSan } = await tavri.places.drive();
    const dich = driveSan
      ? ({ loai: "drive", thuMucId: null, dacBiet: "tai-lieu" } as const)
      : ({ loai: "may", may: "documents" } as const);
    return { mode: "save-as", dich, imLang: true, tenLuu: `${titleOf(session.fileName)}.xlsx` };
  }
  // Steps may undo each other, and leave a request without an edit.
  const inPlace = { mode: "save", restoreWriteBack: true } as const;
  if (!file.csvPath) return inPlace;
  const answer = keptAsCsv.has(session) ? "csv" : await tavri.exports.confirmCsv();
  if (answer !== "csv") return answer === "xlsx" ? { mode: "save-as" } : undefined;
  keptAsCsv.add(session);
  return { ...inPlace, csvContent: await csvOf(session) };
}

/** The saved file takes the workbook's place once it can show the same cells, so that nothing flickers. */
async function goOnWith(session: Session, file: WorkbookOpenResult): Promise<void> {
  const { book: before, sheet, sight } = session;
  const book = bookOf(
    file,
    before.sheets.map(({ id }) => id),
  );
  const above = rangeBetween({ row: Math.max(0, sight.startRow - 1000), column: 0 });
  // The file is saved, whatever becomes of this read: the grid asks again.
  await book.sheets
    .find(({ id }) => id === sheet.id)
    ?.file.load(around(above, sight))
    .catch(() => {});
  session.visualId = undefined;
  const marked = await withOldResultsMarked(before, book).catch(() => book);
  keepCopied(before, marked);
  for (const left of session.store.restart(marked)) void tavri.workbook.close(left);
}
