import { join } from "node:path";
import type { MarkdownFileResult } from "../../bridge/records/markdown.ts";
import { platform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import { writeFileAtomic } from "../common/atomic-write.ts";
import { askForPath } from "../common/documents/index.ts";
import { failedReply } from "../common/failures.ts";
import { printHtmlToPdf } from "../common/print/index.ts";
import { createConversionSession, writeConversionOutput } from "./conversions.ts";
import { documentName } from "./save-target.ts";
import { views } from "./views.ts";

const badRequest: MarkdownFileResult = { ok: false, error: "markdown: bad export request" };

/** Where this run puts documents that are opened without asking for a place. */
let markdownConversionSession: Promise<string> | undefined;

/** Writes a DOCX file that the page made: where the user says, or straight into a tab of its own. */
export async function exportDocx(
  page: Page,
  request: { base64: string; suggestedName?: string; mode?: string },
): Promise<MarkdownFileResult> {
  const { base64, suggestedName, mode } = request ?? {};
  if (typeof base64 !== "string" || !base64) return badRequest;
  const name = documentName(suggestedName);
  const bytes = Buffer.from(base64, "base64");
  const { askedAt } = views.of(page);
  return result(async () => {
    if (mode !== "openInDocs") {
      const path = await askForPath(page, fileDialog(name, "Word", "docx"));
      if (path) await writeFileAtomic(path, bytes);
      return path;
    }
    const root = join(platform.app.folder("userData"), "markdown-conversions");
    markdownConversionSession ??= createConversionSession(root).catch(error => {
      markdownConversionSession = undefined;
      throw error;
    });
    const path = await writeConversionOutput(await markdownConversionSession, name, bytes);
    await views.reveal(path, askedAt);
    return path;
  });
}

/** Prints HTML that the page made to a PDF file and opens it. */
export async function exportPdf(
  page: Page,
  request: { html: string; suggestedName?: string },
): Promise<MarkdownFileResult> {
  const { html, suggestedName } = request ?? {};
  if (typeof html !== "string" || !html) return badRequest;
  return result(async () => {
    const path = await askForPath(page, fileDialog(documentName(suggestedName), "PDF", "pdf"));
    if (!path) return undefined;
    const askedAt = Date.now();
    await writeFileAtomic(path, await printHtmlToPdf(withPicturesOnly(html)));
    await views.reveal(path, askedAt);
    return path;
  });
}

/** The text comes from a document that anybody may have written: besides its style it has only its own pictures. */
function withPicturesOnly(html: string): string {
  const policy =
    "default-src 'none'; img-src 'self' data: md-asset:; style-src 'unsafe-inline'; font-src data:";
  const meta = `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
  const [doctype = ""] = /^\s*<!doctype[^>]*>/i.exec(html) ?? [];
  return `${doctype}${meta}${html.slice(doctype.length)}`;
}

async function result(work: () => Promise<string | undefined>): Promise<MarkdownFileResult> {
  try {
    const path = await work();
    return path ? { ok: true, path } : { ok: true, canceled: true };
  } catch (error) {
    return failedReply(error);
  }
}

const fileDialog = (name: string, kind: string, extension: string) => ({
  defaultPath: `${name}.${extension}`,
  filters: [{ name: kind, extensions: [extension] }],
});
