import { useState } from "react";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { Badge, Button, Icon, Select } from "../../../ui/index.ts";
import { Form, useBusy, useText } from "../common/index.ts";
import type { RillaNote, RillaPost, RillaTask } from "./records.ts";
import type { Channel } from "./site.ts";
import { useRilla } from "./state.tsx";
import { priorityTones } from "./tasks.ts";
import { timeOfDay } from "./times.ts";

export function PriorityBadge({ priority }: Pick<RillaTask, "priority">) {
  const t = useText();
  return <Badge tone={priorityTones[priority]}>{t(`rillaPriority${priority}`)}</Badge>;
}

/** A line to type and its button. The text stays until `onSend` says that it has arrived. */
export function SendLine(props: {
  label: string;
  action: string;
  isMain?: boolean;
  onSend: (text: string) => Promise<boolean>;
}) {
  const [text, setText] = useState("");
  const [busy, run] = useBusy();
  async function send() {
    if (!text.trim() || !(await props.onSend(text.trim()))) return;
    // What was typed meanwhile belongs to the next one.
    setText(now => (now.startsWith(text) ? now.slice(text.length) : now));
  }
  return (
    <Form className="pane-row" onSend={() => run(send)}>
      <input
        className="input pane-grow"
        aria-label={props.label}
        placeholder={props.label}
        value={text}
        onChange={event => setText(event.target.value)}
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

/** Where posts of a kind are listed. */
interface PostList {
  readonly known: readonly RillaPost[] | undefined;
  load(): Promise<readonly RillaPost[]>;
}

/**
 * Posts something and reads its list again; tells whether it arrived, and keeps the reason when it did not. When only
 * the answer is lost, the list has the post: sent once more, it would stand there twice.
 */
export function usePosting(reload: () => Promise<unknown>, list?: PostList) {
  const { currentUserId } = useRilla();
  const [failure, setFailure] = useState<string>();

  async function isListed(content: string): Promise<boolean> {
    if (!list?.known) return false;
    const known = new Set(list.known.map(({ name }) => name));
    const posts = await list.load().catch(() => []);
    return posts.some(
      post => !known.has(post.name) && post.owner === currentUserId && post.content === content,
    );
  }

  async function post(call: () => Promise<unknown>, content = ""): Promise<boolean> {
    setFailure(undefined);
    const reason = await call().then(() => undefined, errorMessage);
    setFailure(reason);
    const hasArrived = reason === undefined || (await isListed(content));
    if (hasArrived) setFailure(undefined);
    await reload();
    return hasArrived;
  }
  return { failure, post };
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
