import { memo, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from "react";
import type { ChatMessage } from "../../bridge/records/index.ts";
import { Spinner } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";
import { MessageView } from "./message-view.tsx";
import { followRows, moreRows, mostAtEnd, noRows, rowKeys } from "./shown-rows.ts";
import { StatusLine } from "./status-line.tsx";
import { ThreadMarkers } from "./thread-markers.tsx";
import { useOlderMessages } from "./use-older-messages.ts";
import { Welcome } from "./welcome.tsx";
import "./thread.css";

/** Below this many pixels from its end the thread is followed. */
const nearEnd = 48;
/** More rows are drawn before the reader gets to the first one. */
const nearStart = 1200;

/** The conversation, from the oldest message that is known to what Pirro is doing now. */
export function Timeline() {
  const { t } = useI18n();
  const messages = useAppValue(state => state.messages);
  // A turn that goes on in another thread says nothing here.
  const busy = useAppValue(({ status, streaming, parked }) =>
    Boolean(status || (streaming && !parked)),
  );
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const atEnd = useRef(true);
  const lastTop = useRef(0);

  // The row by which the view keeps its place while others are drawn before it.
  const anchor = useRef<{ row: Element; top: number }>(undefined);
  const holdPlace = useCallback(() => {
    const view = scroller.current;
    const row = view?.querySelector(".message-user") ?? view?.querySelector(".message");
    anchor.current = row ? { row, top: row.getBoundingClientRect().top } : undefined;
  }, []);
  const loading = useOlderMessages(scroller, holdPlace);
  const requestId = useAppValue(state => state.requestId);

  const isEmpty = messages.length === 0;
  const scrollToEnd = useCallback(() => {
    const view = scroller.current;
    if (!view) return;
    // The welcome is read from its beginning.
    view.scrollTop = isEmpty ? 0 : view.scrollHeight;
    lastTop.current = view.scrollTop;
  }, [isEmpty]);

  const [rows, setRows] = useState(noRows);
  const shown = followRows(rows, messages, atEnd.current);
  if (shown !== rows) setRows(shown);
  if (shown.thread !== rows.thread) atEnd.current = true;
  const { thread, from } = shown;

  const drawMoreRows = () => {
    const view = scroller.current;
    if (!view || !from || view.scrollTop > nearStart) return;
    holdPlace();
    setRows(moreRows(shown));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when other rows are drawn
  useLayoutEffect(() => {
    const view = scroller.current;
    if (!view) return;
    if (anchor.current) {
      const { row, top } = anchor.current;
      anchor.current = undefined;
      view.scrollTop += row.getBoundingClientRect().top - top;
    } else if (atEnd.current) {
      scrollToEnd();
    }
    // A view that is not on the screen has no height, and would never be full.
    if (messages.length - from < mostAtEnd) drawMoreRows();
  }, [thread, from]);

  // Whoever asks wants to see the answer, wherever he was reading.
  useLayoutEffect(() => {
    if (!requestId) return;
    atEnd.current = true;
    scrollToEnd();
  }, [requestId, scrollToEnd]);

  useLayoutEffect(() => {
    const view = scroller.current;
    if (!view || !content.current) return;
    const follow = new ResizeObserver(() => {
      if (atEnd.current) scrollToEnd();
    });
    follow.observe(content.current);
    follow.observe(view);
    return () => follow.disconnect();
  }, [scrollToEnd]);

  const onScroll = () => {
    const view = scroller.current;
    if (!view) return;
    const { scrollHeight, scrollTop, clientHeight } = view;
    if (scrollHeight - scrollTop - clientHeight < nearEnd) atEnd.current = true;
    // An answer that grows moves the end away: only the reader leaves it.
    else if (scrollTop < lastTop.current) atEnd.current = false;
    lastTop.current = scrollTop;
    drawMoreRows();
  };

  const keys = rowKeys(messages, from);
  const lastQuestion = messages.findLastIndex(({ role }) => role === "user");
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
    <div className="thread scroll" ref={scroller} tabIndex={0} onScroll={onScroll}>
      <div className="thread-column" ref={content}>
        {loading && <Spinner label={t("loading")} />}
        {isEmpty ? (
          <Welcome />
        ) : (
          messages
            .slice(from)
            .map((message, index) => (
              <Row
                key={keys[index]}
                previous={messages[from + index - 1]}
                message={message}
                isCurrent={from + index > lastQuestion}
              />
            ))
        )}
        {!isEmpty && busy && <StatusLine />}
      </div>
    </div>
  );
}

const Row = memo(function Row({
  previous,
  message,
  isCurrent,
}: {
  previous?: ChatMessage;
  message: ChatMessage;
  isCurrent: boolean;
}): ReactNode {
  const log = message.meta?.dich_vu;
  return (
    <>
      <ThreadMarkers previous={previous} message={message} />
      {log ? (
        <p className="service-line" title={log}>
          ⚙ {log}
        </p>
      ) : (
        <MessageView message={message} isCurrent={isCurrent} />
      )}
    </>
  );
});
