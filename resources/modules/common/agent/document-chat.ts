import type { AiChatMessage } from "../../../../bridge/records/ai.ts";
import type { DocAgentAsk } from "../../../../bridge/records/chat.ts";
import type { ChatLogMessage, ChatPlace } from "../../../../bridge/records/projects.ts";
import { takingTurns } from "../../../../main/common/turns.ts";
import { host } from "./host.ts";

const REMEMBERED_MESSAGES = 12;

/** What was said about this document, kept beyond the run. Trouble with the store never stops a turn. */
export class DocumentChat {
  readonly #temporaryId = `unsaved-${crypto.randomUUID()}`;
  #path: string | null = null;
  /** Where this page has stored turns, as long as that chat holds no others. */
  #ownPlace: ChatPlace | undefined;
  readonly #inTurn = takingTurns();

  /** A chat that began in this page goes with the document to its new file; an older one stays with the old file. */
  follow(path: string | null): void {
    void this.#inOrder(async () => {
      this.#path = path;
      if (!path || !this.#ownPlace) return;
      const { projectId, chatId: tempChatId } = this.#ownPlace;
      this.#ownPlace = undefined;
      const isNew = await isEmpty(await this.#place());
      const place = await host.project.rebindChat({ projectId, tempChatId, newFilePath: path });
      if (isNew) this.#ownPlace = place;
    });
  }

  /** What the model should know before a question: the document's earlier turns, then the conversation's latest. */
  async context(history: DocAgentAsk["history"]): Promise<AiChatMessage[]> {
    const stored = await this.#inOrder(async () =>
      host.project.loadChat({ ...(await this.#place()), limit: REMEMBERED_MESSAGES }),
    );
    const latest = history.map(({ role, content }) => ({ role, text: content }));
    const earlier = (stored ?? []).filter(
      old => !latest.some(({ text }) => text === old.text.trim()),
    );
    const all = [...earlier, ...latest].filter(({ text }) => text.trim());
    // Providers want the user to speak first.
    const first = all.findIndex(({ role }) => role === "user");
    return all
      .slice(first < 0 ? all.length : first)
      .map(({ role, text }) => (role === "user" ? { role, text } : { role: "assistant", text }));
  }

  async keep(...messages: ChatLogMessage[]): Promise<void> {
    await this.#inOrder(async () => {
      const place = await this.#place();
      if (await isEmpty(place)) this.#ownPlace = place;
      for (const message of messages) await host.project.appendChat({ ...place, ...message });
    });
  }

  #place(): Promise<ChatPlace> {
    return host.project.resolveChat({ filePath: this.#path ?? "", tempChatId: this.#temporaryId });
  }

  #inOrder<T>(work: () => Promise<T>): Promise<T | undefined> {
    return this.#inTurn(work).catch(error => void console.warn("[agent]", error));
  }
}

async function isEmpty(place: ChatPlace): Promise<boolean> {
  return (await host.project.loadChat({ ...place, limit: 1 })).length === 0;
}
