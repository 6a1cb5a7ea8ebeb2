/*
 * Lists a channel's forum topics, starts new ones, and shows an open topic with its replies and a
 * line to answer. Which topic is open lies in the shared Rilla state, so picking one or going back
 * swaps the two views. Each view reads its list with useRead and sends through usePosting, which
 * is given the list already shown, a way to load it afresh and a reload. Typed text is kept under
 * a form name made from the channel or the topic, so drafts do not mix.
 */
import { useCallback, useState } from "react";
import { Button, Empty } from "../../../../ui/index.ts";
import { Form, Loading, Problem, useBusy, useRead, useText, useTyped } from "../../common/index.ts";
import { ChannelChoice, SendLine, useChannel, usePosting } from "../pieces.tsx";
import type { ForumTopic } from "../records.ts";
import type { Channel } from "../site.ts";
import { useRilla } from "../state.tsx";
import { dayText } from "../times.ts";
import { Posts } from "./posts.tsx";

/**
 * Bounds the title's input by maxLength, so the browser stops further typing at 140 characters.
 */
const longestTitle = 140;

/** The topics of one channel, or the one that is open. */
export function ForumScreen() {
  const { forumDeDangMo } = useRilla();
  // Held here and not in Topics, which goes away while a topic is open, so the chosen channel is
  // still there on the way back.
  const [channel, setChannel] = useChannel();
  return forumDeDangMo ? (
    <Topic topic={forumDeDangMo} />
  ) : (
    <Topics channel={channel} onChannel={setChannel} />
  );
}

function Topics({
  channel,
  onChannel,
}: {
  channel: Channel;
  onChannel: (channel: Channel) => void;
}) {
  const t = useText();
  const { site, userName, openForumTopic } = useRilla();
  // The loader stays the same function until the site or the channel changes, so an ordinary
  // render does not hand useRead a new one.
  const { current, error, loading, reload } = useRead(
    useCallback(() => site.loadForumTopics(channel), [site, channel]),
  );
  // Also the key of NewTopic, so a change of channel builds the form anew with that channel's own
  // text. Without a channel the name is just "forum ".
  const form = `forum ${channel ?? ""}`;
  const { failure, post } = usePosting(form, t("rillaTabForum"), {
    known: current?.map(asPost),
    // Mapped like `known`, so that the list from before and the one loaded afresh can be compared
    // in the same form.
    load: async () => (await site.loadForumTopics(channel)).map(asPost),
    reload,
  });
  const [isWriting, setWriting] = useState(false);
  // The title goes first because a topic stands in the list by its title. The content is not in
  // that list, so the last argument carries both: as JSON, ["a", "b c"] and ["a b", "c"] stay
  // different, which plain joining would not ensure.
  async function create(title: string, content: string) {
    const isPosted = await post(
      title,
      () => site.createForumTopic(channel, title, content),
      JSON.stringify([title, content]),
    );
    // After a failure the form stays open with its text. The result goes on to NewTopic, which
    // clears the text only on success.
    if (isPosted) setWriting(false);
    return isPosted;
  }
  return (
    <>
      <div className="pane-row">
        <ChannelChoice channel={channel} onChange={onChannel} />
        <Button icon="refresh" onClick={reload}>
          {t("rillaRefresh")}
        </Button>
        <Button
          icon={isWriting ? "close" : "plus"}
          aria-expanded={isWriting}
          onClick={() => setWriting(!isWriting)}
        >
          {t(isWriting ? "rillaForumCancel" : "rillaForumNewTopic")}
        </Button>
      </div>
      {isWriting && <NewTopic key={form} form={form} onCreate={create} />}
      <Problem text={failure ?? error} />
      {!current && loading && <Loading />}
      {current?.length === 0 && <Empty icon="chat">{t("rillaForumEmpty")}</Empty>}
      <div className="pane-list">
        {current?.map(topic => (
          <button
            key={topic.name}
            type="button"
            className="pane-item rilla-topic"
            onClick={() => openForumTopic(topic)}
          >
            <strong>{topic.tieuDe}</strong>
            <span className="pane-note">
              {userName(topic.owner)} · {t("rillaForumPostsUnit", { n: topic.soBai })} ·{" "}
              {dayText(topic.hoatDongCuoi)}
            </span>
          </button>
        ))}
      </div>
    </>
  );
}

/** A topic stands in its list under its title. */
const asPost = ({ name, owner, tieuDe }: ForumTopic) => ({ name, owner, content: tieuDe });

/**
 * One object for all renders, outside the component, so that useTyped gets the same start value
 * each time.
 */
const blank = { title: "", content: "" };

function NewTopic({
  form,
  onCreate,
}: {
  form: string;
  onCreate: (title: string, content: string) => Promise<boolean>;
}) {
  const t = useText();
  const [{ title, content }, change, clear] = useTyped(form, blank);
  const [busy, run] = useBusy();
  async function create() {
    // The site gets trimmed text, but clear gets the fields as they stood when the send began,
    // since the trimmed copies may differ from what the form holds.
    if (await onCreate(title.trim(), content.trim())) clear({ title, content });
  }
  return (
    <Form className="pane-card" onSend={() => run(create)}>
      <input
        className="input"
        maxLength={longestTitle}
        aria-label={t("rillaForumTopicTitle")}
        placeholder={t("rillaForumTopicTitle")}
        value={title}
        onChange={event => change({ title: event.target.value })}
      />
      <textarea
        className="input"
        rows={3}
        aria-label={t("rillaForumTopicContent")}
        placeholder={t("rillaForumTopicContent")}
        value={content}
        onChange={event => change({ content: event.target.value })}
      />
      <div className="pane-row">
        <span className="pane-note pane-grow">{t("rillaForumCreateHint")}</span>
        <Button
          type="submit"
          look="primary"
          disabled={!title.trim() || !content.trim()}
          aria-disabled={busy}
        >
          {t("rillaForumCreate")}
        </Button>
      </div>
    </Form>
  );
}

/**
 * Title, owner and time come from the list's entry as it was when the topic was opened; only the
 * posts are read here.
 */
function Topic({ topic: { name, tieuDe, owner, taoLuc } }: { topic: ForumTopic }) {
  const t = useText();
  const { site, userName, openForumTopic } = useRilla();
  const { current, error, loading, reload } = useRead(
    useCallback(() => site.loadForumPosts(name), [site, name]),
  );
  // The topic's name and not its title, so two topics with the same title keep separate drafts.
  const form = `topic ${name}`;
  // The posts already have the shape that usePosting takes, so unlike the topics they need no
  // mapping.
  const { failure, post } = usePosting(form, tieuDe, {
    known: current,
    load: () => site.loadForumPosts(name),
    reload,
  });
  // A failed send is shown before a failed read, and then without a retry, because reload would
  // only read the posts again and not send the text. After a failed read the retry is offered.
  return (
    <>
      <header className="rilla-topic-head">
        {/* The topic's own button, which had the focus, is gone. */}
        <Button autoFocus small look="quiet" onClick={() => openForumTopic(undefined)}>
          {t("rillaForumBack")}
        </Button>
        <h2>{tieuDe}</h2>
        <p className="pane-note">
          {t("rillaForumStartedBy")} {userName(owner)} · {dayText(taoLuc)}
        </p>
      </header>
      <Problem text={failure ?? error} onRetry={failure ? undefined : reload} />
      <Posts
        label={tieuDe}
        posts={current}
        isLoading={loading}
        emptyText={t("rillaForumNoPosts")}
        timeText={dayText}
      />
      <SendLine
        form={form}
        isMain
        label={t("rillaForumReplyPlaceholder")}
        action={t("rillaForumReplyBtn")}
        onSend={text => post(text, () => site.replyForumTopic(name, text))}
      />
    </>
  );
}
