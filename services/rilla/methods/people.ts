/*
 * Tells callers who they are and finds people in their organisation, and changes its settings and
 * groups. Settings and new groups are for administrators, while an existing group can also be
 * managed by its leader. Groups hold people by user name, so newcomers are checked against the
 * organisation before they are stored, and a leader who leaves the members loses the lead.
 */
import { z } from "zod";
import { type Caller, forbidden, invalid, named, reads, words, writes } from "../method.ts";
import { settingsFields } from "../records.ts";

const users = z.array(z.string().toLowerCase());
const group = z.string();

/** Who is who: the profile, the groups and the organisation's settings. */
export const people = {
  "rilla.api.me.me": reads({}, ({ org, me }) => ({
    user: me.user,
    full_name: me.full_name,
    employee: { name: `NV-${org.people.indexOf(me) + 1}` },
    roles: [me.role],
    settings: org.settings,
    groups: org.groups
      .filter(({ members }) => members.includes(me.user))
      .map(each => ({ ...each, is_leader: each.leader === me.user ? 1 : 0 })),
  })),
  "rilla.api.me.save_settings": writes(settingsFields, (caller, settings) => {
    requireAdmin(caller);
    // Replaced as a whole, not merged with the old settings.
    caller.org.settings = settings;
  }),
  "rilla.api.users.search": reads(
    { query: z.string(), limit: z.int().min(1) },
    ({ org }, { query, limit }) =>
      org.people
        .filter(({ user, full_name }) => `${user} ${full_name}`.includes(query))
        .slice(0, limit)
        .map(({ user, full_name }) => ({ user, full_name })),
  ),

  "rilla.api.groups.create": writes(
    { name: words(140), members: users },
    (caller, { name, members }) => {
      const { org, me } = requireAdmin(caller);
      // Groups are looked up by name, so a name can be given only once.
      if (org.groups.some(each => each.name === name)) throw invalid(`Đã có nhóm "${name}".`);
      // The creator leads the group and is its first member, also when the list leaves them out.
      org.groups.push({ name, leader: me.user, members: joined(caller, [me.user], members) });
    },
  ),
  "rilla.api.groups.update_members": writes(
    { group, add: users, remove: users },
    (caller, { group, add, remove }) => {
      const managed = managedGroup(caller, group);
      // Removal comes last, so a user in both lists ends up outside. A stranger in `add` throws
      // before the members are changed; one in `remove` has no effect.
      managed.members = joined(caller, managed.members, add).filter(user => !remove.includes(user));
      if (!managed.members.includes(managed.leader)) managed.leader = "";
    },
  ),
  "rilla.api.groups.set_leader": writes({ group, user: z.string() }, (caller, { group, user }) => {
    const managed = managedGroup(caller, group);
    if (!managed.members.includes(user)) throw invalid("Trưởng nhóm phải là thành viên của nhóm.");
    managed.leader = user;
  }),
};

function requireAdmin(caller: Caller): Caller {
  if (caller.me.role !== "Rilla Admin") throw forbidden("Chỉ quản trị viên được làm việc này.");
  return caller;
}

function managedGroup(caller: Caller, name: string) {
  const found = named(caller.org.groups, name);
  // The leader passes at once; anyone else has to be an administrator. An unknown group has been
  // refused before this.
  if (found.leader !== caller.me.user) requireAdmin(caller);
  return found;
}

function joined({ org }: Caller, members: string[], newcomers: string[]): string[] {
  // One stranger refuses the whole list, and the message names the first.
  const stranger = newcomers.find(id => !org.people.some(({ user }) => user === id));
  if (stranger !== undefined) throw invalid(`Tổ chức không có người dùng ${stranger}.`);
  // The set drops doubles and keeps the order: a, b joined by b, c gives a, b, c.
  return [...new Set([...members, ...newcomers])];
}
