/*
 * Lets people keep notes and move the tasks assigned to them. Notes belong to the person, while
 * tasks lie in the organisation and are narrowed to the caller before each use, so someone else's
 * task counts as not found. Changes are made on the stored objects themselves, which the site then
 * saves.
 */
import { z } from "zod";
import { type Caller, flag, named, reads, writes } from "../method.ts";
import { newName, noteFields, siteTime, taskStatus } from "../records.ts";

const doctype = z.literal("Rilla Note");
const name = z.string();

/**
 * A new list, but of the stored tasks, so changing one of them changes the organisation.
 */
const tasksOf = ({ org, me }: Caller) => org.tasks.filter(task => task.assignees.includes(me.user));

/** A person's own notes and tasks. */
export const work = {
  "rilla.api.notes.search": reads({ archived: flag }, ({ me }, { archived }) =>
    me.notes
      .filter(note => note.archived === archived)
      .sort((a, b) => b.pinned - a.pinned || b.modified.localeCompare(a.modified)),
  ),
  "frappe.client.insert": writes(
    { doc: z.object({ doctype, ...noteFields }) },
    ({ me }, { doc }) => {
      const note = { ...doc, name: newName(), modified: siteTime() };
      me.notes.unshift(note);
      return note;
    },
  ),
  "rilla.api.notes.save": writes({ name, ...noteFields }, ({ me }, note) =>
    Object.assign(named(me.notes, note.name), note, {
      reminder_at: note.reminder_at && siteTime(new Date(note.reminder_at)),
      modified: siteTime(),
    }),
  ),
  "frappe.client.get": reads({ doctype, name }, ({ me }, { name }) => named(me.notes, name)),
  "frappe.client.delete": writes({ doctype, name }, ({ me }, { name }) => {
    // `named` throws for an unknown note, so the index is never -1, which would remove the last
    // note.
    me.notes.splice(me.notes.indexOf(named(me.notes, name)), 1);
  }),

  "rilla.api.tasks.board": reads({ scope: z.literal("mine") }, caller =>
    Object.fromEntries(
      taskStatus.options.map(status => [
        status,
        tasksOf(caller).filter(task => task.status === status),
      ]),
    ),
  ),
  "rilla.api.tasks.move": writes(
    { name, status: taskStatus, sort_order: z.int().min(0) },
    (caller, move) => {
      const task = named(tasksOf(caller), move.name);
      // Makes room in the whole organisation's column, also among tasks of others. Moving to place
      // 1 in a column of 0, 1, 2 turns it into 0, 2, 3. If the moved task is shifted too, the
      // assignment below overwrites that.
      for (const other of caller.org.tasks) {
        if (other.status === move.status && other.sort_order >= move.sort_order) other.sort_order++;
      }
      return Object.assign(task, move, { modified: siteTime() });
    },
  ),
};
