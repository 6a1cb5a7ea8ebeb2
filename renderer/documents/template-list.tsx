/*
 * Offers templates as tiles, each of which asks the bridge for a new document made from that
 * template. The list comes from the parent already filtered, and nothing is fetched or kept here.
 */
import type { DocumentKind, TemplateEntry } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import { FileIcon } from "./file-icon.tsx";
import { oneAtATime } from "./one-at-a-time.ts";

/**
 * Created once for the module, so all tiles and renders share one wrapper. Inside the component,
 * each render would make a new one that knows nothing of a call still running.
 */
const openCopy = oneAtATime((kind: DocumentKind, path: string) =>
  tavri()?.docTabs.newFromTemplate(kind, path),
);

/** Templates to begin a document from; nothing without one. */
export function TemplateList({ templates }: { templates: TemplateEntry[] }) {
  const { t } = useI18n();
  // Must stay below the hook, since React needs the same hooks on each render.
  if (!templates.length) return null;
  return (
    <section className="templates">
      <h3>{t("dmTemplate")}</h3>
      <div className="recent-grid">
        {templates.map(({ path, name, kind, builtin }) => (
          <button
            key={path}
            type="button"
            className="recent-tile"
            title={fillPlaceholder(t("dmNewFromTemplate"), "{ten}", name)}
            onClick={() => openCopy(kind, path)}
          >
            <FileIcon ten={name} kind={kind} />
            <span className="recent-name">{name}</span>
            <span className="recent-note">{t(builtin ? "dmTemplate" : "dmTemplateYours")}</span>
          </button>
        ))}
      </div>
    </section>
  );
}
