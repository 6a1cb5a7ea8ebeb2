import { lazy, type RefObject, Suspense, useEffect, useRef, useState } from "react";
import type { ChatMessage } from "../../bridge/records/index.ts";
import { useAppValue } from "../store/index.ts";
import { CopyButton, DislikeButton } from "./answer-actions.tsx";
import { AsWritten } from "./as-written.tsx";
import { AttachmentList } from "./attachments.tsx";
import { ChartView } from "./chart-view.tsx";
import { TableView } from "./table-view.tsx";
import "./answer.css";

// The parser of answers is not needed until there is one.
const loadAnswerMarkdown = () => import("./answer-markdown.tsx");
const AnswerMarkdown = lazy(loadAnswerMarkdown);

/** Has the parser of answers at hand before the first one arrives. */
export const prepareAnswers = () => void loadAnswerMarkdown();

/** One message of the thread. `isCurrent`: it belongs to the last question. */
export function MessageView({ message, isCurrent }: { message: ChatMessage; isCurrent: boolean }) {
  if (message.role === "user") return <Question message={message} />;
  return (
    <AsWritten text={message.content}>
      <Answer message={message} isCurrent={isCurrent} />
    </AsWritten>
  );
}

function Question({ message: { content, attachments } }: { message: ChatMessage }) {
  return (
    <div className="message message-user">
      <AttachmentList attachments={attachments} />
      {content && <p className="bubble">{content}</p>}
    </div>
  );
}

function Answer({ message, isCurrent }: { message: ChatMessage; isCurrent: boolean }) {
  const { id, content, citations, tables, charts } = message;
  const text = useRef<HTMLDivElement>(null);
  // An answer that broke off keeps the id of one that is being written.
  const writing = useAppValue(state => state.streaming) && isCurrent && id.startsWith("a_live");
  const spoken = useSpoken(text, writing);
  return (
    <div className="message message-answer">
      {(writing || spoken) && (
        <p role="status" className="spoken">
          {spoken}
        </p>
      )}
      <div className="answer">
        <div className="answer-text" ref={text}>
          <Suspense fallback={<p className="answer-plain">{content}</p>}>
            <AnswerMarkdown text={content} citations={citations} />
          </Suspense>
        </div>
        {tables.map((table, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: tables are only added at the end
          <TableView key={index} table={table} />
        ))}
        {charts.map((chart, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: charts are only added at the end
          <ChartView key={index} chart={chart} />
        ))}
        {content && !writing && (
          <div className="answer-actions">
            <CopyButton text={content} tables={tables} shown={text} />
            <DislikeButton message={message} />
          </div>
        )}
      </div>
    </div>
  );
}

/** What a screen reader says of an answer: all of it, once it has been written. Its pieces would break in on each other. */
function useSpoken(text: RefObject<HTMLElement | null>, writing: boolean): string {
  const wasWriting = useRef(writing);
  const [spoken, setSpoken] = useState("");
  useEffect(() => {
    // biome-ignore lint/performance/useDomNodeTextContent: parts paragraphs and cells, as a reader has to
    if (wasWriting.current && !writing) setSpoken(text.current?.innerText ?? "");
    wasWriting.current = writing;
  }, [text, writing]);
  return spoken;
}
