/*
 * Connects the assistant's tools to the application's services. `toolEnvironment` mostly hands
 * existing functions on, while `searchKnowledge` holds the logic for asking the gateway and
 * reduces its answers and failures to one shape.
 */
import { gatewayBaseUrl } from "../../common/brand.ts";
import { httpRequest } from "../../common/http.ts";
import { authHeaders, readSession } from "../../common/session.ts";
import { webSearch } from "../../docs-main/ai/index.ts";
import { scanPersonalLibrary } from "../../shell/files/library.ts";
import { createOfficeFileForAssistant } from "../../shell/tabs/index.ts";
import { createAssistantDriveBridge } from "../../work/drive/index.ts";
import { callNotesMethod } from "../../work/rilla/index.ts";
import { type KnowledgeResult, SEARCH_LIMIT_MS, type ToolEnvironment } from "./tool.ts";

/** The application's services as one turn's tools use them. `askedAt`: when the user put the question. */
export function toolEnvironment(askedAt: number): ToolEnvironment {
  return {
    rilla: callNotesMethod,
    thuVien: scanPersonalLibrary,
    drive: createAssistantDriveBridge(),
    timWeb: webSearch,
    // `askedAt` is fixed for the environment, so all files created through it carry the time of
    // the same question.
    taoTepOffice: ({ loai, ten = "" }) => createOfficeFileForAssistant(loai, ten, askedAt),
    timKienThuc: searchKnowledge,
  };
}

const usualFacts = 8;
/**
 * The reason tells the cases apart: not signed in, refused by the gateway, or no usable answer.
 */
const nothing = (ly_do: string): KnowledgeResult => ({ facts: [], chua_tong_hop: true, ly_do });

/** Asks the gateway for facts. Never fails: without an answer the facts count as not there yet. */
async function searchKnowledge({
  query,
  k = usualFacts,
}: {
  query: string;
  k?: number;
}): Promise<KnowledgeResult> {
  const session = readSession();
  if (!session) return nothing("chua_dang_nhap");
  // A rejected request becomes undefined here and ends as "loi_mang" below.
  const reply = await httpRequest(`${gatewayBaseUrl()}/v1/rag/query`, {
    headers: authHeaders(session),
    json: { query, k },
    timeoutMs: SEARCH_LIMIT_MS,
  }).catch(() => undefined);
  // A refusal is handled before its body is looked at, so a 503 gives "loi_gateway_503" and not
  // the network reason.
  if (reply && !reply.ok) return nothing(`loi_gateway_${reply.status}`);
  const found = reply?.json as { facts?: unknown; chua_tong_hop?: unknown } | null | undefined;
  if (!found) return nothing("loi_mang");
  return {
    facts: Array.isArray(found.facts) ? found.facts : [],
    chua_tong_hop: Boolean(found.chua_tong_hop),
  };
}
