import { takingTurns } from "../../../../main/common/turns.ts";
import { commonTexts, errorOf, failed, filled, notices } from "../../common/index.ts";
import type { Page } from "../paging/pages.ts";
import { runsOfPaper, whilePrintable } from "../paging/print.ts";
import { tavri } from "../tavri.ts";
import type { DocumentFile } from "./document-file.ts";

/** All that is printable when the page is printed comes along: of two at once, each would have both. */
const inTurn = takingTurns();

/** Prints the pages that there are in its turn, under the document's name. */
function printed<T>(
  file: DocumentFile,
  pagesNow: () => readonly Page[],
  work: (pages: readonly Page[]) => Promise<T>,
): Promise<T> {
  return inTurn(async () => {
    const [pages, { title }] = [pagesNow(), document];
    document.title = file.suggestTitle();
    try {
      return await whilePrintable(file.editor.layout, pages, () => work(pages));
    } finally {
      document.title = title;
    }
  });
}

export async function print(file: DocumentFile): Promise<void> {
  await file.editor.settled();
  const answer = await printed(
    file,
    () => file.editor.layout.pages,
    () => tavri.printing.print(),
  );
  if (answer.error) throw errorOf(answer);
}

export async function exportPdf(file: DocumentFile): Promise<void> {
  const answer = await notices.during(commonTexts.exporting, () => writePdf(file));
  if (answer.ok) notices.done(filled(commonTexts.exported, answer.path));
  else if (answer.error) notices.problem(failed(commonTexts.notExported, answer));
}

/** A PDF is printed on paper of one size, so a document with several is printed in parts and joined. */
async function writePdf(file: DocumentFile) {
  const { layout } = file.editor;
  await file.editor.settled();
  const name = file.path ?? `${file.suggestTitle()}.docx`;
  const sizeOf = ([page]: readonly Page[]) =>
    [page?.section.pageWidth ?? 0, page?.section.pageHeight ?? 0] as const;
  const runs = runsOfPaper(layout.pages);
  if (runs.length === 1)
    return printed(
      file,
      () => layout.pages,
      pages => tavri.printing.exportPdf(name, ...sizeOf(pages)),
    );
  const parts: string[] = [];
  for (const index of runs.keys()) {
    // The pages are laid out anew whenever somebody types meanwhile.
    const part = await printed(
      file,
      () => runsOfPaper(layout.pages)[index] ?? [],
      pages => tavri.printing.toPdf(...sizeOf(pages)),
    );
    if (!part.ok) return part;
    parts.push(part.base64);
  }
  return tavri.printing.saveMerged(name, parts);
}
