/*
 * Joins the page texts of a PDF into one string. Errors coded `password` or `DAMAGED` become
 * readable messages with the original as their cause; others pass through unchanged.
 */
import { tellPages } from "../../pdf/reading/told.ts";

const problems: Readonly<Record<string, string>> = {
  password: "The PDF is protected by a password.",
  DAMAGED: "The PDF is damaged.",
};

/** What every page shows; a blank line stands between pages. */
export async function pdfToText(bytes: Uint8Array): Promise<string> {
  try {
    return (await tellPages(bytes)).texts.join("\n\n");
  } catch (error) {
    const problem = problems[(error as { code?: string }).code ?? ""];
    throw problem ? new Error(problem, { cause: error }) : error;
  }
}
