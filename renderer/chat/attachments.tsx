import { useEffect, useRef, useState } from "react";
import type { ChatAttachment } from "../../bridge/records/index.ts";
import { IconButton } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { isImageExt, useThumbnail } from "./thumbnails.ts";
import "./attachments.css";

const nameOf = ({ title, id }: ChatAttachment) => title || id;
const picturePath = ({ ext, path }: ChatAttachment) => (isImageExt(ext) ? path : undefined);

/** The files that were sent with a message. */
export function AttachmentList({ attachments }: { attachments?: ChatAttachment[] }) {
  if (!attachments?.length) return null;
  return (
    <div className="attachments">
      {attachments.map(attachment => (
        <AttachmentView key={attachment.id} attachment={attachment} />
      ))}
    </div>
  );
}

/** A sent file: a picture that can be looked at, else its name. */
function AttachmentView({ attachment }: { attachment: ChatAttachment }) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const name = nameOf(attachment);
  const url = useThumbnail(picturePath(attachment));
  if (!url) {
    return (
      <span className="attachment" title={name}>
        ⊕ {name}
      </span>
    );
  }
  return (
    <>
      <button
        type="button"
        className="attachment-picture"
        aria-label={`${t("xemAnh")}: ${name}`}
        onClick={() => setOpen(true)}
      >
        <img src={url} alt={name} />
      </button>
      {open && <Viewer url={url} name={name} onClose={() => setOpen(false)} />}
    </>
  );
}

/** A picture over the whole window. */
function Viewer({ url, name, onClose }: { url: string; name: string; onClose: () => void }) {
  const { t } = useI18n();
  const ref = useRef<HTMLDialogElement>(null);
  useEffect(() => {
    ref.current?.showModal?.();
    // A document's view lies above everything that the page draws.
    tavri()?.docTabs.anTaiLieu(true);
    return () => tavri()?.docTabs.anTaiLieu(false);
  }, []);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape and the button close it too
    <dialog
      ref={ref}
      className="viewer"
      aria-label={name}
      onClose={onClose}
      onClick={event => event.target instanceof HTMLImageElement || onClose()}
    >
      <IconButton icon="close" label={t("close")} />
      <img src={url} alt={name} />
    </dialog>
  );
}

/** A file of the message being written. */
export function Chip({
  attachment,
  onRemove,
}: {
  attachment: ChatAttachment;
  onRemove: () => void;
}) {
  const { t } = useI18n();
  const name = nameOf(attachment);
  const path = picturePath(attachment);
  return (
    <li className="chip" title={name}>
      {path ? <AttachmentThumb path={path} name={name} /> : <span>⊕ {name}</span>}
      <IconButton small icon="close" label={`${t("dismiss")}: ${name}`} onClick={onRemove} />
    </li>
  );
}

/** A picture by its path, or its name until it is known. */
function AttachmentThumb({ path, name }: { path: string; name: string }) {
  const url = useThumbnail(path);
  return url ? <img src={url} alt={name} /> : <span>⊕ {name}</span>;
}
