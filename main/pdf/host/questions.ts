/** What a page asks about its file while the user edits. None of it changes anything. */
import type { Page } from "../../../platform/index.ts";
import type { Handlers } from "../../common/channels.ts";
import { withSnapshot } from "./snapshots.ts";
import { granted, work } from "./views.ts";

/**
 * A test of the type alone, with no range: NaN passes it.
 */
const isNumber = (value: unknown) => typeof value === "number";

/**
 * Unlike the page tools, these handlers are not wrapped in reply, so a failure rejects the call.
 * Fields that must have a certain type are tested in granted's last argument, and a malformed
 * request fails just like a path that is not granted. Where the path goes straight to
 * withSnapshot, the grant is checked there.
 */
export const questionChannels = {
  "pdf:read-texts": (page, { path, edits, from, to, password }) =>
    withSnapshot(page, granted(page, path, isNumber(from) && isNumber(to)), known =>
      work("pageTexts", known, edits, { from, to, password }),
    ),
  "pdf:copied-texts": (page, { path, pages, password }) =>
    withSnapshot(page, granted(page, path, Array.isArray(pages)), known =>
      work("copiedTexts", known, pages, password),
    ),
  "pdf:validate-text-edits": (page, { path, edits }) =>
    withSnapshot(page, granted(page, path, Array.isArray(edits)), known =>
      work("checkTextEdits", known, edits),
    ),
  "pdf:try-edits": (page, { path, ...edits }) =>
    withSnapshot(page, path, known => work("tryEdits", known, edits)),
  "pdf:list-edit-fonts": () => work("listEditFonts"),
  "pdf:font-in-place-of": (_, family, bold, italic) =>
    work("fontInPlaceOf", String(family), bold === true, italic === true),
  "pdf:can-draw-text": (_, text, family, bold, italic) => {
    // Answered without a job in the worker.
    if (typeof text !== "string") return false;
    const chosen = typeof family === "string" ? family : undefined;
    return work("canDrawText", text, chosen, bold === true, italic === true);
  },
  "pdf:list-static-form-fills": (page, path) =>
    withSnapshot(page, path, known => work("staticFormFills", known)),
  "pdf:list-pressed-buttons": (page, { path, pageIndex, password }) =>
    withSnapshot(page, granted(page, path, isNumber(pageIndex)), known =>
      work("pressedButtons", known, pageIndex, password),
    ),

  "pdf:list-page-images": (page, path) => withSnapshot(page, path, known => work("images", known)),
  "pdf:page-image-png": (page, { path, pageIndex, rect, scale = 1 }) => {
    // The default for scale covers only undefined; null or a string becomes 1 in the call below.
    const file = granted(page, path, isNumber(pageIndex) && Array.isArray(rect));
    return withSnapshot(page, file, known =>
      work("imagePng", known, pageIndex, rect, Number.isFinite(scale) ? scale : 1),
    );
  },
  "pdf:page-preview-png": (page, { path, ...preview }) => {
    // The fields are taken out only to be tested. The worker gets preview as the page sent it, so
    // the empty list put in for excludeAnnots does not reach it.
    const { pageIndex, pxWidth, rotate, excludeRects, excludeAnnots = [], clip } = preview;
    // A clip of null passes, since its type is "object"; a clip that is left out fails.
    const isWellFormed =
      [pageIndex, pxWidth, rotate].every(isNumber) &&
      [excludeRects, excludeAnnots].every(Array.isArray) &&
      typeof clip === "object";
    return withSnapshot(page, granted(page, path, isWellFormed), known =>
      work("previewPng", known, preview),
    );
  },
} satisfies Handlers<Page>;
