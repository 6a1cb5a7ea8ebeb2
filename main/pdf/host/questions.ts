/** What a page asks about its file while the user edits. None of it changes anything. */
import { answer } from "../../common/channels.ts";
import { granted, work } from "./views.ts";

const isNumber = (value: unknown) => typeof value === "number";

export function registerQuestions(): void {
  answer("pdf:validate-text-edits", (page, { path, edits }) =>
    work("checkTextEdits", granted(page, path, Array.isArray(edits)), edits),
  );
  answer("pdf:list-edit-fonts", () => work("listEditFonts"));
  answer("pdf:can-draw-text", (_, text, family, bold, italic) => {
    if (typeof text !== "string") return false;
    const chosen = typeof family === "string" ? family : undefined;
    return work("canDrawText", text, chosen, bold === true, italic === true);
  });
  answer("pdf:list-static-form-fills", (page, path) =>
    work("staticFormFills", granted(page, path)),
  );

  answer("pdf:list-page-images", (page, path) => work("images", granted(page, path)));
  answer("pdf:page-image-png", (page, { path, pageIndex, rect, scale = 1 }) => {
    const file = granted(page, path, isNumber(pageIndex) && Array.isArray(rect));
    return work("imagePng", file, pageIndex, rect, Number.isFinite(scale) ? scale : 1);
  });
  answer("pdf:page-preview-png", (page, { path, ...preview }) => {
    const { pageIndex, pxWidth, rotate, excludeRects, excludeAnnots = [], clip } = preview;
    const isWellFormed =
      [pageIndex, pxWidth, rotate].every(isNumber) &&
      [excludeRects, excludeAnnots].every(Array.isArray) &&
      typeof clip === "object";
    return work("previewPng", granted(page, path, isWellFormed), preview);
  });
}
