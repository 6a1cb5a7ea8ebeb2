import type { Page } from "../../../platform/index.ts";
import { recordOf } from "../../common/loose-values.ts";
import { views } from "./views.ts";

const isText = (value: unknown, longest: number) =>
  typeof value === "string" && value.trim() !== "" && value.length <= longest;

/** A PDF's page cannot have other documents made here. It is told what would be wrong with its request besides. */
export function refuseNewDocument(page: Page, request: unknown) {
  const refusal = (error: string) => ({ ok: false, error }) as const;
  if (!views.find(page)) return refusal("pdf: sender is not a registered PDF view");
  const { type, title, content } = recordOf(request);
  const isKnown = type === "docx" || type === "pdf" || type === "md";
  return isKnown && isText(title, 200) && isText(content, 2_000_000)
    ? refusal("pdf: document creation is unavailable in this host")
    : refusal("pdf: invalid create-document request");
}
