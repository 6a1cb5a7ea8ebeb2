/** The conversation with Pirro, as a pane of the main window. */
export { ChatPane } from "./chat-pane.tsx";
export { putConversationAway } from "./turn.ts";
