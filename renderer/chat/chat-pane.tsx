/*
 * Lays out the chat as a header, the timeline and the composer, with the sources panel beside them
 * when it is open. `sideRail` picks the header: one with the title and the sources button, or one
 * with only the button that folds the rail. The state of the sources panel is held once in
 * `ChatPane`, so the header's button and the panel's own close act on the same value. Whether the
 * rail is folded belongs to the parent, which hears of a press through `onToggleRail`.
 */
import { useEffect } from "react";
import { Button, IconButton } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";
import { Composer } from "./composer.tsx";
import { prepareAnswers } from "./message-view.tsx";
import { SourcesPanel, useSourcesPanel } from "./sources-panel.tsx";
import { Timeline } from "./timeline.tsx";
import "./chat.css";

export interface ChatPaneProps {
  /** It stands beside another pane. */
  sideRail?: boolean;
  /** The rail is folded to its button. */
  railGon?: boolean;
  onToggleRail?: () => void;
}

/** The conversation with Pirro: alone in the window, or as a rail beside a pane. */
export function ChatPane({ sideRail = false, railGon = false, onToggleRail }: ChatPaneProps) {
  const { t } = useI18n();
  const sources = useSourcesPanel(sideRail);
  useEffect(prepareAnswers, []);
  // `railGon` counts only in a rail. A folded body stays mounted but `inert`, so it keeps its
  // state and takes neither focus nor clicks.
  const folded = sideRail && railGon;
  return (
    <section
      className="chat"
      aria-label={t("pirroLabel")}
      data-rail={sideRail}
      data-folded={folded}
    >
      <div className="chat-main">
        {sideRail ? (
          <RailHeader folded={folded} onToggle={onToggleRail} />
        ) : (
          <ConversationHeader sources={sources} />
        )}
        <div className="chat-body" inert={folded}>
          <Timeline />
          <Composer />
        </div>
      </div>
      {sources.shown && !folded && <SourcesPanel onClose={() => sources.show(false)} />}
    </section>
  );
}

function ConversationHeader({ sources }: { sources: ReturnType<typeof useSourcesPanel> }) {
  const { t } = useI18n();
  const isEmpty = useAppValue(state => !state.messages.length);
  const hasSources = useAppValue(state => state.sources.length > 0);
  const title = useAppValue(
    ({ conversations, activeId }) => conversations.find(({ id }) => id === activeId)?.title,
  );
  // Stands after the hooks, which React needs in the same order at each drawing.
  if (isEmpty) return null;
  return (
    <header className="chat-head">
      <div>
        <h1>{title || t("newChat")}</h1>
        <p>{t("pirroLabel")}</p>
      </div>
      {hasSources && (
        <Button
          small
          icon="quote"
          aria-expanded={sources.shown}
          onClick={() => sources.show(!sources.shown)}
        >
          {t("sourcesShort")}
        </Button>
      )}
    </header>
  );
}

function RailHeader({ folded, onToggle }: { folded: boolean; onToggle?: () => void }) {
  const { t } = useI18n();
  // One message is enough to keep the fold button, whatever the flag says.
  const leaving = useAppValue(state => state.veTrangChu && !state.messages.length);
  if (leaving) return null;
  return (
    <header className="chat-head">
      <IconButton
        small
        icon="sidePanel"
        label={t(folded ? "showPirroChat" : "hidePirroChat")}
        aria-expanded={!folded}
        onClick={onToggle}
      />
    </header>
  );
}
