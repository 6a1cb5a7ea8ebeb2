/*
 * Shows one channel's messages with a line to send another, and reads them again 20 seconds after
 * each read has ended. The channel decides both the loader and the form's name, so a change of
 * channel brings its own messages and its own draft. Sending goes through usePosting, which gets
 * the messages in the order they were loaded, while the page shows them reversed.
 */
import { useCallback, useEffect } from "react";
import { Button } from "../../../../ui/index.ts";
import { Problem, useRead, useText } from "../../common/index.ts";
import { ChannelChoice, SendLine, useChannel, usePosting } from "../pieces.tsx";
import { useRilla } from "../state.tsx";
import { timeOfDay } from "../times.ts";
import { Posts } from "./posts.tsx";

const refreshMs = 20_000;

/** The chat of one channel, read again at intervals while it is shown. */
export function MessagesScreen() {
  const t = useText();
  const { site } = useRilla();
  const [channel, setChannel] = useChannel();
  const { current, error, loading, reload } = useRead(
    useCallback(() => site.loadMessages(channel), [site, channel]),
  );
  const form = `messages ${channel ?? ""}`;
  const { failure, post } = usePosting(form, t("rillaTabMessages"), {
    known: current,
    load: () => site.loadMessages(channel),
    reload,
  });
  // A timeout set after each read, not an interval, so reads do not pile up on a slow site: one
  // that takes 5 seconds puts the next 25 seconds after its own start. Leaving the screen clears
  // the timer.
  useEffect(() => {
    if (loading) return;
    const timer = setTimeout(reload, refreshMs);
    return () => clearTimeout(timer);
  }, [loading, reload]);

  // toReversed makes a copy, so `current` keeps its order for usePosting. The key on SendLine
  // builds it anew for each channel.
  return (
    <>
      <div className="pane-row">
        <ChannelChoice channel={channel} onChange={setChannel} />
        <Button icon="refresh" onClick={reload}>
          {t("rillaRefresh")}
        </Button>
      </div>
      <Problem text={failure ?? error} />
      <Posts
        label={t("rillaTabMessages")}
        posts={current?.toReversed()}
        isLoading={loading}
        emptyText={t("rillaMessagesEmpty")}
        timeText={timeOfDay}
      />
      <SendLine
        key={form}
        form={form}
        isMain
        label={t("rillaMessagesPlaceholder")}
        action={t("send")}
        onSend={text => post(text, () => site.sendMessage(channel, text))}
      />
    </>
  );
}
