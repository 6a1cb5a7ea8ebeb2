/*
 * Shows what the page has to tell as a list and lets the user act on a notice or dismiss it.
 * `NoticeLines` takes the current notices from `useNotices` and draws a `NoticeLine` for each;
 * closing one goes through `notices.clear`, as no copy is held here. The list element exists only
 * while something is told, so the ref handed to `useClearPlace` is null otherwise.
 */
import { useRef } from "react";
import { Button, IconButton, Notice } from "../../../../ui/index.ts";
import { notices, type PageNotice, useNotices } from "../notices.ts";
import { texts } from "../texts.ts";
import { useClearPlace } from "./clear-place.ts";

/** What the page has to tell. It lies over the document, which nothing that is told may move. */
export function NoticeLines() {
  const told = useNotices();
  const list = useRef<HTMLDivElement>(null);
  const isTold = told.length > 0;
  useClearPlace(list, told);
  return (
    <div className="notices-edge">
      {isTold && (
        <div ref={list} className="notices">
          {told.map(notice => (
            <NoticeLine key={notice.text} notice={notice} />
          ))}
        </div>
      )}
    </div>
  );
}

function NoticeLine({ notice }: { notice: PageNotice }) {
  const { action } = notice;
  // The keyboard stays in the document.
  const onMouseDown = (event: React.MouseEvent) => event.preventDefault();
  const close = (
    <>
      {action && (
        <Button small onMouseDown={onMouseDown} onClick={action.run}>
          {action.label}
        </Button>
      )}
      <IconButton
        small
        icon="close"
        label={texts.close}
        onMouseDown={onMouseDown}
        onClick={() => notices.clear(notice)}
      />
    </>
  );
  // A notice of kind "work" gets neither its action nor the close button.
  return (
    <Notice
      tone={notice.kind === "problem" ? "danger" : "accent"}
      action={notice.kind !== "work" && close}
    >
      {notice.text}
    </Notice>
  );
}
