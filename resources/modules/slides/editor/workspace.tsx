/*
 * Lays out the editing tab and ties the deck to saving, working together, commands and the show.
 * The stores of deck, typing and show are read here and joined into one `situation`, from which
 * both the commands of the frame and the pointer menu are made. Saving and the shared room need
 * each other, so the order of their hooks matters. While a show runs, the whole page is inert and
 * the presenter lies beside it, outside the inert part.
 */
import { useEffect, useLayoutEffect, useState } from "react";
import { Button, Empty, Notice } from "../../../../ui/index.ts";
import { CoworkControls, useCowork, useSavedInRoom } from "../../common/cowork/index.ts";
import {
  DocumentFrame,
  failedToRead,
  NotOpened,
  type SaveWay,
  startCommand,
  useSaving,
} from "../../common/index.ts";
import { useStore } from "../../common/store.ts";
import { deckAgent } from "../agent/index.ts";
import { Canvas } from "../canvas/canvas.tsx";
import { commandsOf } from "../commands/index.ts";
import { addTitle } from "../commands/slides.ts";
import { deckRoom, markSave, relayOps, takeAsSaved } from "../cowork/relay.ts";
import { hasUnsentDraft, sendDraft } from "../deck/draft.ts";
import { deckTitle, writeDeck } from "../deck/file.ts";
import {
  beforePointer,
  beforePress,
  focusPane,
  keyboard,
  keyboardCameTo,
} from "../deck/keyboard.ts";
import { leaveMasterView } from "../deck/master-view.ts";
import { deck, isBlank, sceneOf } from "../deck/state.ts";
import { Presenter } from "../show/presenter.tsx";
import { presenting } from "../show/presenting.ts";
import { typing } from "../text/session.ts";
import { startTyping } from "../text/typing.ts";
import { texts } from "../texts.ts";
import "./editor.css";
import { Notes } from "./notes.tsx";
import { usePointerMenu } from "./pointer-menu.tsx";
import { Strip } from "./strip.tsx";

const deckFile = {
  // A draft not yet sent is not in the deck's own flag, yet closing would lose it, so it counts as
  // unsaved too.
  isDirty: () => deck.now.isDirty || hasUnsentDraft(),
  settle: sendDraft,
  takeAsSaved,
  async write(way: SaveWay) {
    // Only a save to the same place is marked, and the mark is awaited before the file is written.
    // With no deck open the result is false and nothing is written.
    if (way.to === "same") await markSave();
    return deck.now.isOpen && writeDeck(way);
  },
};

/** A presentation in its tab: the slides at the left, one in the middle, its notes below, and all commands. */
export function Workspace({ opening }: { opening: Promise<void> }) {
  const state = useStore(deck);
  const text = useStore(typing);
  const { show } = useStore(presenting);
  const { isOpen, path, masters, selection } = state;
  const [unreadable, setUnreadable] = useState<string>();
  useEffect(() => {
    // The rejection is caught here and becomes the text shown in place of the editor.
    opening.catch(error => setUnreadable(failedToRead(texts.notRead, error)));
  }, [opening]);

  // `saving` is declared two statements further down. That works because the arrow reads it only
  // when called; calling it while this hook runs would throw.
  const cowork = useCowork({ path, ...deckRoom, save: () => void saving.save() });
  // What `relayOps` returns serves as the cleanup, run when the room changes or the tab goes away.
  useEffect(() => cowork.room && relayOps(cowork.room), [cowork.room]);
  const saving = useSaving(useSavedInRoom(deckFile, cowork));
  const isInStrip = useStore(keyboard).pane === "strip";
  const isEditing = isOpen && !show;
  // Runs when the deck has opened and again when a show ends. By then the page has already lost
  // `inert`, under which nothing in it could take the keyboard.
  useLayoutEffect(() => {
    if (isEditing) focus();
  }, [isEditing]);
  const scene = sceneOf(state);
  const situation = { ...state, scene, text, saving, isInStrip };
  const { onContextMenu, pointerMenu } = usePointerMenu(situation);

  // This return has to stay below all hooks, since React needs the same hooks in the same order at
  // each render.
  if (unreadable) return <NotOpened icon="warning">{unreadable}</NotOpened>;
  // The notice with this button goes away along with the master view, so the keyboard is handed on
  // rather than lost.
  const leave = (
    <Button small onClick={() => leaveMasterView().then(focus)}>
      {texts.closeMaster}
    </Button>
  );
  return (
    <>
      <div className="slides-page" inert={show !== undefined}>
        <DocumentFrame
          {...{ path, saving, focus }}
          {...commandsOf(situation)}
          state={isOpen ? (state.isDirty ? "dirty" : "clean") : "loading"}
          untitled={texts.untitled}
          extension="pptx"
          suggestTitle={deckTitle}
          agent={deckAgent}
          aside={<CoworkControls cowork={cowork} />}
        >
          {masters && <Notice action={leave}>{texts.masterView}</Notice>}
          {isOpen && !scene && <Empty icon="screen">{texts.noSlides}</Empty>}
          {scene && (
            // biome-ignore lint/a11y/noStaticElementInteractions: its panes take the keyboard
            <div
              className="deck-panes"
              onFocus={({ target }) => keyboardCameTo(target)}
              onPointerDownCapture={beforePointer}
              onKeyDownCapture={({ nativeEvent }) => beforePress(nativeEvent)}
              onContextMenu={onContextMenu}
            >
              <Strip state={state} />
              <Canvas scene={scene} selection={selection} isMaster={masters !== undefined}>
                {!masters && isBlank(state) && <FirstStep />}
              </Canvas>
              {!masters && <Notes slideIndex={state.slideIndex} revision={state.revision} />}
            </div>
          )}
          {pointerMenu}
        </DocumentFrame>
      </div>
      <Presenter />
    </>
  );
}

/** A new deck is one white slide, which says nothing of how to begin. */
function FirstStep() {
  // Offered only on a blank deck outside the master view. The title is added first, and typing
  // then starts in what `addTitle` gives back.
  return (
    <div className="first-step" data-theme="light">
      <Button
        onClick={() =>
          startCommand({ label: texts.addHeading, run: () => startTyping({ after: addTitle() }) })
        }
      >
        {texts.addHeading}
      </Button>
      <p>{texts.orAsk}</p>
    </div>
  );
}

/** Gives the keyboard to the text that is open, else to the pane that had it, or has what was made. */
function focus(): void {
  // An open text comes first, so that returning from the frame or a show goes on where the typing
  // was.
  const { session } = typing.now;
  if (session) session.view.focus();
  else focusPane();
}
