import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { baseName } from "../../../../main/common/base-name.ts";
import { Button, Icon, MenuButton } from "../../../../ui/index.ts";
import type { AgentDefinition } from "../agent/definition.ts";
import { DocumentAgent } from "../agent/document-agent.tsx";
import type { Command, CommandMenu, Entry } from "../commands/command.ts";
import { CommandForm, type OpenForm } from "../commands/form.tsx";
import { commandFor, isTaken, nameOf } from "../commands/keys.ts";
import { MenuBar, MenuEntries } from "../commands/menu-bar.tsx";
import { setCommandStage, startCommand } from "../commands/running.ts";
import { Toolbar } from "../commands/toolbar.tsx";
import { beginTyping } from "../early-typing.ts";
import { host, nameOfTabFile } from "../host.ts";
import { texts } from "../texts.ts";
import { DrawingGuard } from "./drawing-guard.tsx";
import { useIdlePresses } from "./idle-presses.ts";
import { NoticeLines } from "./notice-lines.tsx";
import { SaveDialog } from "./save-dialog.tsx";
import type { Saving } from "./saving.ts";
import { type DocumentState, Status } from "./status.tsx";

/** Unless a command of the page's menus has them. */
const SAVE_TO_KEYS = "Ctrl+Shift+S";

export interface FrameProps {
  /** Null until the first save of a new document. */
  path: string | null;
  /** What a document without a path is called. */
  untitled: string;
  /** Of its files, without the dot. */
  extension: string;
  /** The name, without extension, that saving to a place begins with. */
  suggestTitle(): string;
  state: Exclude<DocumentState, "saving">;
  saving: Saving;
  menus: readonly CommandMenu[];
  toolbar?: readonly Entry[];
  /** Commands that only keys reach. */
  shortcuts?: readonly Command[];
  /** Answers what the user asks beside the document. The page's bridge has `agentMembers`, its module `hasAgent`. */
  agent?: AgentDefinition;
  /** Stands in the bar, before the button that saves. */
  aside?: ReactNode;
  /** Gives the keyboard to the document: before a command runs, and after a form. */
  focus(): void;
  children: ReactNode;
}

/** What stands around every document: its name and state, its commands, saving, and what the page has to tell. */
export function DocumentFrame(props: FrameProps) {
  const { path, untitled, state, saving, menus, toolbar = [], shortcuts = [], focus } = props;
  const [forms, setForms] = useState<readonly OpenForm[]>([]);
  const [title, setTitle] = useState<string>();
  const when = state !== "loading";
  const save = { label: texts.save, keys: "Ctrl+S", when, run: () => saving.save() };
  const listed = menus.flatMap(menu => menu.entries);
  const saveTo = {
    label: `${texts.saveTo}…`,
    keys: listed.some(entry => entry !== "-" && entry.keys === SAVE_TO_KEYS) ? [] : SAVE_TO_KEYS,
    when,
    run: () => setTitle(props.suggestTitle()),
  };
  const focusing = useRef(focus);
  focusing.current = focus;
  // Before the document shows: whoever sees it types.
  useLayoutEffect(() => {
    if (!when) return;
    focusing.current();
    beginTyping();
  }, [when]);
  const askingWhere = useRef(saveTo.run);
  askingWhere.current = saveTo.run;
  useEffect(() => {
    if (saving.refusals) askingWhere.current();
  }, [saving.refusals]);
  useKeys([save, saveTo, ...toolbar, ...shortcuts, ...listed]);
  useIdlePresses(focus);
  useEffect(() => host.onSaveNow(() => void startCommand(save)));
  useEffect(() =>
    setCommandStage({
      focus,
      showForm: (command, fields) =>
        setForms(all => [...all, { id: crypto.randomUUID(), command, fields }]),
    }),
  );

  return (
    <main className="document-frame">
      <header className="document-bar">
        <div className="document-title">
          <h1 className="document-name" title={path ?? undefined}>
            {path ? baseName(path) : (!when && nameOfTabFile()) || untitled}
          </h1>
          <Status path={path} state={saving.isSaving ? "saving" : state} />
        </div>
        {props.aside}
        {props.agent && <DocumentAgent definition={props.agent} path={path} isReady={when} />}
        <span className="document-save">
          <Button
            look="primary"
            small
            // Whoever saves goes on where she was writing.
            onMouseDown={event => event.preventDefault()}
            onClick={() => saving.isSaving || startCommand(save)}
          >
            {texts.save}
          </Button>
          <MenuButton label={texts.moreSaving} face={<Icon name="chevronDown" size={16} />}>
            <MenuEntries entries={[saveTo]} />
          </MenuButton>
        </span>
      </header>
      <nav className="document-commands" aria-label={texts.commands}>
        <div className="document-menus">
          <MenuBar menus={menus} />
        </div>
        <div className="document-tools">
          <Toolbar entries={toolbar} />
        </div>
      </nav>
      <NoticeLines />
      <DrawingGuard>{props.children}</DrawingGuard>
      {forms.map(form => (
        <CommandForm
          key={form.id}
          {...form}
          onClose={() => setForms(all => all.filter(other => other !== form))}
          onClosed={focus}
        />
      ))}
      {title !== undefined && (
        <SaveDialog
          title={title}
          extension={props.extension}
          onClose={() => setTitle(undefined)}
          onSave={way => {
            setTitle(undefined);
            void saving.save(way);
          }}
        />
      )}
    </main>
  );
}

function useKeys(entries: readonly Entry[]): void {
  const commands = useRef<readonly Command[]>([]);
  commands.current = entries.filter(entry => entry !== "-");
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const target = event.target as Element;
      if (isTaken(event) || event.isComposing || target.closest("dialog, .menu")) return;
      // When the button that had the keyboard leaves a dialog, the keys arrive outside it.
      if (document.querySelector("dialog:modal")) return;
      // A field that is the document's own surface, such as the one that takes a grid's typing, says so.
      const inField = target.matches(
        ":is(input, textarea, select, [contenteditable]):not([data-commands])",
      );
      const command = commandFor(commands.current, event, inField);
      if (!command) {
        // The browser would take back what was typed into a field that has lost the keyboard.
        if (!inField && /^Ctrl\+(Shift\+Z|[YZ])$/.test(nameOf(event))) event.preventDefault();
        return;
      }
      event.preventDefault();
      // The application's menu has some of these keys too.
      event.stopPropagation();
      void startCommand(command);
    };
    document.addEventListener("keydown", press);
    return () => document.removeEventListener("keydown", press);
  }, []);
}
