import { useEffect, useRef, useState } from "react";
import { Badge, Button, Icon, Select } from "../../../ui/index.ts";
import { tavri } from "../../bridge.ts";
import { useAppStore } from "../../store/index.ts";
import {
  Form,
  isStillSignedIn,
  type Sending,
  sendOnce,
  useBusy,
  useText,
  useTyped,
} from "../common/index.ts";
import type { RillaNote, RillaPost, RillaTask } from "./records.ts";
import type { Channel } from "./site.ts";
import { useRilla } from "./state.tsx";
import { priorityTones } from "./tasks.ts";
import { timeOfDay } from "./times.ts";

export function PriorityBadge({ priority }: Pick<RillaTask, "priority">) {
  const t = useText();
  return <Badge tone={priorityTones[priority]}>{t(`rillaPriority${priority}`)}</Badge>;
}

/** A line to type and its button. The text stays until `onSend` says that it has arrived; it belongs to the line's `form`. */
export function SendLine(props: {
  form: string;
  label: string;
  action: string;
  isMain?: boolean;
  onSend: (text: string) => Promise<boolean>;
}) {
  const [{ text }, change] = useTyped(props.form, { text: "" });
  const [busy, run] = useBusy();
  async function send() {
    if (!text.trim() || !(await props.onSend(text.trim()))) return;
    // What was typed meanwhile belongs to the next one.
    change(({ text: now }) => ({ text: now.startsWith(text) ? now.slice(text.length) : now }));
  }
  return (
    <Form className="pane-row" onSend={() => run(send)}>
      <input
        className="input pane-grow"
        aria-label={props.label}
        placeholder={props.label}
        value={text}
        onChange={event => change({ text: event.target.value })}
      />
      <Button
        type="submit"
        look={props.isMain ? "primary" : undefined}
        aria-disabled={busy || !text.trim()}
      >
        {props.action}
      </Button>
    </Form>
  );
}

type Post = Pick<RillaPost, "name" | "owner" | "content">;

/**
 * Posts what the form of this name holds and reads its list again; tells whether it arrived, and keeps the reason when it
 * did not. `title`: what the user is told of, who may be elsewhere by then.
 */
export function usePosting(
  form: string,
  title: string,
  { reload, ...list }: Pick<Sending<Post>, "known" | "load"> & { reload(): Promise<unknown> },
) {
  const { currentUserId } = useRilla();
  const store = useAppStore();
  const [failed, setFailed] = useState<{ form: string; reason: string }>();
  const shown = useRef<string>(undefined);
  useEffect(() => {
    shown.current = form;
    return () => {
      shown.current = undefined;
    };
  }, [form]);

  /** `thing`: all that is sent, where the list shows less. */
  async function post(
    content: string,
    send: () => Promise<unknown>,
    thing = content,
  ): Promise<boolean> {
    const isIt = (post: Post) => post.owner === currentUserId && post.content === content;
    const onFailure = (reason: string) => setFailed({ form, reason });
    const isHers = isStillSignedIn(store);
    setFailed(undefined);
    const reason = await sendOnce(store, form, { thing, isIt, send, onFailure, ...list });
    setFailed(reason === undefined ? undefined : { form, reason });
    if (reason !== undefined && shown.current !== form && isHers())
      void tavri()?.toast(title, reason);
    await reload();
    return reason === undefined;
  }
  return { failure: failed?.form === form ? failed.reason : undefined, post };
}

/** The channel that a screen shows: the user's choice while it exists, else the first group's or the organisation's. */
export function useChannel(): [Channel, (channel: Channel) => void] {
  const { groups } = useRilla();
  const [chosen, choose] = useState<Channel>();
  const channels = [...groups.map(({ name }) => name), null];
  return [
    chosen !== undefined && channels.includes(chosen) ? chosen : (channels[0] ?? null),
    choose,
  ];
}

export function ChannelChoice({
  channel,
  onChange,
}: {
  channel: Channel;
  onChange: (channel: Channel) => void;
}) {
  const t = useText();
  const { groups } = useRilla();
  const options = [
    ...groups.map(({ name }) => ({ value: name, label: name })),
    { value: "", label: t("rillaMessagesOrgChannel") },
  ];
  return (
    <>
      <span className="field-label" aria-hidden="true">
        {t("rillaMessagesChannelLabel")}
      </span>
      <Select
        className="pane-grow"
        label={t("rillaMessagesChannelLabel")}
        value={channel ?? ""}
        options={options}
        onChange={name => onChange(name || null)}
      />
    </>
  );
}

/** Whether a note is pinned, and when it reminds. */
export function NoteMarks({ note }: { note: RillaNote }) {
  const t = useText();
  return (
    <span className="rilla-marks">
      {note.pinned && (
        <>
          <Icon name="pin" size={16} />
          <span className="spoken">{t("rillaOverviewNotesPinned")}</span>
        </>
      )}
      {note.reminder_at && (
        <>
          <Icon name="bell" size={16} />
          <span className="spoken">{t("rillaReminder")}</span>
          {timeOfDay(note.reminder_at)}
        </>
      )}
    </span>
  );
}
