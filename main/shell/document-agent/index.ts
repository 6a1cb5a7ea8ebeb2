/** The active document's own agent: questions go to its page, its events to the main page as the chat's. */
import type {} from "../../../bridge/document-agent.ts";
import type { DocAgentAsk } from "../../../bridge/records/chat.ts";
import type { Page } from "../../../platform/index.ts";
import { baseName } from "../../common/base-name.ts";
import { answer, listen } from "../../common/channels.ts";
import { shell } from "../../common/shell/state.ts";
import { moduleFor } from "../../modules.ts";
import { tabOf, turnTo } from "../tabs/index.ts";
import { agentHistory, isAgentNotReady } from "./agent-messages.ts";
import {
  askAgent,
  askedPage,
  askNoMore,
  endAnswer,
  followAnswer,
  noteAnswer,
  noteOpened,
  notifyAgentWaiters,
  waitsForOpening,
} from "./answers.ts";

export { askedPage, questionAt, waitForAgentEvent } from "./answers.ts";

/**
 * Requests that the assistant itself has handed to a document it made, with that document's page. While its
 * agent is not ready the question is asked again, so the main page does not hear of it.
 */
export const handedOffRequests = new Map<string, Page>();

export function registerDocumentAgent(): void {
  answer("doctabs:ask", (_, requestId, text, conversationId, attachments, history) => {
    const active = shell.tabs?.activeDoc();
    // Where the document has nobody to answer, Pirro does.
    if (!active || !moduleFor(active.kind)?.hasAgent) return null;
    const ask: DocAgentAsk = {
      requestId,
      text,
      conversationId,
      attachments: attachmentsOf(attachments),
      history: agentHistory(history),
    };
    askAgent(active.page, ask);
    return { kind: active.kind, accepted: true as const };
  });
  answer("doctabs:cancel", (_, requestId) => {
    askNoMore(requestId);
    // The user may look at another tab by now, and the agent would go on changing its document.
    const page = askedPage(requestId) ?? shell.tabs?.activeDoc()?.page;
    return page?.send("dunmo:agent-cancel", requestId) ?? false;
  });
  answer("doctabs:navigate", (_, target) => {
    const page = shell.tabs?.activeDoc()?.page;
    if (!page || !isPlace(target)) return false;
    turnTo(page);
    return page.send("dunmo:agent-navigate", target);
  });

  listen("dunmo:agent-opened", noteOpened);
  listen("dunmo:agent-event", (sender, event) => {
    const { requestId } = event ?? {};
    const wasAsked = [handedOffRequests.get(requestId), askedPage(requestId)].includes(sender);
    if (!wasAsked || !tabOf(sender)) return;
    const code = (event.data as { code?: unknown } | null)?.code;
    if (code === "not_ready" && waitsForOpening(requestId)) return;
    noteAnswer(requestId);
    notifyAgentWaiters(event);
    const ends = event.event === "done" || event.event === "error";
    if (handedOffRequests.has(requestId)) {
      if (isAgentNotReady(event.event, String(code ?? ""))) return;
      if (ends) handedOffRequests.delete(requestId);
      if (event.event === "done") saveMadeDocument(sender);
    }
    if (ends) endAnswer(requestId);
    else followAnswer(sender, requestId);
    shell.mainWindow?.page.send("pirro:event", event);
  });
}

/** The assistant tells the user that what it makes is saved, to Drive where there is one. */
function saveMadeDocument(page: Page): void {
  const kind = tabOf(page)?.kind;
  if (kind && kind !== "home") moduleFor(kind)?.save(page);
}

/** A block or page number, or a link that the agent wrote into its answer. */
function isPlace(target: unknown): boolean {
  if (typeof target === "number") return Number.isInteger(target) && target >= 0;
  return typeof target === "string" && target.trim() !== "";
}

function attachmentsOf(attachments: unknown): DocAgentAsk["attachments"] {
  if (!Array.isArray(attachments)) return [];
  return attachments
    .filter(file => typeof file?.path === "string" && file.path)
    .slice(0, 5)
    .map(({ path, name, ext, sizeBytes }) => ({
      path,
      name: typeof name === "string" ? name : baseName(path),
      ext: typeof ext === "string" ? ext : "",
      sizeBytes: typeof sizeBytes === "number" ? sizeBytes : 0,
    }));
}
