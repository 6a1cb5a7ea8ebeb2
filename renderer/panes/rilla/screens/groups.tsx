/*
 * Shows each group with its leader and members, and lets those with the right create groups, add
 * or remove members and name a leader. The screen decides per group who may manage it and passes
 * that down; the cards only show or hide their controls by it. All changes go through actions of
 * the shared Rilla state, from which the groups also come.
 */
import { Badge, Button, Empty } from "../../../../ui/index.ts";
import { Card, useText } from "../../common/index.ts";
import { SendLine } from "../pieces.tsx";
import type { RillaGroup } from "../records.ts";
import { useRilla } from "../state.tsx";

/** The user's groups. Where the site names no roles, the user may try and the site decides. */
export function GroupsScreen() {
  const t = useText();
  const { groups, roles, canManageGroups, currentUserId, createGroup } = useRilla();
  // No roles at all is not the same as lacking the right ones: a user with only other roles does
  // not get the line for a new group, while one with an empty list does.
  const hasNoRoles = roles.length === 0;
  // A card can be managed by the group's leader as the site flags them, or by a manager of groups.
  // With no roles named, it is enough that the group's leader field holds the user's own id.
  return (
    <>
      {(canManageGroups || hasNoRoles) && (
        <SendLine
          form="group"
          isMain
          label={t("rillaGroupNamePlaceholder")}
          action={t("rillaGroupCreate")}
          onSend={createGroup}
        />
      )}
      {groups.length === 0 && <Empty icon="people">{t("rillaNoData")}</Empty>}
      <div className="pane-columns">
        {groups.map(group => (
          <GroupCard
            key={group.name}
            group={group}
            mayManage={
              group.is_leader || canManageGroups || (hasNoRoles && group.leader === currentUserId)
            }
          />
        ))}
      </div>
    </>
  );
}

function GroupCard({ group, mayManage }: { group: RillaGroup; mayManage: boolean }) {
  const t = useText();
  const { userName, setGroupLeader, updateGroupMembers } = useRilla();
  // The name serves as title, as key and as the id that each action is called with, so it must be
  // unique among the groups.
  const { name, leader } = group;
  // updateGroupMembers takes those to add before those to remove, so each call here leaves one of
  // the two lists empty. The present leader gets no button to be made leader again.
  return (
    <Card
      title={name}
      tools={group.is_leader && <Badge tone="accent">{t("rillaYouAreLeader")}</Badge>}
    >
      <p>
        {t("rillaGroupLeader")}: {leader ? userName(leader) : t("rillaGroupNoLeader")}
      </p>
      <h3 className="pane-note">{t("rillaGroupMembers")}</h3>
      <ul className="pane-list">
        {group.members.map(member => (
          <li key={member} className="pane-row">
            <span className="pane-grow pane-line">{userName(member)}</span>
            {mayManage && member !== leader && (
              <Button small onClick={() => setGroupLeader(name, member)}>
                {t("rillaGroupSetLeader")}
              </Button>
            )}
            {mayManage && (
              <Button small look="danger" onClick={() => updateGroupMembers(name, [], [member])}>
                {t("rillaGroupRemoveMember")}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {mayManage && (
        <SendLine
          form={`member ${name}`}
          label={t("rillaGroupAddMember")}
          action={t("rillaChecklistAddBtn")}
          onSend={user => updateGroupMembers(name, [user], [])}
        />
      )}
    </Card>
  );
}
