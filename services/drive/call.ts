import type { Form } from "./multipart.ts";
import { Refusal } from "./refusal.ts";
import type { Entity, Site, User } from "./site.ts";

/** One call of a server method by a signed-in user. */
export interface Call {
  readonly site: Site;
  readonly user: User;
  readonly args: Readonly<Record<string, unknown>>;
  readonly form?: Form;
}

export type Methods = Readonly<Record<string, (call: Call) => unknown>>;

/** Answered as the bytes of a stored content instead of a record. */
export class Download {
  readonly path: string;
  constructor(path: string) {
    this.path = path;
  }
}

export function text(call: Call, name: string): string {
  const value = call.args[name];
  if (typeof value !== "string" || !value) throw new Refusal(417, `${name} is missing.`);
  return value;
}

export function textOrNull(call: Call, name: string): string | null {
  const value = call.args[name];
  return typeof value === "string" && value ? value : null;
}

export function texts(call: Call, name: string): string[] {
  const value = call.args[name];
  if (!Array.isArray(value) || !value.every(item => typeof item === "string")) {
    throw new Refusal(417, `${name} is not a list.`);
  }
  return value;
}

export type Right = "read" | "write" | "share";

/** What a user may do with an entity: all in one's own teams, else what was shared or has a link, folders included. */
export function accessTo(site: Site, user: User, entity: Entity): Record<Right, boolean> {
  if (user.teams.includes(entity.team)) return { read: true, write: true, share: true };
  const share = entity.shares.find(entry => entry.to === user.id || user.teams.includes(entry.to));
  if (share) return { read: true, write: share.write, share: share.share };
  const parent = entity.parent === null ? undefined : site.entity(entity.parent);
  const inherited = parent && accessTo(site, user, parent);
  return { write: false, share: false, ...inherited, read: inherited?.read || entity.link };
}

/** The entity that an argument names, when the user has the right to it. */
export function entityFor(call: Call, right: Right, id: string): Entity {
  const entity = call.site.entity(id);
  if (!entity) throw new Refusal(404, "Mục này không còn trên Drive.");
  if (!accessTo(call.site, call.user, entity)[right]) {
    throw new Refusal(403, "Bạn không có quyền làm việc này trên mục đó.");
  }
  return entity;
}

/** The folder that new things go to; null for the top of the team. */
export function parentFor(call: Call, team: string, id: string | null): string | null {
  if (!call.user.teams.includes(team)) throw new Refusal(403, "Bạn không thuộc kho này.");
  if (id === null) return null;
  const folder = entityFor(call, "write", id);
  if (!folder.folder) throw new Refusal(417, "Nơi lưu không phải thư mục.");
  return folder.id;
}
