/*
 * Takes a question from its arrival to the stored answer. While a turn runs, another question is
 * refused as busy; otherwise the earlier chat, the question and its files go to a Turn, and what
 * came of it is stored before done or error is told. Cancelling stops the turn and frees its place
 * at once, while the stopped question still runs to its end here.
 */
import type { DocAgentAsk } from "../../../../bridge/records/chat.ts";
import { reasonOf } from "../failures.ts";
import { attachmentTools, questionOf } from "./attachments.ts";
import type { AgentDefinition } from "./definition.ts";
import { DocumentChat } from "./document-chat.ts";
import { texts } from "./texts.ts";
import { Turn, tell } from "./turn.ts";
import { noteWordsOfUser } from "./web-pictures.ts";

const TITLE_CHARS = 48;

/** Answers the questions that the conversation hands to this document, one at a time. */
export class Agent {
  readonly chat = new DocumentChat();
  readonly #definition: () => AgentDefinition;
  /** The files of all questions so far, by path: a later question may be about them. */
  readonly #attachments = new Map<string, DocAgentAsk["attachments"][number]>();
  #turn: Turn | undefined;
  #lastAsked: string | undefined;

  constructor(definition: () => AgentDefinition) {
    this.#definition = definition;
  }

  async ask(ask: DocAgentAsk): Promise<void> {
    const { requestId } = ask;
    // Whoever hears nothing for a moment asks again.
    if (requestId === this.#lastAsked) return;
    if (this.#turn) return tell(requestId, "error", { code: "busy", message_vi: texts.busy });
    // Set only after the busy check: a refused question may come again under the same id and is
    // then answered.
    this.#lastAsked = requestId;
    this.#definition().begin?.();
    const turn = new Turn(requestId, this.#definition);
    this.#turn = turn;
    tell(requestId, "status", { text: texts.thinking });
    // Success gives undefined, so any other value is the reason of a failure. Catching it here
    // lets a partial answer still be stored.
    const failure = await this.#answer(ask, turn).catch(reasonOf);
    await this.#keep(ask, turn);
    // After a cancel a newer question may hold this place already, and its turn must stay.
    if (this.#turn === turn) this.#turn = undefined;

    // A turn that the user stopped ends as done, not as an error.
    if (failure !== undefined && !turn.isStopped) {
      return tell(requestId, "error", { code: "model_error", message_vi: failure });
    }
    tell(requestId, "done", {
      message_id: `m_${crypto.randomUUID()}`,
      conversation_id: ask.conversationId,
      title: ask.text.slice(0, TITLE_CHARS),
    });
  }

  cancel(requestId: string): void {
    if (this.#turn?.requestId !== requestId) return;
    this.#turn.stop();
    this.#turn = undefined;
  }

  async #answer(ask: DocAgentAsk, turn: Turn): Promise<undefined> {
    for (const file of ask.attachments) this.#attachments.set(file.path, file);
    const earlier = await this.chat.context(ask.history);
    for (const message of earlier) if (message.role === "user") noteWordsOfUser(message.text);
    // Not as the model gets it: that has the attached files.
    noteWordsOfUser(ask.text);
    const messages = [...earlier, await questionOf(ask)];
    await turn.run(messages, attachmentTools([...this.#attachments.values()]));
  }

  async #keep({ text, attachments }: DocAgentAsk, { answer }: Turn): Promise<void> {
    // Without text or tools in the answer, the question is not stored either.
    if (!answer.text && !answer.tools.length) return;
    await this.chat.keep(
      { role: "user", text, ...(attachments.length > 0 && { attachments }) },
      answer,
    );
  }
}
