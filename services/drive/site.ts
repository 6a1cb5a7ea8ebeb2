import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { readJsonOrNull, writeJsonAtomic } from "../../main/common/json-file.ts";
import type { LocalAccount } from "../service.ts";

export interface Version {
  no: number;
  sha256: string;
  size: number;
  modified: string;
  by: string;
  source: string;
  comment: string | null;
}

export interface Share {
  /** A user or a team. */
  to: string;
  write: boolean;
  share: boolean;
}

export interface Entity {
  id: string;
  title: string;
  team: string;
  parent: string | null;
  owner: string;
  folder: boolean;
  modified: string;
  trashed: boolean;
  /** When it went into the trash. */
  trashedAt?: string | undefined;
  /** Newest last; empty for folders. */
  versions: Version[];
  starredBy: string[];
  shares: Share[];
  link: boolean;
}

export interface User {
  id: string;
  fullName: string;
  /** The personal one first. */
  teams: string[];
}

export interface Team {
  id: string;
  title: string;
  personal: boolean;
}

interface Lock {
  user: string;
  client: string;
  since: number;
  until: number;
}

interface Content {
  users: Record<string, User>;
  teams: Record<string, Team>;
  entities: Record<string, Entity>;
}

/** A lock that nobody renews lapses after this time. */
const lockTime = 15 * 60_000;

/** Everything the site keeps: records in one JSON file, contents by their SHA-256 beside it. */
export class Site {
  readonly quota: number;
  readonly #folder: string;
  #content: Content = { users: {}, teams: {}, entities: {} };
  readonly #locks = new Map<string, Lock>();
  #lastTime = 0;

  private constructor(folder: string, quota: number) {
    this.#folder = folder;
    this.quota = quota;
  }

  static async open(folder: string, quota: number): Promise<Site> {
    const site = new Site(folder, quota);
    // Uploads that were under way when the site stopped are started again by their senders.
    rmSync(site.uploadPath(""), { recursive: true, force: true });
    mkdirSync(site.uploadPath(""), { recursive: true });
    mkdirSync(site.blobPath(""), { recursive: true });
    const stored = await readJsonOrNull(join(folder, "drive.json"));
    if (stored) site.#content = stored as Content;
    return site;
  }

  save(): Promise<void> {
    return writeJsonAtomic(join(this.#folder, "drive.json"), this.#content);
  }

  blobPath(sha256: string): string {
    return join(this.#folder, "contents", sha256);
  }
  uploadPath(name: string): string {
    return join(this.#folder, "uploads", name);
  }

  /** The user behind an account, with a personal store and the school's, made at the first visit. */
  userOf(account: LocalAccount): User {
    const { users, teams } = this.#content;
    const known = users[account.email];
    if (known) return known;
    const personal = { id: `Kho của ${account.email}`, title: account.fullName, personal: true };
    teams[personal.id] = personal;
    const user: User = { id: account.email, fullName: account.fullName, teams: [personal.id] };
    if (account.school) {
      const school = Object.values(teams).find(
        team => !team.personal && team.title === account.school,
      ) ?? { id: `Kho ${account.school}`, title: account.school, personal: false };
      teams[school.id] = school;
      user.teams.push(school.id);
    }
    users[user.id] = user;
    return user;
  }

  nameOf(userId: string): string {
    return this.#content.users[userId]?.fullName ?? userId;
  }
  team(id: string): Team | undefined {
    return this.#content.teams[id];
  }
  entity(id: string): Entity | undefined {
    return this.#content.entities[id];
  }
  entities(): Entity[] {
    return Object.values(this.#content.entities);
  }
  childrenOf(id: string): Entity[] {
    return this.entities().filter(entity => entity.parent === id);
  }

  add(entity: Pick<Entity, "title" | "team" | "parent" | "owner" | "folder">): Entity {
    const made: Entity = {
      id: randomUUID().replaceAll("-", "").slice(0, 20),
      modified: this.now(),
      trashed: false,
      versions: [],
      starredBy: [],
      shares: [],
      link: false,
      ...entity,
    };
    this.#content.entities[made.id] = made;
    return made;
  }

  /** Removes an entity with all that lies in it. */
  remove(id: string): void {
    for (const child of this.childrenOf(id)) this.remove(child.id);
    delete this.#content.entities[id];
  }

  /** Bytes that a team's files take, all versions counted. */
  usedBy(team: string): number {
    return this.entities()
      .filter(entity => entity.team === team)
      .flatMap(entity => entity.versions)
      .reduce((sum, version) => sum + version.size, 0);
  }

  lockOf(id: string): Lock | undefined {
    const lock = this.#locks.get(id);
    return lock && lock.until > Date.now() ? lock : undefined;
  }
  lock(id: string, user: string, client: string): Lock {
    const since = this.lockOf(id)?.since ?? Date.now();
    const lock = { user, client, since, until: Date.now() + lockTime };
    this.#locks.set(id, lock);
    return lock;
  }
  unlock(id: string): void {
    this.#locks.delete(id);
  }

  /** The time as the site writes it: no zone, and never the same twice, since it tells versions apart. */
  now(): string {
    this.#lastTime = Math.max(Date.now(), this.#lastTime + 1);
    return siteTime(this.#lastTime);
  }
}

export function siteTime(milliseconds: number): string {
  return `${new Date(milliseconds).toISOString().slice(0, -1).replace("T", " ")}000`;
}
