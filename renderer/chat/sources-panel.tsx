import { Button, IconButton } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import "./sources.css";

/** What the answers of the thread lean on. */
export function SourcesPanel() {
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
              {first.page ? ` · tr. ${first.page}` : ""}
            </p>
          )}
        </div>
        <IconButton
          small
          icon="close"
          label={t("close")}
          onClick={() => dispatch({ type: "sourcesOpen", open: false })}
        />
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
