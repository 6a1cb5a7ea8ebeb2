import type { ChatCitation, ChatMessage, Conversation } from "../../bridge/records/index.ts";
import type { AppState } from "./state.ts";

/** The list with this conversation first, as active just now under this title. */
export function upsertConversation(
  { conversations, account }: AppState,
  id: string,
  title: string,
): Conversation[] {
  const known = conversations.find(conversation => conversation.id === id);
  return [
    { id, pinned: false, account, ...known, title, last_message_at: Date.now() },
    ...conversations.filter(conversation => conversation !== known),
  ];
}

/** A conversation's kept thread. Links and answers name it: "constructor" must find no more than any other text. */
export const keptThread = (threads: AppState["messagesByConv"], id = "") =>
  Object.hasOwn(threads, id) ? threads[id] : undefined;

/**
 * The state with another thread open. A thread whose turn is under way is parked, so that the turn goes on
 * writing to it, and comes back as it then is.
 */
export function openThread(
  state: AppState,
  id: string | undefined,
  messages: ChatMessage[] = [],
): AppState {
  const { activeId, status, parked } = state;
  const leaving =
    state.streaming && !parked && activeId
      ? { id: activeId, messages: state.messages, status }
      : parked;
  const returning = leaving?.id === id ? leaving : undefined;
  const thread = returning?.messages ?? messages;
  return {
    ...state,
    activeId: id,
    messages: thread,
    status: returning?.status,
    parked: returning ? undefined : leaving,
    sources: sourcesOf(thread),
    sourcesOpen: false,
    hetLichSu: undefined,
  };
}

/** Each source once, though several messages cite it. */
function sourcesOf(thread: ChatMessage[]): ChatCitation[] {
  const cited = thread.flatMap(message => message.citations);
  return [...new Map(cited.map(source => [JSON.stringify(source), source])).values()];
}

/** The kept threads, with a parked one among them as far as it has come. */
export const keptThreads = ({ messagesByConv, parked }: AppState) =>
  parked ? { ...messagesByConv, [parked.id]: parked.messages } : messagesByConv;

/**
 * What the topics hold of older messages, which is their text alone, as the kept threads have it: with tables, charts,
 * sources and files. Without those that the open thread shows.
 */
export function withKeptParts(state: AppState, stored: ChatMessage[]): ChatMessage[] {
  const shown = byName(state.messages);
  const kept = byName(Object.values(keptThreads(state)).flat());
  return stored
    .filter(message => !named(shown, message))
    .map(message => ({ ...(named(kept, message) ?? message), tai_luc: message.tai_luc }));
}

/** The topics number a question anew, but keep its place in time. */
const namesOf = ({ id, role, chu_de_id, tai_luc }: ChatMessage) =>
  role === "user" && tai_luc ? [id, `${chu_de_id} ${tai_luc}`] : [id];

const byName = (messages: ChatMessage[]) =>
  new Map(messages.flatMap(message => namesOf(message).map(name => [name, message] as const)));

const named = (messages: Map<string, ChatMessage>, message: ChatMessage) =>
  namesOf(message)
    .map(name => messages.get(name))
    .find(known => known !== undefined);
