import { useState } from "react";
import { Button, IconButton } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { useMediaQuery } from "../use-media-query.ts";
import "./sources.css";

/**
 * Whether the sources stand beside the thread, and the way to show and hide them. An answer brings them along, but
 * where they would cover it they come only when the reader asks. In the rail they cover nothing.
 */
export function useSourcesPanel(inRail: boolean) {
  const { dispatch } = useAppStore();
  const open = useAppValue(state => state.sourcesOpen);
  const isNarrow = useMediaQuery("(max-width: 50rem)");
  const [asked, setAsked] = useState(false);
  return {
    shown: open && (asked || inRail || !isNarrow),
    show(open: boolean) {
      setAsked(open);
      dispatch({ type: "sourcesOpen", open });
    },
  };
}

/** What the answers of the thread lean on. */
export function SourcesPanel({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const sources = useAppValue(state => state.sources);
  const [first] = sources;
  return (
    <aside className="sources" aria-label={t("sources")}>
      <header className="sources-head">
        <div>
          <small>{t("sources")}</small>
          <h2>{first?.title ?? t("sources")}</h2>
          {first && (
            <p>
              {first.scope}
              {first.page ? ` · ${t("sourcePage")} ${first.page}` : ""}
            </p>
          )}
        </div>
        <IconButton small icon="close" label={t("close")} onClick={onClose} />
      </header>
      <ol className="sources-list scroll">
        {sources.map(({ n, scope, title, snippet }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two answers may use one number
          <li key={index} className="source">
            <small>
              [{n}] · {scope}
            </small>
            <strong>{title}</strong>
            {snippet && <p>{snippet}</p>}
          </li>
        ))}
      </ol>
      <footer className="sources-foot">
        {first && (
          <Button
            icon="plus"
            onClick={() =>
              dispatch({
                type: "attach",
                item: { type: "drive_entity", id: first.entity, title: first.title },
              })
            }
          >
            {t("addToChat")}
          </Button>
        )}
        <p>{t("sourcesHint")}</p>
      </footer>
    </aside>
  );
}
