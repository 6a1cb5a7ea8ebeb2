/*
 * Holds three dialogs of the drive's administration: one adds a person, one makes a group and one
 * asks for a number. Each keeps what is typed in local state, checks it or fills it in from the
 * shared drive state, and hands `FormDialog` a validity flag and the action that sends. The number
 * dialog serves four tasks through one table of texts, units and policy fields; the quota has no
 * policy field and goes to a group instead.
 */
import { useState } from "react";
import type { DriveRole } from "../../../../bridge/records/work.ts";
import { typedNumber } from "../../../../main/common/typed-numbers.ts";
import { Labelled, Select, TextField } from "../../../../ui/index.ts";
import { useText } from "../../common/index.ts";
import { FormDialog } from "../dialogs/frame.tsx";
import { dayMs, gigabyte, minuteMs } from "../formats.ts";
import { type NumberTask, useDrive } from "../state.tsx";
import { roleLabels } from "./directory.tsx";

/**
 * A blank text is the same as nothing, not even another blank, so an empty field is not reported
 * as taken. Otherwise case and outer spaces do not count: " An " and "an" are the same.
 */
const isSame = (a: string, b: string) =>
  !!a.trim() && a.trim().toLowerCase() === b.trim().toLowerCase();

export function DriveAddPersonDialog() {
  const t = useText();
  const { danhBa, themNguoi } = useDrive();
  const [name, setName] = useState("");
  const [email, setEmail] = useState("");
  const [vaiTro, setRole] = useState<DriveRole>("thanh-vien");
  const isTaken = danhBa?.nguoi.some(person => isSame(email, person.email));
  const roles = Object.entries(roleLabels).map(([value, key]) => ({
    value: value as DriveRole,
    label: t(key),
  }));
  return (
    <FormDialog
      title={t("drAddPerson")}
      action={t("drAddPerson")}
      isValid={!!name.trim() && !!email.trim() && !isTaken}
      onSend={() => themNguoi({ hoTen: name.trim(), email: email.trim(), vaiTro })}
    >
      <TextField
        data-autofocus
        label={t("drColFullName")}
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <TextField
        type="email"
        label={t("drColEmail")}
        error={isTaken ? t("drEmailTaken") : undefined}
        value={email}
        onChange={event => setEmail(event.target.value)}
      />
      <Labelled label={t("drColRole")}>
        <Select label={t("drColRole")} value={vaiTro} options={roles} onChange={setRole} />
      </Labelled>
      <p className="pane-note">{t("drAddPersonNote")}</p>
    </FormDialog>
  );
}

export function DriveNewGroupDialog() {
  const t = useText();
  const { danhBa, lapNhom } = useDrive();
  const [name, setName] = useState("");
  const isTaken = danhBa?.nhom.some(group => isSame(name, group.ten));
  return (
    <FormDialog
      title={t("drNewGroup")}
      action={t("drNewGroup")}
      isValid={!!name.trim() && !isTaken}
      onSend={() => lapNhom(name.trim())}
    >
      <TextField
        data-autofocus
        label={t("drColGroupName")}
        error={isTaken ? t("drGroupNameTaken") : undefined}
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <p className="pane-note">{t("drNewGroupNote")}</p>
    </FormDialog>
  );
}

/** `scale` is how many of the stored unit make one of the shown one. */
const tasks = {
  "han-muc": {
    title: "drColQuota",
    lead: "drQuotaPrompt",
    unit: "drUnitGb",
    scale: gigabyte,
    setting: undefined,
  },
  "so-ban": {
    title: "drPolKeepVersions",
    lead: "drPolKeepVersionsWhy",
    unit: "drUnitVersion",
    scale: 1,
    setting: "soBanToiDa",
  },
  "thung-rac": {
    title: "drPolTrash",
    lead: "drPolTrashWhy",
    unit: "drDays",
    scale: dayMs,
    setting: "thungRacGiuMs",
  },
  "khoa-mem": {
    title: "drPolLock",
    lead: "drPolLockWhy",
    unit: "drMinutes",
    scale: minuteMs,
    setting: "khoaMemHetMs",
  },
} as const;

/** Asks for a number of the policy, or for a group's quota, where 0 means none of its own. */
export function DriveNumberDialog({ task, groupId }: { task: NumberTask; groupId: string | null }) {
  const t = useText();
  const { ready, danhBa, datHanMuc, datChinhSach } = useDrive();
  const { title, lead, unit, scale, setting } = tasks[task];
  const group = danhBa?.nhom.find(({ id }) => id === groupId);
  // Stands in the stored unit. A group without a quota gives 0 here, which is also what is typed
  // to take a quota away.
  const stored = (setting ? ready?.chinhSach[setting] : group?.hanMuc) ?? 0;
  // This is taken once, when the dialog is first drawn, so a policy or directory that changes
  // later does not overwrite what is being typed.
  const [text, setText] = useState(String(Math.round(stored / scale)));
  // Text that gives no number becomes NaN, which fails the finite check below and so keeps the
  // form from being sent.
  const value = typedNumber(text) ?? Number.NaN;
  // A policy value is rounded to whole units before it is scaled, a quota only afterwards, so a
  // quota may be a fraction of the shown unit. With a scale of 1000, a typed 1.5 would be sent as
  // 2000 for a policy field but as 1500 for a quota. A quota that comes to 0 is sent as null.
  const save = () =>
    setting
      ? datChinhSach({ [setting]: Math.round(value) * scale })
      : datHanMuc(groupId ?? "", Math.round(value * scale) || null);
  // A policy field must be at least 1, so that rounding cannot bring it to 0. Only a quota may be
  // 0.
  return (
    <FormDialog
      title={t(title)}
      lead={t(lead, { ten: group?.ten ?? "" })}
      action={t("drSave")}
      isValid={Number.isFinite(value) && value >= (setting ? 1 : 0)}
      onSend={save}
    >
      <TextField
        data-autofocus
        inputMode="decimal"
        label={t(unit)}
        value={text}
        onChange={event => setText(event.target.value)}
      />
    </FormDialog>
  );
}
