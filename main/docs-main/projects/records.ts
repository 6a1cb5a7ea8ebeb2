/** The index of all projects and each project's own record, as they lie on the disk. */
import { existsSync, readdirSync, readFileSync, renameSync } from "node:fs";
import { join } from "node:path";
import type { ProjectIndexEntry } from "../../../bridge/records/projects.ts";
import { asideName, JsonRecord } from "../../common/json-file.ts";
import { isRecord, recordOf, tryParseJson } from "../../common/loose-values.ts";
import { checkedId, DEFAULT_PROJECT } from "./ids.ts";

export interface ProjectData extends ProjectIndexEntry {
  /** In the order of their addition; files that are gone stay listed. */
  files: string[];
}

export interface ProjectIndex {
  projects: ProjectIndexEntry[];
  /** The project of each file, by path. */
  fileMap: Record<string, string>;
  chatIdByPath: Record<string, string>;
}

export class ProjectRecords {
  readonly #baseDir: string;
  readonly #indexFile: string;

  constructor(baseDir: string) {
    this.#baseDir = baseDir;
    this.#indexFile = join(baseDir, "index.json");
  }

  /** A damaged index is set aside and made anew from the projects. One that cannot be read fails the call. */
  readIndex(): ProjectIndex {
    const text = textOrNothing(this.#indexFile);
    const { projects, fileMap, chatIdByPath } = recordOf(tryParseJson(text ?? ""));
    if (Array.isArray(projects) && isRecord(fileMap)) {
      return { projects, fileMap: byPath(fileMap), chatIdByPath: byPath(chatIdByPath) };
    }
    const rebuilt = this.#indexOfProjects();
    if (text !== undefined) {
      renameSync(this.#indexFile, asideName(this.#indexFile));
      this.writeIndex(rebuilt);
    }
    return rebuilt;
  }

  writeIndex(index: ProjectIndex): void {
    write(this.#indexFile, index);
  }

  /** Nothing for a project that is not there, or whose record is damaged. */
  readProject(id: string): ProjectData | undefined {
    const data = tryParseJson(textOrNothing(this.#projectFile(id)) ?? "");
    if (!isRecord(data) || !Array.isArray(data.files)) return undefined;
    return { ...data, id } as ProjectData;
  }

  writeProject(project: ProjectData): void {
    write(this.#projectFile(project.id), project);
  }

  #projectFile(id: string): string {
    return join(this.#baseDir, checkedId(id), "project.json");
  }

  #indexOfProjects(): ProjectIndex {
    const found = existsSync(this.#baseDir)
      ? readdirSync(this.#baseDir, { withFileTypes: true })
      : [];
    const rank = ({ id, createdAt }: ProjectData) => (id === DEFAULT_PROJECT ? "" : `${createdAt}`);
    const projects = found
      .flatMap(entry => (entry.isDirectory() && this.readProject(entry.name)) || [])
      .sort((a, b) => rank(a).localeCompare(rank(b)));
    const homes = projects.flatMap(({ id, files }) => files.map(path => [path, id]));
    return {
      projects: projects.map(indexEntryOf),
      fileMap: byPath(Object.fromEntries(homes)),
      chatIdByPath: byPath({}),
    };
  }
}

export function indexEntryOf({ id, name, createdAt, updatedAt }: ProjectData): ProjectIndexEntry {
  return { id, name, createdAt, updatedAt };
}

/** Nothing only for a file that is not there; any other trouble is thrown. */
export function textOrNothing(path: string): string | undefined {
  return existsSync(path) ? readFileSync(path, "utf8") : undefined;
}

function write(path: string, value: object): void {
  new JsonRecord(() => path, recordOf, 2).write({ ...value });
}

/** Without a prototype: any text may come as a path. */
function byPath(stored: unknown): Record<string, string> {
  return Object.assign(Object.create(null), recordOf(stored));
}
