import { useEffect, useLayoutEffect, useReducer, useRef, useState } from "react";
import type { DocsOpenResult } from "../../../bridge/records/docs.ts";
import { CoworkControls, useCowork, useSavedInRoom } from "../common/cowork/index.ts";
import { DocumentFrame, startCommand, useSaving } from "../common/index.ts";
import { useStore } from "../common/store.ts";
import { documentAgent } from "./agent/index.ts";
import { commandStateOf, commandsOf, menusOf, toolbarOf } from "./commands/index.ts";
import { sharedDocument } from "./cowork/shared-document.ts";
import { Desk, type Zoom } from "./desk/desk.tsx";
import { type Facts, FactsDialog } from "./desk/facts.tsx";
import { FindBar } from "./desk/find-bar.tsx";
import type { DocumentFile } from "./file/document-file.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";

/** Menus and toolbar follow the text after so many milliseconds, so that a key waits for none of them. */
const REDRAW_DELAY = 40;

/** An open document with everything that can be done with it. `open` gives the page to another one. */
export function Workspace({
  file,
  isNew,
  open,
}: {
  file: DocumentFile;
  /** It is saved at once: only a document with a file has a recovery copy. */
  isNew?: true;
  open(result: DocsOpenResult): void;
}) {
  const { editor } = file;
  const { path, isLoading } = useStore(file.state);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [zoom, setZoom] = useState<Zoom>("fitting");
  const [scale, setScale] = useState(1);
  const [isDark, setDark] = useState(false);
  const [findCall, setFindCall] = useState(0);
  const [facts, setFacts] = useState<Facts>();
  const [agent] = useState(() => documentAgent(editor));
  const cowork = useCowork({
    path: isLoading ? null : path,
    work: () => sharedDocument(file),
    save: () => void saving.save(),
  });
  const saving = useSaving(useSavedInRoom(file, cowork));
  const { room } = cowork;

  const stage = {
    file,
    saving,
    open,
    zoom,
    scale,
    setZoom,
    isDark,
    setDark,
    find: () => setFindCall(findCall + 1),
    tell: setFacts,
  };
  const latest = useRef(stage);
  latest.current = stage;
  const commands = commandsOf(stage);
  const commandState = commandStateOf(file);
  const drawn = useRef(commandState);
  // After every drawing: React does not know when this changes.
  useEffect(() => {
    drawn.current = commandState;
    if (commandStateOf(file) !== commandState) redraw();
  });

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = editor.subscribe(() => {
      room?.flush();
      timer ??= setTimeout(() => {
        timer = undefined;
        // Most keys change nothing that the frame shows.
        if (findCall > 0 || commandStateOf(file) !== drawn.current) redraw();
      }, REDRAW_DELAY);
    });
    redraw();
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [file, editor, room, findCall]);
  useEffect(() => {
    if (isNew) void saving.save();
  }, [isNew, saving.save]);
  useEffect(() => tavri.cowork.setInRoom(room !== undefined), [room]);
  useEffect(() => tavri.menu.setState({ darkCanvas: isDark, hasDocument: true }), [isDark]);
  // Before the text shows: whoever sees it types. The caret would leave a first letter that is there by now.
  useLayoutEffect(() => {
    if (!isLoading && !editor.view.hasFocus()) editor.focus();
  }, [editor, isLoading]);
  useEffect(
    () =>
      tavri.menu.onCommand((name, path) => {
        // The application's menu takes its keys also from the fields of a dialog or of the find bar.
        if (
          (name === "undo" || name === "redo") &&
          document.activeElement?.matches("input, textarea")
        )
          document.execCommand(name);
        else if (!document.querySelector("dialog:modal"))
          void startCommand(commandsOf(latest.current)[name], path ? { path } : undefined);
      }),
    [],
  );

  return (
    <DocumentFrame
      {...{ path, saving, agent }}
      state={isLoading ? "loading" : file.isDirty() ? "dirty" : "clean"}
      untitled={file.title ?? texts.untitled}
      extension="docx"
      suggestTitle={() => file.suggestTitle()}
      menus={menusOf(commands)}
      toolbar={toolbarOf(commands)}
      aside={<CoworkControls cowork={cowork} />}
      focus={() => editor.focus()}
    >
      {findCall > 0 && (
        <FindBar
          editor={editor}
          call={findCall}
          onClose={() => {
            setFindCall(0);
            editor.focus();
          }}
        />
      )}
      <Desk {...{ editor, zoom, isDark }} onScale={setScale} />
      {facts && <FactsDialog {...facts} onClose={() => setFacts(undefined)} />}
    </DocumentFrame>
  );
}
