/*
 * Computes the page's next state from the present one and an action, copying what changes and
 * giving back the same object where nothing does. The open thread is in messages, and threads by
 * id are in messagesByConv; a turn whose thread is not open has its answer in parked. A "user"
 * action starts a turn, "sse" events carry it on, and "stop" ends it. Whatever clears parked must
 * first store it through keptThreads.
 */
import { claimConversations, isForeign, withNewThread, withSession } from "./accounts.ts";
import type { AppAction } from "./actions.ts";
import { mostAttachments } from "./schemas.ts";
import type { AppState, Route, Upload } from "./state.ts";
import { applyStreamEvent } from "./stream.ts";
import {
  keptThread,
  keptThreads,
  openThread,
  upsertConversation,
  withKeptParts,
} from "./threads.ts";

/** The next state of the page. */
export function appReducer(state: AppState, action: AppAction): AppState {
  switch (action.type) {
    case "ready":
      return withSession(state, action.auth);
    case "route": {
      // A link to somebody else's conversation leads back to the open one. A thread is loaded only
      // when the id differs from activeId, so routing to the open conversation leaves its messages
      // alone.
      const isClosed = action.route.name === "chat" && isForeign(state, action.route.id);
      const route: Route = isClosed ? { name: "chat", id: state.activeId } : action.route;
      const opens = route.name === "chat" && route.id && route.id !== state.activeId;
      const next = opens
        ? openThread(state, route.id, keptThread(state.messagesByConv, route.id))
        : state;
      return { ...next, route, veTrangChu: false };
    }
    case "veTrangChu":
      return state.route.name === "chat" || state.veTrangChu
        ? state
        : { ...state, veTrangChu: true };
    case "conversations": {
      const { list, messagesByConv = state.messagesByConv } = action;
      const next = claimConversations({ ...state, conversations: list, messagesByConv });
      // A link may have opened a conversation before its thread was read.
      if (isForeign(next, state.activeId)) return withNewThread(next);
      // The stored thread is taken only while the screen is empty, so messages already there are
      // not replaced.
      const late = !state.messages.length && keptThread(messagesByConv, state.activeId);
      return late ? openThread(next, state.activeId, late) : next;
    }
    case "open":
      return {
        ...openThread(state, action.id, action.messages),
        route: { name: "chat", id: action.id },
        veTrangChu: false,
      };
    case "attach": {
      const { attachments, leftOut } = state;
      const { id, title = id } = action.item;
      if (attachments.some(known => known.id === id)) return state;
      return attachments.length < mostAttachments
        ? { ...state, attachments: [...attachments, action.item] }
        : { ...state, leftOut: [...new Set([...leftOut, title])] };
    }
    case "detach":
      return {
        ...state,
        attachments: state.attachments.filter(({ id }) => id !== action.id),
        leftOut: [],
      };
    case "model":
      return { ...state, model: action.model };
    // The action's type is also the name of the state field, so the two must be spelled alike.
    case "sourcesOpen":
    case "manageApps":
    case "telvoMissing":
    case "settingsOpen":
      return { ...state, [action.type]: action.open };
    case "windowOpen":
      return { ...state, windowAppId: action.appId };
    case "draft":
      return { ...state, draft: action.text };
    case "appsVisible":
      return { ...state, appsVisible: { ...state.appsVisible, ...action.value } };
    case "toggleApp": {
      const { appsVisible } = state;
      // An app without an entry counts as hidden, so its first toggle shows it.
      return { ...state, appsVisible: { ...appsVisible, [action.id]: !appsVisible[action.id] } };
    }
    case "uploads": {
      const before = state.uploads.filter(upload => upload.state === "cho");
      return { ...state, uploads: [...before, ...action.batch] };
    }
    case "uploaded": {
      const ended = ({ id }: Upload) => id === action.id;
      return {
        ...state,
        uploads: state.uploads.map(each => (ended(each) ? { ...each, state: action.state } : each)),
      };
    }
    case "online":
      return { ...state, online: action.online };
    case "unsaved":
      // This is reported after each write; giving back the same state for the same value avoids
      // drawing the page again.
      return state.unsaved === action.value ? state : { ...state, unsaved: action.value };
    case "ginLichSu":
      return {
        ...state,
        messages: [...withKeptParts(state, action.messages), ...state.messages],
        hetLichSu: !action.conThem,
      };
    case "user":
      return sendMessage(state, action);
    case "sse":
      return applyStreamEvent(state, action.event, action.data, action.conversationId);
    // keptThreads reads the state from before parked is emptied, so a half-written answer stays in
    // its thread.
    case "stop":
      return {
        ...state,
        messagesByConv: keptThreads(state),
        parked: undefined,
        streaming: false,
        status: undefined,
        requestId: undefined,
      };
    default:
      return state;
  }
}

/**
 * Adds the message to the open thread, starts the turn and empties the input. A turn still parked
 * elsewhere is stored first.
 */
function sendMessage(
  state: AppState,
  { content, requestId, conversationId }: Extract<AppAction, { type: "user" }>,
): AppState {
  const now = Date.now();
  // The given id wins, then the open conversation. Otherwise the time makes a new one:
  // 1700000000000 gives "c_loyw3v28".
  const id = conversationId ?? state.activeId ?? `c_${now.toString(36)}`;
  const known = state.conversations.find(conversation => conversation.id === id);
  // A conversation that has a title keeps it, so only the first message names it.
  const title = known?.title || content.trim().slice(0, 48) || "…";
  const messages = [
    ...state.messages,
    {
      id: `u_${now}`,
      role: "user" as const,
      content,
      citations: [],
      tables: [],
      charts: [],
      attachments: state.attachments,
    },
  ];
  // The new list comes after the spread of keptThreads, so it wins over the older entry under the
  // same id. On a pane the route stays, and the conversation opens behind it.
  return {
    ...state,
    messages,
    messagesByConv: { ...keptThreads(state), [id]: messages },
    parked: undefined,
    conversations: upsertConversation(state, id, title),
    activeId: id,
    route: state.route.name === "chat" ? { name: "chat", id } : state.route,
    streaming: true,
    status: undefined,
    requestId,
    draft: "",
    attachments: [],
    leftOut: [],
  };
}
