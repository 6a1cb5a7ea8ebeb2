import { useCallback, useState } from "react";
import { Button, Empty } from "../../../../ui/index.ts";
import { Form, Loading, Problem, useBusy, useRead, useText } from "../../common/index.ts";
import { ChannelChoice, SendLine, useChannel, usePosting } from "../pieces.tsx";
import type { ForumTopic } from "../records.ts";
import {
  type Channel,
  createForumTopic,
  loadForumPosts,
  loadForumTopics,
  replyForumTopic,
} from "../site.ts";
import { useRilla } from "../state.tsx";
import { dayText } from "../times.ts";
import { Posts } from "./posts.tsx";

const longestTitle = 140;

/** The topics of one channel, or the one that is open. */
export function ForumScreen() {
  const { forumDeDangMo } = useRilla();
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
  const { userName, openForumTopic } = useRilla();
  const { current, error, loading, reload } = useRead(
    useCallback(() => loadForumTopics(channel), [channel]),
  );
  const { failure, post } = usePosting(reload);
  const [isWriting, setWriting] = useState(false);
  async function create(title: string, content: string) {
    if (await post(() => createForumTopic(channel, title, content))) setWriting(false);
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
      {isWriting && <NewTopic onCreate={create} />}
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

function NewTopic({ onCreate }: { onCreate: (title: string, content: string) => Promise<void> }) {
  const t = useText();
  const [title, setTitle] = useState("");
  const [content, setContent] = useState("");
  const [busy, run] = useBusy();
  return (
    <Form className="pane-card" onSend={() => run(() => onCreate(title.trim(), content.trim()))}>
      <input
        className="input"
        maxLength={longestTitle}
        aria-label={t("rillaForumTopicTitle")}
        placeholder={t("rillaForumTopicTitle")}
        value={title}
        onChange={event => setTitle(event.target.value)}
      />
      <textarea
        className="input"
        rows={3}
        aria-label={t("rillaForumTopicContent")}
        placeholder={t("rillaForumTopicContent")}
        value={content}
        onChange={event => setContent(event.target.value)}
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

function Topic({ topic: { name, tieuDe, owner, taoLuc } }: { topic: ForumTopic }) {
  const t = useText();
  const { userName, openForumTopic } = useRilla();
  const { current, error, loading, reload } = useRead(
    useCallback(() => loadForumPosts(name), [name]),
  );
  const { failure, post } = usePosting(reload, {
    known: current,
    load: () => loadForumPosts(name),
  });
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
        isMain
        label={t("rillaForumReplyPlaceholder")}
        action={t("rillaForumReplyBtn")}
        onSend={text => post(() => replyForumTopic(name, text), text)}
      />
    </>
  );
}
