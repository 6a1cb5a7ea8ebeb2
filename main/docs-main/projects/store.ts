/*
 * Keeps the membership of files twice: in the index's fileMap, which decides where a file belongs,
 * and in the `files` of each project's record, which serves for listing and for rebuilding a
 * damaged index. An operation reads the index from the disk, changes that copy and writes it back,
 * so nothing about projects is held in memory between calls. Where the default project is needed,
 * it is ensured before the index is read: ensuring it may write the index, and an older copy
 * written later would undo that. The chats themselves are left to ChatLogs, which works in the
 * same base folder.
 */
import { existsSync, mkdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import type {
  ChatPlace,
  ProjectIndexEntry,
  ProjectSummary,
  TimelineEntry,
} from "../../../bridge/records/projects.ts";
import { nowIso } from "../../common/stored-texts.ts";
import { ChatLogs, warnOfFailure } from "./chats.ts";
import { chatIdForFile, DEFAULT_PROJECT, projectIdFor } from "./ids.ts";
import { indexEntryOf, type ProjectData, type ProjectIndex, ProjectRecords } from "./records.ts";
import { timelineOf } from "./timeline.ts";

/** Which project each document belongs to, and which chat. Every operation is done when it returns. */
export class ProjectStore {
  readonly chats: ChatLogs;
  readonly #records: ProjectRecords;
  readonly #baseDir: string;

  constructor(userData: string) {
    this.#baseDir = join(userData, "projects");
    this.#records = new ProjectRecords(this.#baseDir);
    this.chats = new ChatLogs(this.#baseDir);
  }

  /** The project of all files that the user has put into no other. */
  ensureDefaultProject(): ProjectData {
    // A damaged record counts as missing too, and is then made anew with the files that the index
    // still assigns to the default project.
    const stored = this.#records.readProject(DEFAULT_PROJECT);
    if (stored) return stored;
    const index = this.#records.readIndex();
    const now = nowIso();
    const files = filesOf(index, DEFAULT_PROJECT);
    const project = {
      id: DEFAULT_PROJECT,
      name: "Default Project",
      createdAt: now,
      updatedAt: now,
      files,
    };
    this.#records.writeProject(project);
    // The index may still have the entry when only the record was lost; a second one would list
    // the project twice.
    if (!index.projects.some(({ id }) => id === DEFAULT_PROJECT)) {
      index.projects.unshift(indexEntryOf(project));
      this.#records.writeIndex(index);
    }
    return project;
  }

  /** A file's chat. Its id stays when the file is renamed or moved to another project. */
  resolveChatForFile(path: string): ChatPlace {
    this.ensureDefaultProject();
    const index = this.#records.readIndex();
    const isNew = !index.fileMap[path];
    const place = {
      projectId: index.fileMap[path] ?? DEFAULT_PROJECT,
      chatId: chatOf(index, path),
    };
    // A known file can lack a chat id, as after the index was rebuilt, which leaves chatIdByPath
    // empty. The id is then stored again.
    if (isNew || !index.chatIdByPath[path]) {
      index.fileMap[path] = place.projectId;
      index.chatIdByPath[path] = place.chatId;
      this.#records.writeIndex(index);
    }
    if (isNew) this.#changeFiles(DEFAULT_PROJECT, files => [...files, path]);
    return place;
  }

  /** Lets the project and the chat follow a file to its new path. */
  fileRenamed(from: string, to: string): void {
    // With equal paths, the steps below would store the chat id and then delete it.
    if (from === to) return;
    const index = this.#records.readIndex();
    const projectId = index.fileMap[from];
    if (projectId) {
      delete index.fileMap[from];
      index.fileMap[to] = projectId;
      this.#changeFiles(projectId, files => files.map(path => (path === from ? to : path)));
    }
    // Stored under the new path even if the old one had no entry, because an id derived from the
    // new path would be another one and lead to another chat. It has to be read before the old
    // entry goes.
    index.chatIdByPath[to] = chatOf(index, from);
    delete index.chatIdByPath[from];
    this.#records.writeIndex(index);
  }

  /** Makes the chat of a document that had no file the chat of its file, after what that holds already. */
  rebindChatToFile(temporary: ChatPlace, path: string): ChatPlace {
    // Comes first because the file may never have been met; this gives it a project and a chat id
    // to merge into.
    const place = this.resolveChatForFile(path);
    this.chats.renameOrMergeChat(temporary, place);
    return place;
  }

  listProjectsSummary(): ProjectSummary[] {
    this.ensureDefaultProject();
    return this.#records.readIndex().projects.map(entry => this.#summaryOf(entry));
  }

  /** Those of a project's files that still exist. */
  listProjectFiles(id: string): string[] {
    // An unknown project gives an empty list, since a Set made from undefined is empty.
    return [...new Set(this.#records.readProject(id)?.files)].filter(path => existsSync(path));
  }

  createProject(givenName: string): ProjectSummary {
    const name = checkedName(givenName);
    // Read before the project is written: a missing index is rebuilt from the project folders, and
    // would then contain the new project already when it is pushed below.
    const index = this.#records.readIndex();
    const now = nowIso();
    const entry = { id: projectIdFor(name, now), name, createdAt: now, updatedAt: now };
    this.#records.writeProject({ ...entry, files: [] });
    index.projects.push(entry);
    this.#records.writeIndex(index);
    return this.#summaryOf(entry);
  }

  renameProject(id: string, name: string): void {
    if (id === DEFAULT_PROJECT) throw new Error("The default project cannot be renamed");
    const change = { name: checkedName(name), updatedAt: nowIso() };
    // The name and the project are both checked before anything is written. The same change then
    // goes into the index, so the two agree on name and time.
    this.#records.writeProject({ ...this.#existing(id), ...change });
    const index = this.#records.readIndex();
    index.projects = index.projects.map(each => (each.id === id ? { ...each, ...change } : each));
    this.#records.writeIndex(index);
  }

  /** The project's chats go to the trash with it; its files go to the default project. */
  deleteProject(id: string): void {
    if (id === DEFAULT_PROJECT) throw new Error("The default project cannot be deleted");
    // Besides refusing an unknown project, this passes the id through checkedId, so that ".."
    // never gets into the paths joined below.
    this.#existing(id);
    this.ensureDefaultProject();
    // Has to be read while the folder is in its place. An index rebuilt after the move would no
    // longer know which files belonged to the project.
    const index = this.#records.readIndex();
    warnOfFailure("deleteProject rename to trash", () => {
      // Lies among the project folders but has no project.json of its own, so a rebuild of the
      // index passes over it and over the deleted projects one level deeper.
      const trash = join(this.#baseDir, ".trash");
      mkdirSync(trash, { recursive: true });
      renameSync(join(this.#baseDir, id), join(trash, `${id}-${Date.now()}`));
    });
    const homeless = filesOf(index, id);
    for (const path of homeless) index.fileMap[path] = DEFAULT_PROJECT;
    if (homeless.length) this.#changeFiles(DEFAULT_PROJECT, files => [...files, ...homeless]);
    index.projects = index.projects.filter(project => project.id !== id);
    this.#records.writeIndex(index);
  }

  /** Moves a file with its chat. */
  moveFileToProject(path: string, target: string): void {
    this.ensureDefaultProject();
    const index = this.#records.readIndex();
    // A file not met before counts as one of the default project, so moving it there changes
    // nothing.
    const current = index.fileMap[path] ?? DEFAULT_PROJECT;
    if (current === target) return;
    // Checked before the first write, so a refused move leaves index and records as they were.
    if (!this.#records.readProject(target)) {
      throw new Error(`Target project does not exist: ${target}`);
    }
    index.fileMap[path] = target;
    this.#records.writeIndex(index);
    this.#changeFiles(current, files => files.filter(other => other !== path));
    this.#changeFiles(target, files => [...files, path]);
    const chatId = chatOf(index, path);
    // Only the project differs between the two places. If the target already has a chat with this
    // id, the moved messages go after those.
    this.chats.renameOrMergeChat(
      { projectId: current, chatId },
      { projectId: target, chatId },
      "moveFileToProject chat rename",
    );
  }

  getProjectTimeline(id: string, limit = 20): TimelineEntry[] {
    const index = this.#records.readIndex();
    // Turns the index round, from path to chat into chat to path, so that the timeline can name
    // the file of a message.
    const files = new Map(filesOf(index, id).map(path => [chatOf(index, path), path]));
    return timelineOf(this.chats, id, files, limit);
  }

  #summaryOf(entry: ProjectIndexEntry): ProjectSummary {
    // Times are compared as text below, which finds the latest as long as they share one ISO form.
    const times = this.chats.listChats(entry.id).map(chat => chat.updatedAt);
    return {
      ...entry,
      fileCount: this.listProjectFiles(entry.id).length,
      lastActiveAt: [entry.updatedAt, ...times].sort().at(-1) ?? "",
      isDefault: entry.id === DEFAULT_PROJECT,
    };
  }

  #existing(id: string): ProjectData {
    const project = this.#records.readProject(id);
    if (!project) throw new Error(`Project does not exist: ${id}`);
    return project;
  }

  /**
   * Writes the project's own record alone; fileMap is the caller's to keep in step. Duplicates
   * fall away at their later place: "/a", "/b" with "/a" added stays "/a", "/b". A project without
   * a readable record is passed over.
   */
  #changeFiles(id: string, change: (files: string[]) => string[]): void {
    const project = this.#records.readProject(id);
    if (!project) return;
    const files = [...new Set(change(project.files))];
    this.#records.writeProject({ ...project, files, updatedAt: nowIso() });
  }
}

/**
 * The fallback depends on the path alone, so a file that was never renamed finds its chat again
 * even when the index has lost the id.
 */
function chatOf(index: ProjectIndex, path: string): string {
  return index.chatIdByPath[path] ?? chatIdForFile(path);
}

function filesOf({ fileMap }: ProjectIndex, projectId: string): string[] {
  return Object.keys(fileMap).filter(path => fileMap[path] === projectId);
}

function checkedName(name: string): string {
  if (!name.trim()) throw new Error("Project name cannot be empty");
  return name.trim();
}
