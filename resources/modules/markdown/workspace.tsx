/*
 * Joins the textarea that holds a note's Markdown, its preview and its exports in one screen. The
 * field itself is what everything works on: useDocument shares it through a ref and gives back the
 * text for the preview, while pasted words go straight into it. Pictures take a slower path: a
 * document without a path is saved first, then each picture is made and its Markdown put at a
 * remembered place. Exports read the field's value when they run and tell the outcome in a notice.
 */
import { type ClipboardEvent, type DragEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { failedReply } from "../../../main/common/failures.ts";
import { Segments } from "../../../ui/index.ts";
import { tellLost } from "../common/copied/lost.ts";
import { keptCopy, readCopiedWords } from "../common/copied/read.ts";
import {
  comingChange,
  commonTexts,
  DocumentFrame,
  failed,
  filled,
  NotOpened,
  notices,
  titleOf,
} from "../common/index.ts";
import { noteAgent } from "./agent.ts";
import { copyFormatted, isWrittenSo, readyToCopy } from "./copying.ts";
import { useDocument } from "./document.ts";
import { exportPdf, exportWord } from "./exports.ts";
import { folderAddress, nameFrom } from "./file-form.ts";
import { markdownOf, saysMore } from "./from-contents.ts";
import {
  keepPicture,
  pastedContents,
  pastedPictures,
  pictureLink,
  picturesIn,
  tellThatPicturesStay,
} from "./pictures.ts";
import { Preview } from "./preview/preview.tsx";
import { pressTab } from "./tab-key.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { placeIn, typeInto } from "./type-into.ts";
import { useWebPictures } from "./web-pictures.ts";

/** A Markdown document: its text, what it will look like, and everything that can be done with it. */
export function Workspace() {
  // Null until the textarea is mounted, and also while the message for an unreadable document
  // stands in its place, so the functions below check it before use.
  const field = useRef<HTMLTextAreaElement>(null);
  const { path, text, state, saving, isUntitled, unreadable, edited } = useDocument(field);
  const [pane, setPane] = useState<"edit" | "read">("edit");
  // Made in the state's initializer, so the agent stays the same object from render to render.
  // flushSync puts the edit pane into the page before the call returns; a later render would leave
  // the agent with a field that is still hidden.
  const [agent] = useState(() => noteAgent(field, () => flushSync(() => setPane("edit"))));
  const folder = path ? folderAddress(path) : undefined;
  const shown = useWebPictures();

  /** Pictures lie beside the document, so it needs a place first. */
  const addPictures = async (...pictures: (() => Promise<string | null>)[]) =>
    addLater(
      ...pictures.map(keep => async () => {
        // A null reference is passed on as it is, and addLater then skips this picture.
        const reference = await keep();
        return reference && pictureLink(reference);
      }),
    );
  // Takes functions, not promises: nothing may start before the document has a path, and they run
  // one after another in the order given.
  const addLater = async (...made: (() => Promise<string | null>)[]) => {
    notices.clear("note");
    // Taken before the first await, since the user may go on typing while a picture is made. With
    // the caret at 5 and three letters typed at the start meanwhile, the insertion lands at 8.
    const place = field.current && placeIn(field.current);
    try {
      // This path belongs to the render that began the call. It stays undefined after a successful
      // save, which is how the line behind the loop knows that a save took place.
      if (!path && !(await saving.save())) return;
      let added = false;
      for (const make of made) {
        const written = await make();
        if (!written || !place) continue;
        // A narrow window may show the other side, and a hidden field takes no typing.
        flushSync(() => setPane("edit"));
        // The place moves on by the length of what is inserted, so several pictures follow each
        // other in order.
        place.insert(written);
        added = true;
      }
      if (!path) notices.done(texts.savedForPicture);
      // Told once for the whole batch, and not at all if nothing was inserted.
      if (added) await tellThatPicturesStay();
    } catch (error) {
      // A failure ends the batch: what was inserted before it stays, and what follows is not
      // tried.
      notices.problem(failed(texts.pictureFailed, error));
    }
  };
  // Without pictures the event is left alone, and the browser does what it would do anyway.
  const take = (event: ClipboardEvent | DragEvent, pictures: readonly File[]) => {
    if (!pictures.length) return;
    event.preventDefault();
    void addPictures(...pictures.map(picture => () => comingChange(keepPicture(picture))));
  };
  // Picture files go first, then formatted text. Where neither applies, preventDefault is not
  // reached and the browser pastes the plain words itself.
  const paste = (event: ClipboardEvent) => {
    const data = event.clipboardData;
    const pictures = pastedPictures(data);
    if (pictures.length > 0) return take(event, pictures);
    const html = data.getData("text/html");
    // Code and other notes are meant letter by letter.
    if (!html || isWrittenSo(html)) return event.stopPropagation();
    const { blocks, lost, hasPictures } = readCopiedWords(data);
    if (!saysMore(blocks) && !hasPictures) return;
    event.preventDefault();
    // The clipboard can be read only while its event is handled. The picture branch goes on after
    // that, so it works from this copy.
    const kept = keptCopy(data);
    if (hasPictures) void addLater(() => comingChange(pastedContents(kept)));
    else if (field.current) {
      // What is selected gets replaced; with nothing selected both numbers are equal and the
      // Markdown goes in at the caret.
      const { selectionStart, selectionEnd } = field.current;
      typeInto(field.current, markdownOf(blocks), selectionStart, selectionEnd);
      tellLost(lost);
    }
  };
  const drop = (event: DragEvent) => {
    // Browsers before 128 cannot tell, and the picture goes to the caret.
    const caret = document.caretPositionFromPoint?.(event.clientX, event.clientY);
    // Over a textarea the offset counts within its value. A drop on the preview has another node
    // and leaves the caret where it was.
    if (caret?.offsetNode === field.current) {
      field.current?.setSelectionRange(caret.offset, caret.offset);
    }
    // Must follow the move of the caret, because addLater remembers the caret's place as soon as
    // it is called.
    take(event, picturesIn(event.dataTransfer));
  };

  const exportBy = (work: typeof exportWord) => async () => {
    const about = {
      name: path ? titleOf(path) : texts.untitled,
      folder,
      webPictures: shown.pictures,
    };
    // A thrown error becomes an answer as well, so the branches below cover a failure, an answer
    // without a path, which needs no message, and an export with or without pictures left out.
    const answer = await notices
      .during(commonTexts.exporting, () => work(field.current?.value ?? "", about))
      .catch(failedReply);
    if (!answer.ok) notices.problem(failed(commonTexts.notExported, answer));
    else if (!("path" in answer)) return;
    else if (answer.picturesLeftOut) {
      notices.problem(filled(texts.picturesLeftOut, answer.picturesLeftOut, answer.path));
    } else notices.done(filled(commonTexts.exported, answer.path));
  };
  const exports = [
    { label: texts.exportWord, run: exportBy(exportWord) },
    { label: texts.exportPdf, run: exportBy(exportPdf) },
    {
      label: texts.openInDocs,
      run: exportBy((...given) => exportWord(given[0], given[1], "openInDocs")),
    },
  ];

  // Stands behind all the hooks, since React needs the same ones called in every render.
  if (unreadable) return <NotOpened icon="warning">{unreadable}</NotOpened>;
  return (
    <DocumentFrame
      {...{ path, state, saving, agent }}
      untitled={texts.untitled}
      extension="md"
      suggestTitle={() => (path && !isUntitled ? titleOf(path) : nameFrom(text))}
      menus={[{ label: commonTexts.export, entries: exports }]}
      toolbar={[
        { label: texts.addPicture, icon: "image", run: () => addPictures(tavri.images.pick) },
      ]}
      focus={() => field.current?.focus()}
      aside={
        <Segments
          className="panes-choice"
          label={texts.view}
          value={pane}
          onChange={setPane}
          options={[
            { value: "edit", label: texts.edit },
            { value: "read", label: texts.read },
          ]}
        />
      }
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the toolbar adds pictures without dragging */}
      <div className="panes" data-pane={pane} onDragOver={allowPictures} onDrop={drop}>
        <textarea
          ref={field}
          className="editor"
          data-whole
          aria-label={texts.editor}
          placeholder={texts.placeholder}
          readOnly={state === "loading"}
          onKeyDown={pressTab}
          onInput={() => {
            notices.clear("note");
            edited();
          }}
          onPaste={paste}
          onCopy={copyFormatted}
          onCut={copyFormatted}
          onFocus={readyToCopy}
        />
        <Preview {...{ text, folder, shown, field }} />
      </div>
    </DocumentFrame>
  );
}

/** The browser would open any other file that is dropped, in the document's place. */
function allowPictures(event: DragEvent): void {
  // During a drag the browser tells the kinds and types of the files but not their contents, so
  // the choice rests on the types.
  const { types, items } = event.dataTransfer;
  if (!types.includes("Files")) return;
  // Without this the element would not count as a place to drop on, and the drop handler would not
  // be called.
  event.preventDefault();
  const hasPicture = [...items].some(({ type }) => type.startsWith("image/"));
  event.dataTransfer.dropEffect = hasPicture ? "copy" : "none";
}
