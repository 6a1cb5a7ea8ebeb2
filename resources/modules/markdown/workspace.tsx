import { type ClipboardEvent, type DragEvent, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import {
  Button,
  Empty,
  Icon,
  IconButton,
  MenuButton,
  MenuItem,
  Notice,
  Segments,
} from "../../../ui/index.ts";
import { useDocument } from "./document.ts";
import { exportPdf, exportWord } from "./exports.ts";
import { baseName, folderAddress, titleOf } from "./file-form.ts";
import { keepPicture, pastedPictures, pictureLink, picturesIn } from "./pictures.ts";
import { Preview } from "./preview/preview.tsx";
import { SaveDialog } from "./save-dialog.tsx";
import { tavri } from "./tavri.ts";
import { failed, filled, texts } from "./texts.ts";
import { typeInto } from "./type-into.ts";

/** A Markdown document: its text, what it will look like, and everything that can be done with it. */
export function Workspace() {
  const field = useRef<HTMLTextAreaElement>(null);
  const document = useDocument(field);
  const { path, text, state, problem, setProblem, save } = document;
  const [note, setNote] = useState<string>();
  const [choosingPlace, setChoosingPlace] = useState(false);
  const [exporting, setExporting] = useState(false);
  const [pane, setPane] = useState<"edit" | "read">("edit");
  const name = path ? baseName(path) : texts.untitled;
  const folder = path ? folderAddress(path) : undefined;
  const status = {
    loading: texts.loading,
    dirty: texts.unsaved,
    saving: texts.saving,
    clean: path && texts.saved,
    unreadable: "",
  }[state];

  /** Pictures lie beside the document, so it needs a place first. */
  const addPictures = async (...pictures: (() => Promise<string | null>)[]) => {
    setNote(undefined);
    try {
      if (!path && !(await save())) return;
      for (const keep of pictures) {
        const reference = await keep();
        if (!reference || !field.current) continue;
        // A narrow window may show the other side, and a hidden field takes no typing.
        flushSync(() => setPane("edit"));
        // Behind what is selected: whoever selects text meanwhile does not mean to replace it.
        const { selectionEnd } = field.current;
        typeInto(field.current, pictureLink(reference), selectionEnd, selectionEnd);
      }
      if (!path) setNote(texts.savedForPicture);
    } catch (error) {
      setProblem(failed(texts.pictureFailed, (error as Error).message));
    }
  };
  const take = (event: ClipboardEvent | DragEvent, pictures: readonly File[]) => {
    if (!pictures.length) return;
    event.preventDefault();
    void addPictures(...pictures.map(picture => () => keepPicture(picture)));
  };
  const drop = (event: DragEvent) => {
    // Browsers before 128 cannot tell, and the picture goes to the caret.
    const caret = window.document.caretPositionFromPoint?.(event.clientX, event.clientY);
    if (caret?.offsetNode === field.current) {
      field.current?.setSelectionRange(caret.offset, caret.offset);
    }
    take(event, picturesIn(event.dataTransfer));
  };

  const runExport = async (work: typeof exportWord) => {
    if (exporting) return;
    setNote(undefined);
    setProblem(undefined);
    setExporting(true);
    const current = field.current?.value ?? "";
    const answer = await work(current, {
      name: titleOf(name),
      folder,
    }).catch((error: Error) => ({ ok: false as const, error: error.message }));
    setExporting(false);
    if (!answer.ok) setProblem(failed(texts.notExported, answer.error));
    else if ("path" in answer) setNote(filled(texts.exported, answer.path));
  };

  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "s") return;
      event.preventDefault();
      if (event.shiftKey) setChoosingPlace(true);
      else void save();
    };
    window.addEventListener("keydown", press);
    return () => window.removeEventListener("keydown", press);
  }, [save]);

  if (state === "unreadable") return <Empty icon="warning">{problem}</Empty>;
  return (
    <main className="workspace" data-pane={pane} onDragOver={allowPictures} onDrop={drop}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a pressed button leaves the caret in the text */}
      <header className="bar" onMouseDown={event => event.preventDefault()}>
        <h1 className="name" title={path ?? undefined}>
          {name}
        </h1>
        <span className="status" role="status" data-state={state}>
          {status}
        </span>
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
        <IconButton
          icon="image"
          label={texts.addPicture}
          onClick={() => addPictures(() => tavri.images.pick())}
        />
        <MenuButton label={texts.export} face={<Icon name="external" />}>
          <MenuItem onClick={() => runExport(exportWord)}>{texts.exportWord}</MenuItem>
          <MenuItem onClick={() => runExport(exportPdf)}>{texts.exportPdf}</MenuItem>
          <MenuItem
            onClick={() => runExport((text, about) => exportWord(text, about, "openInDocs"))}
          >
            {texts.openInDocs}
          </MenuItem>
        </MenuButton>
        <span className="save">
          <Button look="primary" small onClick={() => state !== "saving" && save()}>
            {texts.save}
          </Button>
          <MenuButton label={texts.moreSaving} face={<Icon name="chevronDown" size={16} />}>
            <MenuItem note="Ctrl+Shift+S" onClick={() => setChoosingPlace(true)}>
              {texts.saveTo}
            </MenuItem>
          </MenuButton>
        </span>
      </header>
      {(problem || note || exporting) && (
        <Notice
          tone={problem ? "danger" : "accent"}
          action={
            !exporting && (
              <IconButton
                small
                icon="close"
                label={texts.close}
                onClick={() => {
                  setProblem(undefined);
                  setNote(undefined);
                }}
              />
            )
          }
        >
          {problem ?? (exporting ? texts.exporting : note)}
        </Notice>
      )}
      <div className="panes">
        <textarea
          ref={field}
          className="editor"
          aria-label={texts.editor}
          placeholder={texts.placeholder}
          readOnly={state === "loading"}
          onInput={() => {
            setNote(undefined);
            document.edited();
          }}
          onPaste={event => take(event, pastedPictures(event.clipboardData))}
        />
        <Preview text={text} folder={folder} field={field} />
      </div>
      {choosingPlace && (
        <SaveDialog
          name={document.isUntitled || !path ? undefined : name}
          text={text}
          onClose={() => setChoosingPlace(false)}
          onSave={async options => {
            setChoosingPlace(false);
            await save(options);
          }}
        />
      )}
    </main>
  );
}

/** The browser would open any other file that is dropped, in the document's place. */
function allowPictures(event: DragEvent): void {
  const { types, items } = event.dataTransfer;
  if (!types.includes("Files")) return;
  event.preventDefault();
  const hasPicture = [...items].some(({ type }) => type.startsWith("image/"));
  event.dataTransfer.dropEffect = hasPicture ? "copy" : "none";
}
