/*
 * Handles uploads of new files, downloads, folders, moving, the trash, stars and free titles. Each
 * method first turns ids from the call into entities the user has the right to, then changes those
 * entities in place; saving is left to the caller. An upload comes in several calls with the same
 * id and becomes a file on the last chunk. Finished ids are remembered in memory, shared by all
 * calls in this process.
 */
import { basename } from "node:path";
import {
  accessTo,
  type Call,
  Download,
  entityFor,
  type Methods,
  parentFor,
  text,
  textOrNull,
  texts,
} from "../call.ts";
import { Refusal } from "../refusal.ts";
import { keepUpload, receiveChunk } from "../uploads.ts";
import { rowOf } from "./browse.ts";
import { addVersion } from "./files.ts";

/** Uploads that have become files, so that a repeated last chunk makes no second one. */
const finished = new Map<string, string>();

/** The plain Drive methods of the site. */
export const stock: Methods = {
  "drive.api.files.upload_file": async call => {
    const uploadId = text(call, "uuid");
    const known = call.site.entity(finished.get(uploadId) ?? "");
    // An upload that is already a file is answered before the form is looked at, with the same id
    // and title shape as the first time.
    if (known) return { name: known.id, title: known.title };
    if (!call.form?.file) throw new Refusal(417, "The file is missing.");
    const team = text(call, "team");
    const parent = parentFor(call, team, textOrNull(call, "parent"));
    // Until the last chunk is in, the answer is null and no entity exists.
    if (!(await receiveChunk(call.site, uploadId, call.form))) return null;
    const content = await keepUpload(call.site, uploadId);
    // The title is the bare file name. Backslashes become slashes first, because basename splits
    // on them on Windows alone: "docs\a.txt" gives "a.txt" everywhere.
    const entity = call.site.add({
      title: basename(call.form.file.name.replaceAll("\\", "/")),
      team,
      parent,
      owner: call.user.id,
      folder: false,
    });
    // The entity has to exist before it can get a version. If the quota refuses the content, the
    // entity is taken out again, so no empty file stays in the listing.
    try {
      addVersion(call, entity, content, { source: "upload", comment: null });
    } catch (error) {
      call.site.remove(entity.id);
      throw error;
    }
    // Noted after the version is in, so a failed attempt is not later answered as finished.
    finished.set(uploadId, entity.id);
    return { name: entity.id, title: entity.title };
  },

  "drive.api.files.create_auth_token": call =>
    entityFor(call, "read", text(call, "entity_name")).id,

  "drive.api.files.get_file_content": call => {
    const entity = entityFor(call, "read", text(call, "entity_name"));
    const newest = entity.versions.at(-1);
    // A folder, or a file without versions, gets the same refusal as a wrong token, as there is no
    // content to send.
    if (text(call, "token") !== entity.id || !newest) throw new Refusal(403, "Mã tải không đúng.");
    return new Download(call.site.blobPath(newest.sha256));
  },

  "drive.api.files.create_folder": call => {
    const team = text(call, "team");
    const parent = parentFor(call, team, textOrNull(call, "parent"));
    const title = text(call, "file_name");
    // A file of the same title or a folder in the trash does not count as taken.
    const taken = call.site
      .entities()
      .some(
        entity =>
          entity.folder &&
          !entity.trashed &&
          entity.team === team &&
          entity.parent === parent &&
          entity.title === title,
      );
    if (taken) throw new Refusal(417, `Đã có thư mục "${title}".`);
    const { id } = call.site.add({ title, team, parent, owner: call.user.id, folder: true });
    return { name: id, title };
  },

  "drive.api.files.rename": call => {
    const entity = entityFor(call, "write", text(call, "entity_name"));
    entity.title = text(call, "new_title");
    return { name: entity.id, title: entity.title };
  },

  "drive.api.files.move": call => {
    const parent = textOrNull(call, "new_parent");
    for (const entity of entitiesFor(call)) {
      // Without a team in the call, each entity stays in its own. Without new_parent it goes to
      // the top of the team.
      const team = textOrNull(call, "team") ?? entity.team;
      entity.parent = parentFor(call, team, parent);
      entity.team = team;
    }
  },

  "drive.api.files.remove_or_restore": call => {
    for (const entity of entitiesFor(call)) {
      // Flips the state of each entity by itself, so the same call both trashes and restores, and
      // repeating it undoes it. Clearing trashedAt lets listings show the time of change again.
      entity.trashed = !entity.trashed;
      entity.trashedAt = entity.trashed ? call.site.now() : undefined;
    }
  },

  "drive.api.files.delete_entities": call => {
    for (const entity of entitiesFor(call)) call.site.remove(entity.id);
  },

  "drive.api.files.set_favourite": call => {
    const marks = call.args.entities;
    if (!Array.isArray(marks)) throw new Refusal(417, "entities is not a list.");
    for (const mark of marks) {
      const entity = entityFor(call, "read", String(mark?.name));
      // Removed first and added back if wanted, so marking twice leaves one entry.
      entity.starredBy = entity.starredBy.filter(id => id !== call.user.id);
      if (mark.is_favourite) entity.starredBy.push(call.user.id);
    }
  },

  "drive.api.files.get_new_title": call => {
    const title = text(call, "title");
    const taken = new Set(
      call.site.childrenOf(text(call, "parent_name")).map(({ title }) => title),
    );
    // The number goes before the ending: "a.txt" becomes "a (1).txt", then "a (2).txt". A folder
    // "v1.2" becomes "v1.2 (1)", and so does a title whose one dot comes first, as ".env (1)".
    const dot = call.args.folder ? title.length : title.lastIndexOf(".");
    const stem = dot > 0 ? title.slice(0, dot) : title;
    let free = title;
    for (let n = 1; taken.has(free); n++) free = `${stem} (${n})${title.slice(stem.length)}`;
    return free;
  },

  "drive.api.files.get_root_folder": call => {
    // Called for its check of membership. The top of a team is no entity, so its name is null.
    parentFor(call, text(call, "team"), null);
    return { name: null };
  },

  "drive.api.permissions.get_entity_with_permissions": call => {
    const entity = entityFor(call, "read", text(call, "entity_name"));
    return { ...rowOf(call, entity), ...accessTo(call.site, call.user, entity) };
  },
};

function entitiesFor(call: Call) {
  // The whole list is resolved before the caller's loop begins, so one unknown id or missing right
  // refuses the call before an entity has changed.
  return texts(call, "entity_names").map(id => entityFor(call, "write", id));
}
