/*
 * Describes what the site stores and makes new records of it. The sets of fields serve twice:
 * methods check their arguments with them, and the stored types are inferred from them, so a
 * change here reaches both. An organisation holds everything of its own, with people referred to
 * by user name and groups by name. Times are kept as text in one format, so they can be compared
 * as they stand.
 */
import { randomBytes } from "node:crypto";
import { z } from "zod";
import { flag } from "./method.ts";

/**
 * `flag` is needed while this module loads, so method.ts should import only types from here;
 * importing a value would make a cycle.
 */
const checklist = z.array(z.object({ text: z.string(), done: flag }));

/**
 * The last three fields have defaults and can be left out by a client; the others are required.
 */
export const noteFields = {
  title: z.string().max(140),
  content: z.string(),
  color: z.enum(["Default", "Red", "Orange", "Yellow", "Green", "Teal", "Blue", "Purple", "Gray"]),
  pinned: flag,
  archived: flag,
  reminder_at: z.iso.datetime({ local: true, offset: true }).nullable().default(null),
  tags: z.array(z.string()).default([]),
  checklist: checklist.default([]),
};
export type Note = z.infer<z.ZodObject<typeof noteFields>> & { name: string; modified: string };

/**
 * The board builds its columns from these options, in this order.
 */
export const taskStatus = z.enum(["Todo", "Doing", "Review", "Done", "Cancelled"]);
export interface Task {
  name: string;
  title: string;
  status: z.infer<typeof taskStatus>;
  priority: "Low" | "Medium" | "High" | "Urgent";
  /**
   * The place within a status, counted over the whole organisation and not for each person.
   */
  sort_order: number;
  due_date: string | null;
  modified: string;
  assignees: string[];
  labels: string[];
  checklist: z.infer<typeof checklist>;
}

/**
 * No field has a default, so settings have to be sent complete.
 */
export const settingsFields = {
  geofence_required: flag,
  max_gps_accuracy_m: z.number().min(0),
  checkin_mode: z.enum(["GPS", "GPS + Selfie", "Any"]),
  agent_enabled: flag,
  agent_write_requires_confirmation: flag,
  agent_model: z.string().max(140),
  agent_daily_token_budget_per_user: z.number().min(0),
  locations: z.array(
    z.object({
      location_name: z.string(),
      latitude: z.number(),
      longitude: z.number(),
      radius_m: z.number(),
    }),
  ),
};

export interface Person {
  user: string;
  full_name: string;
  role: "Rilla Admin" | "Rilla User";
  /** A fingerprint: the key and secret cannot be read back. */
  token?: string;
  notes: Note[];
  /**
   * In the order of punching, which the reading of a day relies on.
   */
  logs: { name: string; time: string; log_type: "IN" | "OUT"; device_id: string }[];
  leave: Record<
    "name" | "leave_type" | "from_date" | "to_date" | "description" | "status",
    string
  >[];
}

export interface Post {
  name: string;
  owner: string;
  creation: string;
  content: string;
}

/** `group` is null for the whole organisation. Posts stand oldest first. */
export interface Organisation {
  name: string;
  people: Person[];
  groups: { name: string; leader: string; members: string[] }[];
  settings: z.infer<z.ZodObject<typeof settingsFields>>;
  tasks: Task[];
  messages: (Post & { group: string | null })[];
  topics: { name: string; title: string; group: string | null; posts: Post[] }[];
}

/**
 * Ten hexadecimal digits, not compared with the names already in use.
 */
export const newName = (): string => randomBytes(5).toString("hex");

/** A time as the site writes it: its own local time, without a zone. */
export function siteTime(at = new Date()): string {
  // toISOString writes UTC, so the moment is moved by the zone's offset first. Seven hours ahead
  // of UTC the offset is -420 minutes, and 01:00 UTC comes out as 08:00:00. The cut then drops the
  // milliseconds and the Z, which would be wrong for local time.
  const shifted = new Date(at.getTime() - at.getTimezoneOffset() * 60_000);
  return shifted.toISOString().slice(0, 19).replace("T", " ");
}

export function newPost(owner: string, content: string, at = new Date()): Post {
  return { name: newName(), owner, creation: siteTime(at), content };
}

export function newPerson(user: string, full_name: string, role: Person["role"]): Person {
  // Without a token, so no request counts as this person's until they enter the site.
  return { user, full_name, role, notes: [], logs: [], leave: [] };
}

export function newOrganisation(name: string): Organisation {
  // With no accuracy limit and no geofence, these let every punch past the proof check until an
  // administrator sets more.
  const settings: Organisation["settings"] = {
    geofence_required: 0,
    max_gps_accuracy_m: 0,
    checkin_mode: "GPS",
    agent_enabled: 0,
    agent_write_requires_confirmation: 1,
    agent_model: "pirro",
    agent_daily_token_budget_per_user: 50_000,
    locations: [],
  };
  return { name, settings, people: [], groups: [], tasks: [], messages: [], topics: [] };
}
