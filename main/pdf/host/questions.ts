/** What a page asks about its file while the user edits. None of it changes anything. */
import { answer } from "../../common/channels.ts";
import { withSnapshot } from "./snapshots.ts";
import { granted, work } from "./views.ts";

const isNumber = (value: unknown) => typeof value === "number";

export function registerQuestions(): void {
  answer("pdf:validate-text-edits", (page, { path, edits }) =>
    withSnapshot(page, granted(page, path, Array.isArray(edits)), known =>
      work("checkTextEdits", known, edits),
    ),
  );
  answer("pdf:try-edits", (page, { path, ...edits }) =>
    withSnapshot(page, path, known => work("tryEdits", known, edits)),
  );
  answer("pdf:list-edit-fonts", () => work("listEditFonts"));
  answer("pdf:can-draw-text", (_, text, family, bold, italic) => {
    if (typeof text !== "string") return false;
    const chosen = typeof family === "string" ? family : undefined;
    return work("canDrawText", text, chosen, bold === true, italic === true);
  });
  answer("pdf:list-static-form-fills", (page, path) =>
    withSnapshot(page, path, known => work("staticFormFills", known)),
  );

  answer("pdf:list-page-images", (page, path) =>
    withSnapshot(page, path, known => work("images", known)),
  );
  answer("pdf:page-image-png", (page, { path, pageIndex, rect, scale = 1 }) => {
    const file = granted(page, path, isNumber(pageIndex) && Array.isArray(rect));
    return withSnapshot(page, file, known =>
      work("imagePng", known, pageIndex, rect, Number.isFinite(scale) ? scale : 1),
    );
  });
  answer("pdf:page-preview-png", (page, { path, ...preview }) => {
    const { pageIndex, pxWidth, rotate, excludeRects, excludeAnnots = [], clip } = preview;
    const isWellFormed =
      [pageIndex, pxWidth, rotate].every(isNumber) &&
      [excludeRects, excludeAnnots].every(Array.isArray) &&
      typeof clip === "object";
    return withSnapshot(page, granted(page, path, isWellFormed), known =>
      work("previewPng", known, preview),
    );
  });
}
