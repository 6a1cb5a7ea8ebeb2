/*
 * Draws the form in which a message is written and ties it to the store, which holds the draft,
 * the attachments and the chosen model. Picked files and pasted pictures both end in `take`, which
 * attaches what was accepted and lists what was rejected. That list is local state, emptied when a
 * send, a pick or a paste handled here begins. A paste that mixes words and pictures goes through
 * the `copied` module, which is loaded on its own after the start.
 */
import {
  type ClipboardEvent,
  type FormEvent,
  type KeyboardEvent,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import type { AttachmentPick } from "../../bridge/records/index.ts";
import { Icon, IconButton, MenuButton, MenuItem, Notice } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { useDocTabs } from "../documents/use-doc-tabs.ts";
import { fillPlaceholder, type MessageKey, useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { longestMessage, mostAttachments } from "../store/schemas.ts";
import { Chip } from "./attachments.tsx";
import { canSend, sendMessage, stopTurn } from "./turn.ts";
import { useOpenTopic } from "./use-open-topic.ts";
import "./composer.css";

/**
 * The order matters: `ModelMenu` falls back to the first entry.
 */
const models = [
  { alias: "pirro", label: "modelPirro" },
  { alias: "pirro-pro", label: "modelPro" },
] as const satisfies { alias: string; label: MessageKey }[];

/**
 * The image types that a paste of bare pictures may attach, each with the ending handed to
 * `addPastedImage`.
 */
const pastedKinds: Record<string, string> = {
  "image/png": "png",
  "image/jpeg": "jpg",
  "image/gif": "gif",
  "image/webp": "webp",
};

/** Loaded soon after the start: a paste cannot wait for it. */
let copied: typeof import("../../resources/modules/common/copied/question.ts") | undefined;
void import("../../resources/modules/common/copied/question.ts").then(module => {
  copied = module;
});

/** The element id of the field for the message. */
export const composerId = "composer-text";

/** Where a message is written, given its files and sent. */
export function Composer() {
  const { t, lang } = useI18n();
  const store = useAppStore();
  const draft = useAppValue(state => state.draft);
  // Blanks at either end do not count. A draft of exactly `longestMessage` still passes; one more
  // marks the field invalid and shows the count.
  const { length } = draft.trim();
  const tooLong = length > longestMessage;
  const lengthId = useId();
  const attachments = useAppValue(state => state.attachments);
  const leftOut = useAppValue(state => state.leftOut);
  const online = useAppValue(state => state.online);
  const streaming = useAppValue(state => state.streaming);
  const sendable = useAppValue(canSend);
  const askedDocument = useDocTabs().find(({ active, hasAgent }) => active && hasAgent);
  const topic = useOpenTopic();
  const [refused, setRefused] = useState<string[]>([]);
  const writing = useRef<HTMLTextAreaElement>(null);
  const newChat = useAppValue(({ route, activeId }) => route.name === "chat" && !activeId);
  // Runs again only when `newChat` or `online` changes, so typing does not set it off. A new chat
  // takes the focus outright; a returning connection takes it only while nothing else on the page
  // holds it.
  useEffect(() => {
    // Without a connection the field gives its focus up.
    if (newChat || (online && document.activeElement === document.body)) writing.current?.focus();
  }, [newChat, online]);
  const goOnWriting = () => writing.current?.focus();

  const send = () => {
    setRefused([]);
    void sendMessage(store, t("composerAttachOnlyAsk"));
    goOnWriting();
  };
  // `title` is given for pictures of a mixed paste, whose text already refers to them by that
  // name. The path doubles as the id by which a chip is detached.
  const take = ({ accepted, rejected }: AttachmentPick, title?: string) => {
    for (const { path, name, ext, sizeBytes } of accepted) {
      const item = {
        type: "local_upload_entity" as const,
        id: path,
        title: title ?? name,
        path,
        ext,
        sizeBytes,
      };
      store.dispatch({ type: "attach", item });
    }
    // Appends, because one paste may call this once for each picture.
    if (rejected.length) setRefused(before => [...before, ...rejected]);
  };
  const pick = async () => {
    setRefused([]);
    // Without a bridge this is undefined, after a failed call null; either way nothing is attached
    // and the field gets its focus back.
    const picked = await tavri()
      ?.docTabs.pickFiles()
      .catch(() => null);
    if (picked) take(picked);
    goOnWriting();
  };

  const onSubmit = (event: FormEvent) => {
    event.preventDefault();
    send();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes, Enter belongs to it.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    // Otherwise the field would add a line break as well, as it does for Shift+Enter, which has
    // returned above.
    event.preventDefault();
    send();
  };
  const attach = async (image: Blob, title?: string) => {
    const bytes = new Uint8Array(await image.arrayBuffer());
    const added = await tavri()
      ?.docTabs.addPastedImage(bytes, pastedKinds[image.type] ?? "")
      .catch(() => undefined);
    if (added) take(added, title);
  };
  const onPaste = async (event: ClipboardEvent) => {
    const html = event.clipboardData.getData("text/html");
    const text = event.clipboardData.getData("text/plain");
    const images = [...event.clipboardData.files].filter(({ type }) => type in pastedKinds);
    // Office programs add a picture of the text and the cells that they copy.
    const isWords = /<table\b/i.test(html) || (html !== "" && text.trim() !== "");
    const isMixed = isWords && /<img\b/i.test(html);
    // Leaves the paste to the browser when it is words alone, when it holds nothing usable, or
    // when it is mixed and the module has not loaded yet. A screenshot has no HTML table or text,
    // so `isWords` is false and its one image goes on to be attached. Copied cells with a picture
    // of themselves but no `<img` have `isWords` true and `isMixed` false, so only their text is
    // pasted.
    if (isMixed ? !copied : isWords || images.length === 0) return;
    // Has to come before the first `await`: once the handler yields, the browser pastes on its
    // own.
    event.preventDefault();
    setRefused([]);
    // After the check above a mixed paste always has `copied`; naming it again lets the type
    // checker know.
    if (!isMixed || !copied) {
      // One after another, so that the attachments keep the order of the clipboard.
      for (const image of images) await attach(image);
      return;
    }
    // The text and the attachment share the name from `nameOf`. `isTaken` reports names that the
    // draft holds in brackets or an attachment bears, so that one name does not stand for two
    // pictures.
    const asked = copied.askedWith(html, {
      nameOf: number => fillPlaceholder(t("composerPicture"), "{so}", `${number}`),
      isTaken: name =>
        draft.includes(`[${name}]`) || attachments.some(({ title }) => title === name),
      missing: t("composerPictureMissing"),
    });
    // Inserts at the caret as typing would: the browser can undo it, and the input event brings
    // the new text to the store through `onChange`.
    document.execCommand("insertText", false, asked.text);
    // Takes only as many pictures as there is room for. With a limit of 5, 3 files attached and 4
    // pictures pasted, 2 are taken; if `asked.lost` is 1, `lost` becomes 1 + 4 - 2 = 3.
    const taken = [...asked.pictures].slice(0, mostAttachments - attachments.length);
    const lost = asked.lost + asked.pictures.size - taken.length;
    // Set before the attaching begins, so that refusals of single pictures are added behind it by
    // `take`.
    if (lost > 0) setRefused([fillPlaceholder(t("composerPicturesLost"), "{so}", `${lost}`)]);
    for (const [name, picture] of taken) await attach(picture, name);
  };

  return (
    <form className="composer" onSubmit={onSubmit}>
      {!online && <Notice tone="warning">{t("needNetwork")}</Notice>}
      {refused.length > 0 && (
        <Notice
          tone="danger"
          action={
            <IconButton small icon="close" label={t("dismiss")} onClick={() => setRefused([])} />
          }
        >
          <span className="composer-refused">{refused.join("\n")}</span>
        </Notice>
      )}
      {leftOut.length > 0 && (
        <Notice tone="warning">
          {fillPlaceholder(t("composerLeftOut"), "{ten}", leftOut.join(", "))}
        </Notice>
      )}
      {topic && (
        <span className="composer-topic" title={topic}>
          → {topic}
        </span>
      )}
      <div className="composer-box">
        {attachments.length > 0 && (
          <ul className="chips">
            {attachments.map(attachment => (
              <Chip
                key={attachment.id}
                attachment={attachment}
                onRemove={() => {
                  store.dispatch({ type: "detach", id: attachment.id });
                  // The chip goes away with whatever was pressed in it, so the focus needs a new
                  // place.
                  goOnWriting();
                }}
              />
            ))}
          </ul>
        )}
        <textarea
          ref={writing}
          id={composerId}
          rows={1}
          value={draft}
          disabled={!online}
          placeholder={
            askedDocument
              ? fillPlaceholder(t("composerPlaceholderDoc"), "{ten}", askedDocument.title)
              : t("composerPlaceholder")
          }
          aria-label={t("composerPlaceholder")}
          aria-invalid={tooLong || undefined}
          aria-describedby={tooLong ? lengthId : undefined}
          onChange={event => store.dispatch({ type: "draft", text: event.target.value })}
          onKeyDown={onKeyDown}
          onPaste={event => void onPaste(event)}
        />
        <div className="composer-tools">
          <IconButton icon="plus" label={t("attachFromDisk")} onClick={() => void pick()} />
          <ModelMenu />
          {tooLong && (
            <span id={lengthId} className="composer-length">
              {`${length.toLocaleString(lang)} / ${longestMessage.toLocaleString(lang)}`}
            </span>
          )}
          {streaming ? (
            <IconButton
              className="composer-send"
              icon="close"
              label={t("tmHuy")}
              onClick={() => {
                stopTurn(store);
                // This button is replaced once `streaming` ends and would take the focus with it.
                goOnWriting();
              }}
            />
          ) : (
            <button
              type="submit"
              className="icon-button composer-send"
              aria-label={t("send")}
              title={t("send")}
              disabled={!sendable}
            >
              <Icon name="arrowUp" />
            </button>
          )}
        </div>
      </div>
    </form>
  );
}

function ModelMenu() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const model = useAppValue(state => state.model);
  // For an unknown model the button shows the first label, but no item is marked, since the items
  // compare with `model` itself.
  const chosen = models.find(({ alias }) => alias === model) ?? models[0];
  return (
    <MenuButton
      label={t("models")}
      className="button button-small composer-model"
      face={
        <>
          {t(chosen.label)}
          <Icon name="chevronDown" size={14} />
        </>
      }
    >
      {models.map(({ alias, label }) => (
        <MenuItem
          key={alias}
          chosen={alias === model}
          onClick={() => dispatch({ type: "model", model: alias })}
        >
          {t(label)}
        </MenuItem>
      ))}
    </MenuButton>
  );
}
