/*
 * Shows the queue of uploads from the shared drive state: a count at the top and one row for each
 * file. Whether it is visible depends on the batch that was last closed, which is kept here, while
 * the queue itself belongs to the drive state and is emptied through donHangDoi.
 */
import { useState } from "react";
import { Icon, IconButton, Spinner } from "../../../../ui/index.ts";
import { FileIcon } from "../../../documents/index.ts";
import { useText } from "../../common/index.ts";
import { formatDriveSize } from "../formats.ts";
import { useDrive } from "../state.tsx";

/**
 * For each state of an upload, the key of its text and the class that colours it.
 */
const looks = {
  cho: ["drUploadWaiting", "pane-note"],
  xong: ["drUploadOk", "pane-success"],
  "het-dung-luong": ["drUpErrNoSpace", "pane-danger"],
  "khong-tao-duoc": ["drUpErrCreate", "pane-danger"],
  "khong-ghi-duoc": ["drUpErrWrite", "pane-danger"],
} as const;

/** How the uploads are getting on. Closed, or left when all have arrived, it comes back with the next batch. */
export function DriveUploadQueue() {
  const t = useText();
  const { hangDoi, donHangDoi } = useDrive();
  // The id of the last entry stands for the batch, so files added at the end make it a new one. An
  // empty queue gives undefined and shows nothing.
  const batch = hangDoi.at(-1)?.id;
  // Evaluated on mounting only. One failed or waiting upload makes every() false, so the queue
  // shows again when the user returns to the pane.
  const [closedBatch, setClosedBatch] = useState(() =>
    hangDoi.every(({ state }) => state === "xong") ? batch : undefined,
  );
  if (!batch || batch === closedBatch) return null;

  // Failed uploads are not counted: of three files with one failure, the final text says 2.
  const done = hangDoi.filter(({ state }) => state === "xong").length;
  // The first waiting entry gets the spinner; later ones in the same state show their waiting
  // text.
  const running = hangDoi.find(({ state }) => state === "cho");
  // Closing during an upload just hides the queue, for its entries are still needed. With none
  // waiting it is emptied as well.
  function close() {
    setClosedBatch(batch);
    if (!running) donHangDoi();
  }
  return (
    <section className="drive-queue" aria-label={t("drUploadQueue")}>
      <header className="pane-row">
        <strong role="status" className="pane-grow">
          {running
            ? t("drUploading", { xong: done, tong: hangDoi.length })
            : t("drUploadDone", { n: done })}
        </strong>
        <IconButton small icon="close" label={t("close")} onClick={close} />
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it */}
      <ul className="pane-list scroll" tabIndex={0}>
        {hangDoi.map(({ id, ten, soByte, state }) => (
          <li key={id} className="pane-row">
            {state === "xong" ? <Icon name="check" size={24} /> : <FileIcon ten={ten} />}
            <span className="pane-grow pane-line">{ten}</span>
            {id === running?.id ? (
              <Spinner label={t("loading")} />
            ) : (
              <span className={looks[state][1]}>{t(looks[state][0])}</span>
            )}
            <span className="pane-note">{formatDriveSize(soByte)}</span>
          </li>
        ))}
      </ul>
    </section>
  );
}
