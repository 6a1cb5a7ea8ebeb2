/*
 * Folds the events of an assistant's turn into the page's state, one at a time. Each is first
 * checked against its schema, then applied to the open thread, or to a borrowed copy of the state
 * when it belongs to another conversation. The answer being written is the last message while its
 * id begins with "a_live"; the end of the turn gives it its final id and stores the thread. States
 * and messages are replaced, not changed, so an event without effect can give back the same
 * object.
 */
import type { ChatCitation, ChatMessage, ChatStreamEvent } from "../../bridge/records/index.ts";
import { isHiddenStatus, parseStreamFrame } from "./schemas.ts";
import type { AppState } from "./state.ts";
import { keptThread, upsertConversation } from "./threads.ts";

/**
 * The state after an event of the assistant's stream; the same state when the event changes nothing. The event
 * belongs to the given conversation, which need not be the open one.
 */
export function applyStreamEvent(
  state: AppState,
  event: string,
  data: unknown,
  conversationId = state.activeId,
): AppState {
  // Stringified JSON has no raw line breaks, so the data fits on one line of the frame.
  const checked = parseStreamFrame(`event: ${event}\ndata: ${JSON.stringify(data)}`);
  if (!checked) return state;
  const next =
    conversationId === undefined || conversationId === state.activeId
      ? fold(state, checked)
      : foldElsewhere(state, checked, conversationId);
  // Listeners run at once, before the caller has the new state.
  if (checked.event === "chu_de_lenh" || checked.event === "chu_de")
    window.dispatchEvent(new Event("tavri-chu-de"));
  return next;
}

/** Applies the event as if its thread were open, and leaves the open one as it is. */
function foldElsewhere(state: AppState, event: ChatStreamEvent, id: string): AppState {
  const parked = state.parked?.id === id ? state.parked : undefined;
  const messages = parked?.messages ?? keptThread(state.messagesByConv, id) ?? [];
  // The fold may also set the route, the sources and the open id, but on the borrowed copy: just
  // the three fields picked below, and the thread with its status, come back from it.
  const there = fold({ ...state, activeId: id, messages, status: parked?.status }, event);
  const { streaming, conversations, messagesByConv } = there;
  const next = { ...state, streaming, conversations, messagesByConv };
  if (event.event === "done") return { ...next, parked: undefined };
  if (parked) return { ...next, parked: { id, messages: there.messages, status: there.status } };
  // An event such as a status leaves the array itself in place. Without this test it would store
  // an empty thread for a conversation that has none kept.
  if (there.messages === messages) return next;
  return { ...next, messagesByConv: { ...messagesByConv, [id]: there.messages } };
}

function fold(state: AppState, { event, data }: ChatStreamEvent): AppState {
  const { messages } = state;
  const last = messages.at(-1);
  const answer = last?.role === "assistant" ? last : undefined;
  // A service line or a finished answer at the end is not live, so the next text begins a new
  // message.
  const live = answer?.id.startsWith("a_live") ? answer : undefined;

  switch (event) {
    case "status":
      return { ...state, status: isHiddenStatus(data.text) ? undefined : data.text };

    case "delta":
      return {
        ...state,
        status: undefined,
        messages: live
          ? replaceLast(messages, { ...live, content: live.content + data.text })
          : withLiveMessage(messages, { content: data.text }),
      };

    case "tool_call": {
      const { id, tool, display } = data;
      // A step asked again moves to the end: 1, 2, then 1 gives 2, 1.
      const tools = [...(live?.tools ?? []).filter(step => step.id !== id), { id, tool, display }];
      return {
        ...state,
        status: undefined,
        // What was written before a tool is asked is no answer yet.
        messages: live
          ? replaceLast(messages, { ...live, tools, content: "" })
          : withLiveMessage(messages, { tools }),
      };
    }

    case "tool_result": {
      if (!answer?.tools?.length) return state;
      const tools = answer.tools.map(step =>
        step.id === data.id ? { ...step, summary: data.summary } : step,
      );
      return { ...state, messages: replaceLast(messages, { ...answer, tools }) };
    }

    case "citation": {
      const cited = (known: ChatCitation[]) => [...known.filter(({ n }) => n !== data.n), data];
      return {
        ...state,
        sources: cited(state.sources),
        sourcesOpen: true,
        messages: addToAnswer(messages, ({ citations }) => ({ citations: cited(citations) })),
      };
    }

    case "table":
      return {
        ...state,
        messages: addToAnswer(messages, ({ tables }) => ({ tables: [...tables, data] })),
      };

    case "chart":
      return {
        ...state,
        messages: addToAnswer(messages, ({ charts }) => ({ charts: [...charts, data] })),
      };

    case "done": {
      const { conversation_id: id, message_id, title } = data;
      // Under its final id the answer no longer counts as live, so later text cannot run on in it.
      const thread =
        last?.id === "a_live" ? replaceLast(messages, { ...last, id: message_id }) : messages;
      return {
        ...state,
        messages: thread,
        conversations: upsertConversation(state, id, title),
        messagesByConv: { ...state.messagesByConv, [id]: thread },
        activeId: id,
        route: state.route.name === "chat" ? { name: "chat", id } : state.route,
        streaming: false,
        status: undefined,
      };
    }

    case "chu_de_lenh":
      return { ...state, messages: [...messages, serviceLine(data.nhat_ky, data.ok)] };

    case "chu_de": {
      const asked = messages.findLastIndex(message => message.role === "user");
      if (asked < 0) return state;
      const { tai_luc, chu_de_id, mo_chu_de, ten_chu_de = "", cat_boi } = data;
      // With a question, an answer and a service line, the question has index 0 and alone takes
      // the title; all three get the topic's id and time.
      const placed = messages.slice(asked).map((message, index) => ({
        ...message,
        tai_luc,
        chu_de_id,
        ...(index === 0 && {
          mo_chu_de,
          meta: { ...message.meta, ten_chu_de, cat_boi: cat_boi ?? "" },
        }),
      }));
      return { ...state, messages: [...messages.slice(0, asked), ...placed] };
    }

    case "error":
      return { ...state, streaming: false, status: data.message_vi };

    // A usage event ends here: it passes the check but has no case.
    default:
      return state;
  }
}

const replaceLast = (messages: ChatMessage[], message: ChatMessage) => [
  ...messages.slice(0, -1),
  message,
];

/** Where the last question's answer stands, service lines aside; -1 before it has begun. */
function placeOfAnswer(messages: ChatMessage[]): number {
  // Question, answer, service line gives 1. Question, service line finds the question at 0, which
  // is no answer, so the result is -1.
  const place = messages.findLastIndex(({ meta }) => meta?.dich_vu === undefined);
  return messages[place]?.role === "assistant" ? place : -1;
}

/** The thread with an answer that streams. One that goes on behind a service line still cites the same sources. */
function withLiveMessage(messages: ChatMessage[], fields: Partial<ChatMessage>): ChatMessage[] {
  // At -1 there is no message, and the citations start empty. The given fields are spread last, so
  // that they override the blanks.
  const { citations = [] } = messages[placeOfAnswer(messages)] ?? {};
  return [
    ...messages,
    { id: "a_live", role: "assistant", content: "", citations, tables: [], charts: [], ...fields },
  ];
}

/** What comes before the answer's first text begins the answer. */
function addToAnswer(
  messages: ChatMessage[],
  change: (answer: ChatMessage) => Partial<ChatMessage>,
): ChatMessage[] {
  const place = placeOfAnswer(messages);
  const answer = messages[place];
  // This calls itself once at most: the new message is the assistant's and has no meta, so the
  // second pass finds it at the end.
  if (!answer) return addToAnswer(withLiveMessage(messages, {}), change);
  return messages.with(place, { ...answer, ...change(answer) });
}

/** Reports one command to the topics, between the messages. */
const serviceLine = (log: string, ok: boolean): ChatMessage => ({
  id: `dv_${Date.now()}_${Math.random().toString(36).slice(2, 6)}`,
  role: "assistant",
  content: "",
  citations: [],
  tables: [],
  charts: [],
  tai_luc: Date.now(),
  meta: { dich_vu: log, ok },
});
