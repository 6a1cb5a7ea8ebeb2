/*
 * Lists the user's documents with a kind filter and a preview of the selected one, which can be
 * attached to the chat or opened in Telvo. The entries come over the bridge into state, and each
 * render turns them into rows, picks the selection from those rows and falls back to a notice when
 * there are none. In the organisation scope nothing is fetched and only the notice shows.
 */
import { useEffect, useState } from "react";
import type { LibraryEntry } from "../../bridge/records/index.ts";
import { Button, Empty, Spinner } from "../../ui/index.ts";
import { useTelvoLinks } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { FileIcon } from "../documents/index.ts";
import { type MessageKey, useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import "./library-pane.css";
import { type KindFilter, kindsOf, type LibraryRow, rowsOf } from "./rows.ts";

type Scope = "personal" | "org";

/** The user's own documents; undefined until they have been looked for. */
function useLibrary(scope: Scope): LibraryEntry[] | undefined {
  // Undefined and an empty array mean different things: the first shows the loading notice, the
  // second says that there are no documents.
  const [entries, setEntries] = useState<LibraryEntry[]>();
  useEffect(() => {
    // Entries fetched earlier stay in state here, so the pane has to check the scope itself before
    // it uses them. Coming back to "personal" fetches again.
    if (scope === "org") return;
    let wanted = true;
    tavri()
      ?.docTabs.library()
      .catch(() => [])
      .then(list => {
        // A failed request arrives here as an empty list, which ends the loading notice. The flag
        // drops an answer that comes after the scope has changed or the pane has gone.
        if (wanted) setEntries(list);
      });
    return () => {
      wanted = false;
    };
  }, [scope]);
  return entries;
}

/** The user's documents in one list, each to be given to the chat or opened in Telvo. */
export function LibraryPane() {
  const i18n = useI18n();
  const { t } = i18n;
  const { state, dispatch } = useAppStore();
  const telvo = useTelvoLinks();
  // Both the route and the signed-in mode must say "org". A route that asks for it while the
  // account is in another mode falls back to "personal".
  const scope = useAppValue(({ route, auth }) =>
    route.name === "library" && route.scope === "org" && auth?.mode === "org" ? "org" : "personal",
  );
  const entries = useLibrary(scope);
  const [filter, setFilter] = useState<KindFilter>("all");
  const [chosen, setChosen] = useState<string>();

  // The scope check keeps personal entries left in state from showing under the organisation
  // heading.
  const rows = scope === "personal" && entries ? rowsOf(entries, filter, i18n) : [];
  // The choice is kept as an id and looked up again on each render. If the filter hides the chosen
  // row, the first one takes its place in the preview; when the filter shows it again, the choice
  // returns. With no rows this is undefined and the preview is left out.
  const selected = rows.find(({ id }) => id === chosen) ?? rows[0];

  // The state is read on the click, so this leads to the chat active at that moment, not at the
  // last render.
  const backToChat = () =>
    dispatch({ type: "route", route: { name: "chat", id: state().activeId } });
  const newDocument = () => {
    dispatch({ type: "route", route: { name: "telvo" } });
    void tavri()?.docTabs.open("docs");
  };
  // The extension is what follows the last dot: "plan.v2.docx" gives "docx", and a title without a
  // dot gives undefined. The row's id also serves as the attachment's path.
  const addToChat = ({ id, title, sizeBytes }: LibraryRow) => {
    const ext = title.includes(".") ? title.split(".").at(-1) : undefined;
    dispatch({
      type: "attach",
      item: { type: "local_upload_entity", id, title, path: id, ext, sizeBytes },
    });
    // Comes after the attachment has been dispatched, so the chat opens with it already in the
    // store.
    backToChat();
  };

  return (
    <main className="library" aria-label={t("library")}>
      <header className="library-head">
        <Button look="quiet" small icon="arrowLeft" onClick={backToChat}>
          {t("backToChat")}
        </Button>
        <div className="library-title">
          <h1>{scope === "org" ? "KORVO Drive" : "Telvo"}</h1>
          <p>{t(scope === "org" ? "orgSub" : "personalSub")}</p>
        </div>
        {scope === "personal" && (
          <>
            <Button icon="pencil" onClick={newDocument}>
              {t("newDoc")}
            </Button>
            <Button icon="external" onClick={() => telvo.openApp()}>
              {t("openTelvo")}
            </Button>
          </>
        )}
      </header>
      <div className="library-filters">
        {(["all", ...kindsOf(entries ?? [])] as const).map(kind => (
          <button
            key={kind}
            type="button"
            className="library-filter"
            aria-pressed={kind === filter}
            onClick={() => setFilter(kind)}
          >
            {kind === "all" ? t("filterAll") : kind}
          </button>
        ))}
      </div>
      <div className="library-body">
        <div className="library-list scroll">
          {rows.length === 0 && <LibraryNotice scope={scope} entries={entries} />}
          {rows.map(row => (
            <button
              key={row.id}
              type="button"
              className="library-row"
              aria-pressed={row === selected}
              onClick={() => setChosen(row.id)}
            >
              <FileIcon ten={row.title} kind={row.kind} />
              <span className="library-name">{row.title}</span>
              <span>{row.kind}</span>
              <span>{row.updated}</span>
              <span className="library-size">{row.size}</span>
            </button>
          ))}
        </div>
        {selected && (
          <aside className="library-preview scroll">
            <FileIcon ten={selected.title} kind={selected.kind} />
            <h2>{selected.title}</h2>
            <p>{selected.path}</p>
            <p>
              {selected.size} · {selected.status}
            </p>
            <Button look="primary" icon="chat" onClick={() => addToChat(selected)}>
              {t("addToChat")}
            </Button>
            <Button icon="external" onClick={() => telvo.openEntity(selected.id)}>
              {t("openInTelvo")}
            </Button>
          </aside>
        )}
      </div>
    </main>
  );
}

/** Why there is no file to show. */
function LibraryNotice({ scope, entries }: { scope: Scope; entries: LibraryEntry[] | undefined }) {
  const { t } = useI18n();
  // Checked before the texts below, which would otherwise report an empty folder while the request
  // is still running.
  if (scope === "personal" && !entries) {
    return <Empty title={<Spinner label={t("libLoading")} />}>{t("libLoading")}</Empty>;
  }
  // Reached only when no row is visible. With 4 entries and a filter that matches none, the length
  // is 4 and the text is "libNoMatch"; with 0 entries it is "libEmpty".
  const text: MessageKey =
    scope === "org" ? "libOrgNoServer" : entries?.length ? "libNoMatch" : "libEmpty";
  return <Empty icon="folder">{t(text)}</Empty>;
}
