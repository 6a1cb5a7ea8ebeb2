/*
 * Opens, locks, saves and restores files whose contents are kept as numbered versions. A client
 * opens a file for writing and thereby locks it, keeps the lock with heartbeats, sends the new
 * content in chunks under an upload id, saves that upload as a version and releases the lock.
 * Writing methods check the right first, then the lock, and change the file after that. Saving,
 * restoring and copying all end in the same function, which holds the quota rule and the
 * numbering.
 */
import {
  accessTo,
  type Call,
  Download,
  entityFor,
  type Methods,
  text,
  textOrNull,
} from "../call.ts";
import { Refusal } from "../refusal.ts";
import { type Entity, siteTime, type Version } from "../site.ts";
import { dropUpload, keepUpload, receiveChunk } from "../uploads.ts";

/** Files as the maker's module opens, locks and versions them. */
export const files: Methods = {
  "korvo_drive.api.files.open": async call => {
    // An intent other than "write", or none, opens for reading, which neither takes a lock nor
    // minds one held by somebody else.
    const write = textOrNull(call, "intent") === "write";
    const entity = fileFor(call, write ? "write" : "read");
    if (write) {
      refuseWhenLocked(call, entity);
      call.site.lock(entity.id, call.user.id, text(call, "client_id"));
    }
    const { read, write: mayWrite, share } = accessTo(call.site, call.user, entity);
    // Read after the lock was taken, so a client that opens for writing finds its own lock in the
    // reply.
    const lock = call.site.lockOf(entity.id);
    return {
      ...infoOf(entity),
      access: { read, comment: read, share, write: mayWrite, upload: mayWrite },
      lock: lock && {
        user: lock.user,
        client_id: lock.client,
        acquired_at: siteTime(lock.since),
        expires_at: siteTime(lock.until),
      },
      download_token: entity.id,
      download_url: `/api/method/drive.api.files.get_file_content?entity_name=${entity.id}`,
    };
  },

  "korvo_drive.api.files.heartbeat": call => {
    const entity = fileFor(call, "write");
    // Goes through the same check as opening. If no lock stands any more, the heartbeat takes a
    // new one; if another client has taken it meanwhile, the answer is 423.
    refuseWhenLocked(call, entity);
    call.site.lock(entity.id, call.user.id, text(call, "client_id"));
    return { ok: true };
  },

  "korvo_drive.api.files.release": call => {
    const lock = call.site.lockOf(text(call, "entity_name"));
    // The lock goes when both user and client match. Otherwise nothing changes and the answer is
    // still ok, so a release can be repeated.
    if (lock?.user === call.user.id && lock.client === text(call, "client_id")) {
      call.site.unlock(text(call, "entity_name"));
    }
    return { ok: true };
  },

  "korvo_drive.api.files.status": call => infoOf(fileFor(call, "read")),

  "korvo_drive.api.files.upload_chunk": async call => {
    if (!call.form) throw new Refusal(417, "The form is missing.");
    await receiveChunk(call.site, text(call, "upload_uuid"), call.form);
    return { upload_uuid: text(call, "upload_uuid") };
  },

  "korvo_drive.api.files.discard_upload": async call => {
    await dropUpload(call.site, text(call, "upload_uuid"));
    return { ok: true };
  },

  "korvo_drive.api.files.save": async call => {
    const entity = fileFor(call, "write");
    refuseWhenLocked(call, entity);
    const newest = newestOf(entity);
    const expected = textOrNull(call, "expected_modified");
    // Guards against overwriting a version that the client has not seen. The check stands before
    // the upload is touched, and the details of the refusal tell the client what is newest now.
    // Without expected_modified the comparison is skipped.
    if (expected !== null && expected !== newest.modified) {
      throw new Refusal(409, "Tệp đã được người khác ghi trong lúc bạn đang sửa.", {
        server_modified: newest.modified,
        latest_version: newest.no,
        modified_by: call.site.nameOf(newest.by),
      });
    }
    const content = await keepUpload(call.site, text(call, "upload_uuid"));
    const version = addVersion(call, entity, content, {
      source: textOrNull(call, "source") ?? "",
      comment: textOrNull(call, "comment"),
    });
    return {
      entity: entity.id,
      version_no: version.no,
      file_modified: version.modified,
      sha256: version.sha256,
      file_size: version.size,
      version_count: entity.versions.length,
    };
  },

  "korvo_drive.api.files.version_list": call => {
    // Versions are stored oldest first, and the code relies on the last one being the newest. The
    // list is reversed as a copy for that reason.
    const entity = fileFor(call, "read");
    const newest = newestOf(entity);
    return {
      entity: entity.id,
      current: {
        file_size: newest.size,
        file_modified: newest.modified,
        sha256: newest.sha256,
        label: `v${newest.no}`,
      },
      versions: entity.versions.toReversed().map(version => ({
        name: `${entity.id}-${version.no}`,
        version_no: version.no,
        file_size: version.size,
        sha256: version.sha256,
        source: version.source,
        comment: version.comment,
        created_by: version.by,
        created_by_name: call.site.nameOf(version.by),
        pinned: 0,
        creation: version.modified,
      })),
    };
  },

  "korvo_drive.api.files.restore_version": call => {
    const entity = fileFor(call, "write");
    refuseWhenLocked(call, entity);
    // Restoring adds to the history and removes nothing. With versions 1, 2 and 3, restoring 1
    // makes a version 4 with the content of 1, and its size has to fit the quota like that of a
    // new upload.
    addVersion(call, entity, versionFor(call, entity), { source: "restore", comment: null });
    return infoOf(entity);
  },

  "korvo_drive.api.files.save_copy": call => {
    // Reading the source is enough. The copy belongs to the caller and starts at version 1 with
    // the newest content; the older versions stay behind.
    const entity = fileFor(call, "read");
    const { title, team } = entity;
    const copy = call.site.add({
      title: textOrNull(call, "new_name") ?? title,
      team,
      parent: textOrNull(call, "parent") ?? entity.parent,
      owner: call.user.id,
      folder: false,
    });
    addVersion(call, copy, newestOf(entity), { source: "copy", comment: null });
    return infoOf(copy);
  },

  "korvo_drive.api.files.download_version": call => {
    const entity = fileFor(call, "read");
    return new Download(call.site.blobPath(versionFor(call, entity).sha256));
  },
};

/** Makes a content the newest version of a file, when there is room for it. */
export function addVersion(
  { site, user }: Call,
  entity: Entity,
  { sha256, size }: { sha256: string; size: number },
  origin: { source: string; comment: string | null },
): Version {
  // Checked before the entity changes, so a refusal leaves it as it was. With 4 of 10 bytes used,
  // 6 more fit exactly and 7 are refused.
  if (site.usedBy(entity.team) + size > site.quota) {
    throw new Refusal(507, "Kho đã hết dung lượng.");
  }
  // Numbers start at 1 and go up by one from the last version.
  const version: Version = {
    no: (entity.versions.at(-1)?.no ?? 0) + 1,
    sha256,
    size,
    modified: site.now(),
    by: user.id,
    ...origin,
  };
  entity.versions.push(version);
  // Kept equal to the time of the newest version, because listings show this field while saving
  // compares the version's own.
  entity.modified = version.modified;
  return version;
}

function fileFor(call: Call, right: "read" | "write"): Entity {
  // The right is checked first, so somebody without it gets 403 before learning whether this is a
  // folder or in the trash.
  const entity = entityFor(call, right, text(call, "entity_name"));
  if (entity.folder || entity.trashed) throw new Refusal(404, "Mục này không phải tệp mở được.");
  return entity;
}

function newestOf(entity: Entity): Version {
  const newest = entity.versions.at(-1);
  if (!newest) throw new Refusal(404, "Tệp này chưa có nội dung.");
  return newest;
}

function versionFor(call: Call, entity: Entity): Version {
  // The number may arrive as text from a query or as a number from JSON. A missing one becomes
  // NaN, which equals no version and ends in 404.
  const wanted = Number(call.args.version_no);
  const version = entity.versions.find(({ no }) => no === wanted);
  if (!version) throw new Refusal(404, "Không có phiên bản này.");
  return version;
}

function refuseWhenLocked({ site, user, args }: Call, entity: Entity): void {
  const lock = site.lockOf(entity.id);
  // A lock belongs to a user and a client together, so a second window of the same user is refused
  // too. A call without client_id passes on the user alone: with lan's lock from client "a", lan
  // with "b" gets 423 and lan without an id goes on.
  if (!lock || (lock.user === user.id && lock.client === (args.client_id ?? lock.client))) return;
  throw new Refusal(423, "Tệp đang bị khoá.", {
    locked_by: lock.user,
    locked_by_name: site.nameOf(lock.user),
    since: siteTime(lock.since),
  });
}

/**
 * Needs at least one version, so a file without content is refused with 404 here.
 */
function infoOf(entity: Entity) {
  const newest = newestOf(entity);
  return {
    entity: entity.id,
    file_name: entity.title,
    file_size: newest.size,
    folder: entity.parent,
    team: entity.team,
    owner: entity.owner,
    file_modified: newest.modified,
    sha256: newest.sha256,
    version_count: newest.no,
  };
}
