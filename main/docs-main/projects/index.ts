/** The chats that documents keep with their agents, and the projects that group documents. */
import { platform } from "../../../platform/current.ts";
import { answer } from "../../common/channels.ts";
import { checkedId, DEFAULT_PROJECT } from "./ids.ts";
import { ProjectStore } from "./store.ts";

/**
 * Takes the per-user folder once, when it is called, so the platform has to be set before that.
 * The one store built here serves the handlers below.
 */
export function registerProjectIpc(): void {
  const store = new ProjectStore(platform.app.folder("userData"));

  answer("project:resolveChat", (_, { filePath, tempChatId }) => {
    if (filePath) return store.resolveChatForFile(filePath);
    store.ensureDefaultProject();
    // The page may bring its own id for an unsaved document. The id becomes a file name, so
    // checkedId refuses one such as "../x" before the page gets it back.
    return { projectId: DEFAULT_PROJECT, chatId: checkedId(tempChatId ?? `unsaved-${Date.now()}`) };
  });
  answer("project:appendChat", (_, { projectId, chatId, role, text, tools, attachments }) =>
    store.chats.appendChatMessage({ projectId, chatId }, { role, text, tools, attachments }),
  );
  answer("project:loadChat", (_, chat) => store.chats.loadChat(chat, chat.limit));
  answer("project:rebindChat", (_, { projectId, tempChatId, newFilePath, newChatId }) => {
    const temporary = { projectId, chatId: tempChatId };
    // With a path the store picks the place, since the file may already have a project and a chat.
    // Without one the chat stays in its project, and an absent or empty newChatId keeps the
    // temporary id.
    if (newFilePath) return store.rebindChatToFile(temporary, newFilePath);
    const place = { projectId, chatId: newChatId || tempChatId };
    store.chats.renameOrMergeChat(temporary, place);
    return place;
  });

  answer("project:list", () => store.listProjectsSummary());
  answer("project:files", (_, { projectId }) => store.listProjectFiles(projectId));
  answer("project:create", (_, { name }) => store.createProject(name));
  answer("project:rename", (_, { id, name }) => store.renameProject(id, name));
  answer("project:delete", (_, { id }) => store.deleteProject(id));
  answer("project:moveFile", (_, move) => store.moveFileToProject(move.filePath, move.projectId));
  answer("project:timeline", (_, { projectId, limit }) =>
    store.getProjectTimeline(projectId, limit),
  );
}
