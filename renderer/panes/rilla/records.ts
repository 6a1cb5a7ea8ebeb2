/** The site's replies as plain records. What is missing gets its default; a reply that is no list fails. */
import { recordOf, recordsOf, stringOf } from "../../../main/common/loose-values.ts";

/**
 * Values stay unknown here, so each one has to pass through a helper such as stringOf or numberOf
 * before a screen may use it.
 */
type Row = Record<string, unknown>;

/**
 * Null, undefined and plain objects all throw, while an empty list passes, so a caller can tell a
 * broken reply from one with nothing in it. tasksFromBoard runs this on each column, so one bad
 * column fails the whole board.
 */
export function rowsOf(reply: unknown): Row[] {
  if (!Array.isArray(reply)) throw new Error("Fennik trả về dữ liệu không đúng dạng.");
  return recordsOf(reply);
}

/**
 * Text that is no number gives NaN, which becomes 0 just as a missing value does: "12.5" gives
 * 12.5, "abc" gives 0. Negative numbers pass.
 */
const numberOf = (value: unknown) => Number(value) || 0;
/**
 * Entries are turned into text one by one and none is dropped, so [5, "a"] gives ["5", "a"].
 */
const textsOf = (value: unknown) => (Array.isArray(value) ? value.map(String) : []);
/**
 * The flag becomes a boolean for the page, and noteToServer turns it back into 0 or 1.
 */
const checklistOf = (value: unknown) =>
  recordsOf(value).map(({ text, done }) => ({ text: stringOf(text), done: !!done }));

/** "2025-03-01 08:30:00" becomes "2025-03-01T08:30:00"; no time becomes "". */
const frappeTimeToIso = (time: unknown) => stringOf(time).replace(" ", "T");

/**
 * The note editor compares a title with this very string to decide whether to select it on focus,
 * so a new note must be given exactly this text for that to work.
 */
export const newNoteTitle = "Ghi chú mới";

/**
 * The type follows from the function, so a field added there is known everywhere at once. It also
 * needs an entry in noteForms, or noteFromRecord will not take it from a record.
 */
export type RillaNote = ReturnType<typeof noteFromServer>;
/**
 * A note that has already been through here comes out with the same values, because flags are
 * booleans by then and times hold no space. noteFromRecord relies on that when it mixes known
 * fields with fresh ones.
 */
export function noteFromServer(row: Row) {
  return {
    name: stringOf(row.name),
    title: stringOf(row.title),
    content: stringOf(row.content),
    color: stringOf(row.color) || "Default",
    pinned: !!row.pinned,
    archived: !!row.archived,
    reminder_at: frappeTimeToIso(row.reminder_at) || null,
    tags: textsOf(row.tags),
    checklist: checklistOf(row.checklist),
    modified: frappeTimeToIso(row.modified),
  };
}

/**
 * Null counts as told: it replaces the known value and then gets the default from noteFromServer.
 * Undefined does not pass, so the known value stays.
 */
const isText = (value: unknown) => value === null || typeof value === "string";
/**
 * The comparison is strict, so "1" as text is refused. The cast only satisfies the type of
 * includes.
 */
const isFlag = (value: unknown) => [0, 1, true, false, null].includes(value as null);
/**
 * The form each field must have before noteFromRecord takes it. A field with no entry is left out,
 * which is why `name` keeps its known value.
 */
const noteForms: Record<string, (value: unknown) => boolean> = {
  title: isText,
  content: isText,
  color: isText,
  pinned: isFlag,
  archived: isFlag,
  // An empty string passes and means no reminder. Otherwise a date and a time are both needed:
  // "2025-03-01 08:30:00" passes, "2025-03-01" alone does not.
  reminder_at: value => value === null || /^(\d{4}-\d\d-\d\d[ T]\d\d:\d\d.*)?$/.test(`${value}`),
  tags: value => Array.isArray(value) && value.every(tag => typeof tag === "string"),
  // One line without text or with an odd flag refuses the whole list, so a checklist is never half
  // taken. An empty list passes and clears the known one.
  checklist: value =>
    Array.isArray(value) &&
    value.every(({ text, done } = {}) => typeof text === "string" && isFlag(done)),
  modified: isText,
};

/**
 * A note by its whole record. That may leave fields out that lists have, or write them in another form: those stay as
 * they are in `known`.
 */
export function noteFromRecord(row: Row, known: RillaNote): RillaNote {
  // With { title: "A", pinned: 1, tags: "x,y" } the title and the pin are taken, but the tags are
  // text instead of a list and so stay as known.
  const told = Object.entries(row).filter(([field, value]) => noteForms[field]?.(value));
  // The told fields are spread last so that they win over the known ones.
  return noteFromServer({ ...known, ...Object.fromEntries(told) });
}

/**
 * `modified` is taken out, so a save does not send back the time that was last read. The flags go
 * out as 0 or 1, the way isFlag also accepts them.
 */
export function noteToServer({ modified: _, ...note }: RillaNote) {
  return {
    ...note,
    pinned: Number(note.pinned),
    archived: Number(note.archived),
    checklist: note.checklist.map(({ text, done }) => ({ text, done: Number(done) })),
  };
}

/**
 * The spelling must match the site's exactly, since tasksFromBoard compares with ===. Any other
 * value there becomes "Medium".
 */
export const priorities = ["Urgent", "High", "Medium", "Low"] as const;

export type RillaTask = ReturnType<typeof tasksFromBoard>[number];
/**
 * The board is an object of lists, and its keys are dropped: { a: [x, y], b: [z] } gives x, y, z.
 * A task's column is therefore known only from its own status.
 */
export function tasksFromBoard(board: unknown) {
  return Object.values(recordOf(board))
    .flatMap(rowsOf)
    .map(row => ({
      name: stringOf(row.name),
      title: stringOf(row.title),
      status: stringOf(row.status),
      priority: priorities.find(known => known === row.priority) ?? "Medium",
      sort_order: numberOf(row.sort_order),
      due_date: stringOf(row.due_date),
      assignees: textsOf(row.assignees),
      labels: textsOf(row.labels),
      checklist: checklistOf(row.checklist),
    }));
}

export type Checkin = ReturnType<typeof checkinFromServer>;
/**
 * With no status the day counts as "not_in", which is a key of the check-in card's table. The logs
 * keep the order in which they came.
 */
export function checkinFromServer(reply: unknown) {
  const day = recordOf(reply);
  return {
    status: stringOf(day.status) || "not_in",
    worked_minutes: numberOf(day.worked_minutes),
    late_minutes: numberOf(day.late_minutes),
    /** On this window's own clock: the minutes have gone on since. */
    readAt: performance.now(),
    logs: recordsOf(day.logs).map(log => ({
      name: stringOf(log.name),
      time: frappeTimeToIso(log.time),
      log_type: stringOf(log.log_type),
      device_id: stringOf(log.device_id),
    })),
  };
}

export type RillaGroup = ReturnType<typeof groupsFromServer>[number];
/**
 * A group without a leader gets "" here, which the group's card tests for to show its own text.
 */
function groupsFromServer(groups: unknown) {
  return recordsOf(groups).map(row => ({
    name: stringOf(row.name),
    leader: stringOf(row.leader),
    is_leader: !!row.is_leader,
    members: textsOf(row.members),
  }));
}

export type RillaSettings = ReturnType<typeof settingsFromServer>;
/**
 * Missing flags count as off and missing numbers as 0, so the page can show a form even for an
 * empty reply.
 */
function settingsFromServer(reply: unknown) {
  const row = recordOf(reply);
  return {
    geofence_required: !!row.geofence_required,
    max_gps_accuracy_m: numberOf(row.max_gps_accuracy_m),
    checkin_mode: stringOf(row.checkin_mode) || "GPS",
    agent_enabled: !!row.agent_enabled,
    agent_write_requires_confirmation: !!row.agent_write_requires_confirmation,
    agent_model: stringOf(row.agent_model),
    agent_daily_token_budget_per_user: numberOf(row.agent_daily_token_budget_per_user),
    // A save sends them back whole, with fields that the page does not know.
    locations: recordsOf(row.locations).map(place => ({
      ...place,
      location_name: stringOf(place.location_name),
      latitude: numberOf(place.latitude),
      longitude: numberOf(place.longitude),
      radius_m: numberOf(place.radius_m),
    })),
  };
}

/**
 * Turns the three booleans back into 0 or 1; all else goes out as it stands. A new flag in
 * settingsFromServer has to be added here too, or it is sent as true or false.
 */
export function settingsToServer(settings: RillaSettings) {
  return {
    ...settings,
    geofence_required: Number(settings.geofence_required),
    agent_enabled: Number(settings.agent_enabled),
    agent_write_requires_confirmation: Number(settings.agent_write_requires_confirmation),
  };
}

export type LeaveApplication = ReturnType<typeof leaveFromServer>;
/**
 * The dates are plain text without a time, so they skip the conversion that the other records'
 * times go through.
 */
export function leaveFromServer(row: Row) {
  return {
    name: stringOf(row.name),
    leave_type: stringOf(row.leave_type),
    from_date: stringOf(row.from_date),
    to_date: stringOf(row.to_date),
    description: stringOf(row.description),
    status: stringOf(row.status),
  };
}

/** A message, or a reply in the forum. */
export type RillaPost = ReturnType<typeof postFromServer>;
export function postFromServer(row: Row) {
  return {
    name: stringOf(row.name),
    owner: stringOf(row.owner),
    creation: frappeTimeToIso(row.creation),
    content: stringOf(row.content),
  };
}

export type ForumTopic = ReturnType<typeof forumTopicFromServer>;
/**
 * Four fields change their names on the way: title, creation, post_count and last_activity are
 * read on the page as tieuDe, taoLuc, soBai and hoatDongCuoi.
 */
export function forumTopicFromServer(row: Row) {
  return {
    name: stringOf(row.name),
    tieuDe: stringOf(row.title),
    owner: stringOf(row.owner),
    taoLuc: frappeTimeToIso(row.creation),
    soBai: numberOf(row.post_count),
    hoatDongCuoi: frappeTimeToIso(row.last_activity),
  };
}

/**
 * Joins the user's own record with the list of users. Whoever may edit settings may manage groups
 * as well, but "Rilla Manager" alone gives only the groups. The user comes last in the name map,
 * so their own record wins over an entry in `users`, and they have an entry even when that list is
 * empty.
 */
export function profileFromServer(reply: unknown, users: Row[]) {
  const me = recordOf(reply);
  const roles = textsOf(me.roles);
  const canEditSettings = roles.includes("Rilla Admin") || roles.includes("System Manager");
  return {
    currentUserId: stringOf(me.user),
    groups: groupsFromServer(me.groups),
    settings: settingsFromServer(me.settings),
    roles,
    canEditSettings,
    canManageGroups: canEditSettings || roles.includes("Rilla Manager"),
    userNames: new Map(
      [...users, me].map(({ user, full_name }) => [stringOf(user), stringOf(full_name)]),
    ),
  };
}
