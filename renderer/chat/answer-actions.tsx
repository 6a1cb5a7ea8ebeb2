/*
 * Draws two buttons for an answer, with a small state of their own that picks label and icon.
 * Copying is done on the spot and its mark goes out after a while; reporting waits for the main
 * process and ends in a stage that stays until the next click.
 */
import { type RefObject, useEffect, useState } from "react";
import type { ChatMessage, ChatTable } from "../../bridge/records/index.ts";
import { Icon } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { type MessageKey, useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { copyAnswer } from "./copy-answer.ts";

/** Takes an answer to the clipboard: formatted for documents, and as it was written for plain text. */
export function CopyButton({
  text,
  tables,
  shown,
}: {
  text: string;
  tables: readonly ChatTable[];
  shown: RefObject<HTMLElement | null>;
}) {
  const { t } = useI18n();
  const [copied, setCopied] = useState(false);
  // The check mark lasts 2000 ms from the first copy that worked: copying again meanwhile sets
  // true once more, which starts no new timer. The cleanup stops the timer when the button is
  // removed.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), 2000);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = () => setCopied(copyAnswer(text, shown.current, tables));
  const label = t(copied ? "copied" : "copyAnswer");
  return (
    <button
      type="button"
      className="icon-button icon-button-small"
      aria-label={label}
      title={label}
      onClick={copy}
    >
      <Icon name={copied ? "check" : "copy"} size={16} />
    </button>
  );
}

/**
 * The keys are the stages of DislikeButton and type its state, so a new stage needs a message here
 * before it compiles.
 */
const labels = {
  idle: "dislikeAnswer",
  sending: "feedbackSending",
  sent: "feedbackSent",
  failed: "feedbackFailed",
} satisfies Record<string, MessageKey>;

/** Reports an answer, with the thread around it, to those who look after Pirro. */
export function DislikeButton({ message }: { message: ChatMessage }) {
  const { t } = useI18n();
  const store = useAppStore();
  const [stage, setStage] = useState<keyof typeof labels>("idle");
  const send = async () => {
    setStage("sending");
    // Read at the click, so that the report holds the thread as it stands then.
    const { activeId, messages, attachments, sources, model, route } = store.state();
    const reply = await tavri()
      ?.pirro.feedback({
        conversation_id: activeId ?? null,
        message_id: message.id,
        snapshot: { messages, attachments, sources, model, route },
      })
      .catch(() => undefined);
    // A rejected call, a refusal and a page outside the application end alike as failed, which
    // leaves the button free for another try; sent locks it.
    setStage(reply?.ok ? "sent" : "failed");
  };
  const label = t(labels[stage]);
  return (
    <button
      type="button"
      className="icon-button icon-button-small dislike"
      data-stage={stage}
      aria-label={label}
      title={label}
      disabled={stage === "sending" || stage === "sent"}
      onClick={send}
    >
      {stage === "sending" ? (
        <span className="spinner" />
      ) : (
        <Icon name={stage === "sent" ? "check" : "dislike"} size={16} />
      )}
    </button>
  );
}
