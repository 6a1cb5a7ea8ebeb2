/** Several people use one computer: each sees only their own conversations. */
import type { PublicSession } from "../../bridge/records/index.ts";
import type { AppState } from "./state.ts";
import { keptThreads, openThread } from "./threads.ts";

/** Whether somebody else has had this conversation. */
export function isForeign({ conversations, account }: AppState, id: string | undefined): boolean {
  return conversations.some(known => known.id === id && known.account !== account);
}

/** Conversations from before they had accounts go to the first who signs in; the demo is nobody. */
export function claimConversations(state: AppState): AppState {
  const { auth, account, conversations } = state;
  if (!auth?.loggedIn || auth.kind === "demo") return state;
  if (conversations.every(known => known.account)) return state;
  return { ...state, conversations: conversations.map(known => ({ account, ...known })) };
}

/** The state for a session. What was on the screen stays for the same account, and for no other. */
export function withSession(state: AppState, auth: PublicSession): AppState {
  const account = auth.loggedIn ? `${auth.user} ${auth.siteUrl}` : state.account;
  const next = claimConversations({ ...state, ready: true, auth, account });
  if (state.account === undefined || state.account === account) return next;
  const stopped = {
    ...next,
    messagesByConv: keptThreads(next),
    parked: undefined,
    streaming: false,
  };
  return { ...withNewThread(stopped), draft: "", attachments: [], leftOut: [], uploads: [] };
}

/** The state with an empty thread in place of the open one. */
export function withNewThread(state: AppState): AppState {
  const route = state.route.name === "chat" ? { name: "chat" as const } : state.route;
  return { ...openThread(state, undefined), route };
}
