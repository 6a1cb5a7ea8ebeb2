import { event, request } from "./define.ts";
import type {} from "./records/index.ts";

/** The area `ai` of a document page: the user's model, and the searches. */
export const aiMembers = {
  getSettings: request("ai:get-settings"),
  setSettings: request("ai:set-settings"),
  accountStatus: request("ai:account-status"),
  accountLogin: request("ai:account-login"),
  stream: request("ai:stream"),
  cancel: request("ai:stream-cancel"),
  onChunk: event("ai:stream-chunk"),
  chat: request("ai:chat"),
  webSearch: request("ai:web-search"),
  imageSearch: request("ai:image-search"),
  fetchImage: request("ai:fetch-image"),
};

/** The area `project` of a document page: the chats of documents, and the projects that group them. */
export const projectMembers = {
  resolveChat: request("project:resolveChat"),
  appendChat: request("project:appendChat"),
  loadChat: request("project:loadChat"),
  rebindChat: request("project:rebindChat"),
  list: request("project:list"),
  files: request("project:files"),
  create: request("project:create"),
  rename: request("project:rename"),
  delete: request("project:delete"),
  moveFile: request("project:moveFile"),
  timeline: request("project:timeline"),
};
