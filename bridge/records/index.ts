/** The records that cross between pages and the main process, and with them every channel's types. */
export type * from "./account.ts";
export type * from "./ai.ts";
export type * from "./chat.ts";
export type * from "./conversation.ts";
export type * from "./cowork.ts";
export type * from "./cowork-room.ts";
export type * from "./document-page.ts";
export type * from "./documents.ts";
export type * from "./markdown.ts";
export type * from "./meeting.ts";
export type * from "./projects.ts";
export type * from "./shell.ts";
export type * from "./slides.ts";
export type * from "./slides-edits.ts";
export type * from "./slides-structure.ts";
export type * from "./topics.ts";
export type * from "./work.ts";
