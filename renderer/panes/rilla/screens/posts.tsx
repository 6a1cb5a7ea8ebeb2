import { useLayoutEffect, useRef } from "react";
import { classNames, Empty } from "../../../../ui/index.ts";
import { Loading } from "../../common/index.ts";
import type { RillaPost } from "../records.ts";
import { useRilla } from "../state.tsx";
import { dayText } from "../times.ts";

interface PostsProps {
  label: string;
  /** Oldest first; undefined until they have come. */
  posts: readonly RillaPost[] | undefined;
  isLoading: boolean;
  emptyText: string;
  timeText: (time: string) => string;
}

/** A conversation. It goes to its end when a new post has come, and else keeps the reader's place. */
export function Posts({ label, posts, isLoading, emptyText, timeText }: PostsProps) {
  const { currentUserId, userName } = useRilla();
  const ref = useRef<HTMLDivElement>(null);
  const newest = posts?.at(-1)?.name;
  useLayoutEffect(() => {
    if (newest !== undefined) ref.current?.scrollTo({ top: ref.current.scrollHeight });
  }, [newest]);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
    <div ref={ref} role="log" aria-label={label} tabIndex={0} className="rilla-posts scroll">
      {!posts && isLoading && <Loading />}
      {posts?.length === 0 && <Empty icon="chat">{emptyText}</Empty>}
      {posts?.map(({ name, owner, creation, content }) => (
        <article
          key={name}
          className={classNames("rilla-post", owner === currentUserId && "rilla-post-own")}
        >
          <strong>{userName(owner)}</strong>{" "}
          <time className="pane-note" dateTime={creation} title={dayText(creation)}>
            {timeText(creation)}
          </time>
          <p>{content}</p>
        </article>
      ))}
    </div>
  );
}
