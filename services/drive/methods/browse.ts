/*
 * Answers the listings of a drive by filtering the site's entities anew on each call. The methods
 * differ mainly in the condition they hand to a shared helper, which also leaves out what is in
 * the trash and what the user may not read, then turns the rest into rows. The home answer is
 * separate: it describes the user's teams and their quota and leaves its two lists empty.
 */
import { withoutAccents } from "../../../main/common/without-accents.ts";
import { accessTo, type Call, entityFor, type Methods, text, textOrNull } from "../call.ts";
import { type Entity, type Site, siteTime } from "../site.ts";

/** Listings of the maker's module. */
export const browse: Methods = {
  "korvo_drive.api.browse.home": ({ site, user }) => ({
    user: user.id,
    teams: user.teams.map(id => {
      // Usage is counted per store, so the same figure and limit fill both the user and the team
      // fields.
      const team = site.team(id);
      const used = site.usedBy(id);
      return {
        name: id,
        title: team?.title,
        personal: team?.personal ? 1 : 0,
        is_admin: team?.personal === true,
        quota: {
          team: id,
          user_used: used,
          user_limit: site.quota,
          team_used: used,
          team_limit: site.quota,
        },
      };
    }),
    recents: { rows: [] },
    favourites: { rows: [] },
  }),

  "korvo_drive.api.browse.list": call => {
    const parent = textOrNull(call, "parent");
    // Refuses a folder that is unknown or not readable, where the filter alone would give an empty
    // list. Without a parent the list shows the top of the team.
    if (parent) entityFor(call, "read", parent);
    return page(call, entity => entity.team === text(call, "team") && entity.parent === parent);
  },

  "korvo_drive.api.browse.search": call => {
    const wanted = withoutAccents(text(call, "query"));
    const team = text(call, "team");
    return page(
      call,
      entity => entity.team === team && withoutAccents(entity.title).includes(wanted),
    );
  },

  "korvo_drive.api.browse.shared": call =>
    page(
      call,
      entity =>
        entity.owner !== call.user.id &&
        entity.shares.some(({ to }) => to === call.user.id || call.user.teams.includes(to)),
    ),

  "korvo_drive.api.browse.recents": call => {
    const rows = page(call, entity => !entity.folder).rows;
    // Newest first, and cut to 50 after sorting so that the oldest rows are the ones dropped.
    return { rows: rows.sort((a, b) => (a.modified < b.modified ? 1 : -1)).slice(0, 50) };
  },

  "korvo_drive.api.browse.favourites": call =>
    page(call, entity => entity.starredBy.includes(call.user.id)),

  "korvo_drive.api.browse.trash": call => page(call, entity => entity.owner === call.user.id, true),
};

/**
 * Other lists drop everything below a trashed folder, while the trash shows what was itself
 * marked. A file in a trashed folder is therefore in neither, until the folder is restored.
 */
function page(call: Call, wanted: (entity: Entity) => boolean, trashed = false) {
  const { site, user } = call;
  const rows = site
    .entities()
    .filter(entity => (trashed ? entity.trashed : !liesInTrash(site, entity)) && wanted(entity))
    .filter(entity => accessTo(site, user, entity).read)
    .map(entity => rowOf(call, entity));
  // The rows come as one page, so the limit equals their count and nothing more follows.
  return { rows, start: 0, limit: rows.length, count: rows.length, has_more: false };
}

/** Whether the entity or a folder above it is in the trash. */
function liesInTrash(site: Site, entity: Entity): boolean {
  const parent = entity.parent === null ? undefined : site.entity(entity.parent);
  return entity.trashed || (parent !== undefined && liesInTrash(site, parent));
}

/** An entity as listings show it. */
export function rowOf({ site, user }: Call, entity: Entity) {
  // A folder has no versions, which gives a null size and a version count of 0. The lock holder is
  // named when it is somebody else, while a user's own lock shows just the status.
  const lock = site.lockOf(entity.id);
  const newest = entity.versions.at(-1);
  return {
    name: entity.id,
    title: entity.title,
    file_name: entity.title,
    is_folder: entity.folder ? 1 : 0,
    file_size: newest?.size ?? null,
    // Who looks into the trash asks since when it lies there.
    modified: entity.trashedAt ?? entity.modified,
    owner: entity.owner,
    team: entity.team,
    is_favourite: entity.starredBy.includes(user.id) ? 1 : 0,
    trashed: entity.trashed ? 1 : 0,
    korvo_lock_status: lock ? "locked" : "",
    korvo_locked_by: lock && lock.user !== user.id ? site.nameOf(lock.user) : null,
    korvo_locked_since: lock ? siteTime(lock.since) : null,
    korvo_version_count: entity.versions.length,
  };
}
