/** What the Drive site answers. A field that may be missing may also be null. */
import { z } from "zod";

const text = z.string();
const textOpt = text.nullish();
const numberOpt = z.number().nullish();
/**
 * Flags come as true and false or as 1 and 0, and are not converted. Test them for truth; `===
 * true` would miss a 1.
 */
const flagOpt = z.union([z.boolean(), z.number()]).nullish();

/**
 * A default stands in for a missing field only: `version_count: null` fails the check. Keys not
 * named here are stripped.
 */
const fileInfo = z.object({
  entity: text,
  file_name: text,
  file_size: numberOpt,
  file_type: textOpt,
  mime_type: textOpt,
  folder: textOpt,
  team: textOpt,
  owner: textOpt,
  file_modified: textOpt,
  sha256: textOpt,
  version_count: z.number().default(0),
  lock_status: text.default(""),
  scan_status: text.default(""),
});

/**
 * The access flags and both download fields are required; without one of them the open fails as a
 * whole.
 */
export const openReply = fileInfo.extend({
  access: z.object({
    read: z.boolean(),
    comment: z.boolean(),
    share: z.boolean(),
    write: z.boolean(),
    upload: z.boolean(),
    type: textOpt,
  }),
  lock: z
    .object({ user: text, client_id: textOpt, acquired_at: textOpt, expires_at: textOpt })
    .nullish(),
  download_token: text,
  download_url: text,
});
export type DriveOpenReply = z.infer<typeof openReply>;

/**
 * Nothing may be missing here, since the next save builds on these values.
 */
export const saveReply = z.object({
  entity: text,
  version_no: z.number(),
  file_modified: text,
  sha256: text,
  file_size: z.number(),
  version_count: z.number(),
});
export type DriveSaveReply = z.infer<typeof saveReply>;

export const versionList = z.object({
  entity: text,
  current: z.object({ file_size: numberOpt, file_modified: textOpt, sha256: textOpt, label: text }),
  versions: z.array(
    z.object({
      name: text,
      version_no: z.number(),
      file_size: numberOpt,
      sha256: textOpt,
      source: textOpt,
      comment: textOpt,
      created_by: textOpt,
      created_by_name: textOpt,
      pinned: numberOpt,
      creation: textOpt,
    }),
  ),
});

/**
 * Loose, so fields that are not named here survive the check.
 */
const row = z.looseObject({
  name: text,
  file_name: textOpt,
  title: textOpt,
  is_folder: flagOpt,
  file_size: numberOpt,
  file_type: textOpt,
  mime_type: textOpt,
  modified: textOpt,
  owner: textOpt,
  team: textOpt,
  korvo_lock_status: textOpt,
  korvo_locked_by: textOpt,
  korvo_version_count: numberOpt,
  korvo_scan_status: textOpt,
});

/**
 * Accepts two shapes and gives both a `rows` array: a bare array of two rows becomes `{ rows,
 * has_more: false, total: 2 }`.
 */
const rowPage = z.union([
  z.array(row).transform(rows => ({ rows, has_more: false, total: rows.length })),
  z.object({
    rows: z.array(row).default([]),
    start: numberOpt,
    limit: numberOpt,
    count: numberOpt,
    has_more: z.boolean().nullish(),
    total: numberOpt,
  }),
]);

/**
 * Loose like `row`. When `quota` is present its four numbers are required.
 */
const team = z.looseObject({
  name: text,
  title: textOpt,
  personal: flagOpt,
  file: textOpt,
  is_admin: z.boolean().nullish(),
  quota: z
    .object({
      team: textOpt,
      user_used: z.number(),
      user_limit: z.number(),
      team_used: z.number(),
      team_limit: z.number(),
    })
    .nullish(),
});

/**
 * `recents` and `favourites` have no default, so a reply without either is refused, while missing
 * `teams` become an empty list.
 */
export const home = z.looseObject({
  user: textOpt,
  teams: z.array(team).default([]),
  recents: rowPage,
  favourites: rowPage,
  storage: z.record(text, z.unknown()).nullish(),
  unsynced_hint: z.number().default(0),
  errors: z.record(text, text).default({}),
});

/**
 * The literal status tells this record from `lockedInfo`; the text "409" would not match.
 */
export const conflictInfo = z.object({
  _error: text,
  status: z.literal(409),
  server_modified: textOpt,
  latest_version: numberOpt,
  modified_by: textOpt,
});
export type DriveConflictInfo = z.infer<typeof conflictInfo>;

/**
 * Names the holder of the edit lock, as far as the site tells.
 */
export const lockedInfo = z.object({
  _error: text,
  status: z.literal(423),
  locked_by: textOpt,
  locked_by_name: textOpt,
  since: textOpt,
});
export type DriveLockedInfo = z.infer<typeof lockedInfo>;
