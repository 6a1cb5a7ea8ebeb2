/*
 * Carries written content to a document by one of two ways. For a DOCX it is left in the pending
 * state of a newly opened page, which fetches it from there; for a PDF or a note it is written to
 * a new file in the default folder, which is then revealed. Errors thrown on either way come back
 * as an answer with ok false. The modules for printing and equations are loaded only when a PDF is
 * made.
 */
import type { CreateDocumentRequest, DocsFailure } from "../../../bridge/records/docs.ts";
import type { Page } from "../../../platform/index.ts";
import { isAwaited } from "../../common/documents/index.ts";
import { errorMessage } from "../../common/loose-values.ts";
import { writeUnique } from "../../common/new-file.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { views } from "./views.ts";
import { openDocsPage } from "./windows.ts";

/** Makes a document of what the assistant has written: a DOCX opens in a page that saves it, a PDF or a note is a new file. */
export async function createAiDocument(
  page: Page,
  request: Partial<CreateDocumentRequest> | undefined,
): Promise<{ ok: true; path?: string } | DocsFailure> {
  const [type, title, content] = [
    request?.type,
    safeDocTitle(request?.title),
    String(request?.content ?? ""),
  ];
  // Noted before anything is awaited, so a question asked while a PDF is being printed does not
  // take the place of this one. Without the hook it is 0.
  const askedAt = views.hooks?.questionAt?.(page) ?? 0;
  if (!content.trim()) return { ok: false, error: "content must not be empty" };
  try {
    if (type === "docx") return openUnsaved(title, content, !isAwaited(askedAt));
    if (type !== "pdf" && type !== "md") throw new Error(`unsupported document type: ${type}`);
    const file = type === "pdf" ? await printed(title, content) : content;
    const path = await writeUnique(await resolveDefaultSaveDir(), `${title}.${type}`, file);
    await views.reveal(path, askedAt);
    return { ok: true, path };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}

function openUnsaved(title: string, html: string, behind: boolean): { ok: true } {
  const page = openDocsPage(undefined, behind);
  if (!page) throw new Error("The document could not be opened.");
  // Set in the same turn in which the page is opened, so it is in place before the page can ask
  // for it.
  views.of(page).pending.content = { title, html };
  return { ok: true };
}

async function printed(title: string, html: string): Promise<Uint8Array> {
  const { printDocumentHtml, printHtmlToPdf } = await import("../../common/print/index.ts");
  return printHtmlToPdf(await printDocumentHtml(title, html, await typesetter()));
}

/**
 * Gives a function that turns LaTeX into MathML. LaTeX that cannot be read yields undefined, and
 * the equation stays as its source; any other error makes the whole PDF fail. Without the block
 * display the equation stands within its line.
 */
async function typesetter(): Promise<(latex: string) => string | undefined> {
  const { LatexError, latexToOmml } = await import("../../common/equations/read-latex.ts");
  const { shownEquation } = await import("../../docx/equations/mathml.ts");
  const { parseXml } = await import("../../docx/xml/nodes.ts");
  return latex => {
    try {
      const equation = parseXml(`<m:oMath>${latexToOmml(latex)}</m:oMath>`);
      return shownEquation(equation).replace(' display="block"', "");
    } catch (error) {
      if (error instanceof LatexError) return undefined;
      throw error;
    }
  };
}

/**
 * "Lớp 5/A" becomes "Lớp 5_A". The second trim is needed because the cut at 80 characters can
 * leave a space at the end.
 */
function safeDocTitle(title: unknown): string {
  const name = String(title ?? "")
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in names
    .replace(/[/\\:*?"<>|\x00-\x1f]/g, "_")
    .trim()
    .slice(0, 80)
    .trim();
  // An empty name, "." and ".." cannot name a document of their own.
  return /^\.{0,2}$/.test(name) ? "Untitled" : name;
}
