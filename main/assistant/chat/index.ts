/** The chat's own channels: one turn, its stop, and the small requests around it. */

import { gatewayBaseUrl } from "../../common/brand.ts";
import { answer } from "../../common/channels.ts";
import { recordOf } from "../../common/loose-values.ts";
import { readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import { handedOffRequests } from "../../shell/document-agent/index.ts";
import { refusalText, unreachedText } from "../refusal.ts";
import { askGateway, ownWords } from "./gateway.ts";
import { answerTurn, chatAbortControllers } from "./relay.ts";

/**
 * Only a turn is given the page that asked, because its events go there while it runs. The other
 * channels need no more than the one value sent with them.
 */
export function registerChat(): void {
  answer("pirro:chat", (page, { requestId, body }) => answerTurn(page, requestId, body));
  answer("pirro:cancel", (_, requestId) => cancelTurn(requestId));
  answer("pirro:feedback", (_, report) => sendFeedback(report));
  answer("pirro:delete-conversation", (_, id) => deleteConversation(id));
  answer("pirro:get", (_, path) => getFromGateway(path));
}

/** Ends everything that a turn has started: here, at the gateway and in the documents. Returns at once. */
function cancelTurn(requestId: string): void {
  // The entry is left in the map for answerTurn to remove. From the abort on, the turn's send
  // drops its events.
  chatAbortControllers.get(requestId)?.abort();
  // The active document and the one that took the question over can be the same page. The set then
  // tells it once, and an absent page is skipped.
  const documents = new Set([shell.tabs?.activeDoc()?.page, handedOffRequests.get(requestId)]);
  for (const page of documents) page?.send("dunmo:agent-cancel", requestId);
  handedOffRequests.delete(requestId);
  const session = readSession();
  if (!session) return;
  // Nobody waits for this request and its failure is dropped, since the turn has already been
  // stopped here.
  askGateway(session, "/v1/pirro/cancel", { json: { run_id: requestId } }).catch(() => {});
}

async function sendFeedback(
  report: Record<string, unknown>,
): Promise<{ ok: true; id?: string } | { ok: false; error: string }> {
  const session = readSession();
  if (!session) return { ok: false, error: "Chưa đăng nhập nên chưa gửi được phản hồi." };
  try {
    const { ok, status, json } = await askGateway(session, "/v1/pirro/feedback", { json: report });
    if (!ok) return { ok, error: refusalText(gatewayBaseUrl(), status, ownWords(json)) };
    const { id } = recordOf(json);
    // A reply without a text id still counts as success; the id is just left out.
    return { ok, ...(typeof id === "string" ? { id } : {}) };
  } catch (error) {
    return { ok: false, error: unreachedText(gatewayBaseUrl(), error) };
  }
}

async function deleteConversation(
  id: string,
): Promise<{ ok: true } | { ok: false; error: string }> {
  const session = readSession();
  if (!session) return { ok: false, error: "Chưa đăng nhập." };
  try {
    // Encoding keeps the id within one segment of the path: "a/b" becomes "a%2Fb".
    const path = `/v1/pirro/conversations/${encodeURIComponent(id)}`;
    const { ok, status, json } = await askGateway(session, path, { method: "DELETE" });
    return ok ? { ok } : { ok, error: refusalText(gatewayBaseUrl(), status, ownWords(json)) };
  } catch (error) {
    return { ok: false, error: unreachedText(gatewayBaseUrl(), error) };
  }
}

/**
 * Failures reject here, where the two functions above resolve with ok: false, so the caller has to
 * catch.
 */
async function getFromGateway(path: unknown): Promise<unknown> {
  const session = readSession();
  if (!session) throw new Error("not_logged_in");
  if (typeof path !== "string" || !path.startsWith("/")) {
    throw new Error("The path has to begin with a slash.");
  }
  const { json } = await askGateway(session, path);
  // Only undefined stands for a reply that is not JSON; a JSON null is returned as it is.
  if (json === undefined) throw new Error("The gateway's reply is not JSON.");
  return json;
}
