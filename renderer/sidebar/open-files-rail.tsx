import { useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import type { DocTabInfo } from "../../bridge/records/index.ts";
import { Icon } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { FileIcon, turnToTab, useDocTabs, visibleDocTabs } from "../documents/index.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";

const deadTexts = { crash: "dmTabDead", hang: "dmTabHang" } as const;

/** The open documents, one below the other; nothing without any. */
export function OpenFilesRail() {
  const { t } = useI18n();
  const tabs = visibleDocTabs(useDocTabs());
  if (!tabs.length) return null;
  return (
    <ul className="rail" aria-label={t("railTep")}>
      {tabs.map(tab => (
        <OpenFile key={tab.id} tab={tab} />
      ))}
    </ul>
  );
}

function OpenFile({ tab }: { tab: DocTabInfo }) {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const { id, title, kind, filePath, active, dead, closable } = tab;
  const closeLabel = fillPlaceholder(t("dmCloseTab"), "{ten}", title);
  // A name that needs two lines breaks before its extension, not within it.
  const stem = title.replace(/\.\w+$/, "");
  const row = useRef<HTMLLIElement>(null);
  useEffect(() => {
    if (active) row.current?.scrollIntoView({ block: "nearest" });
  }, [active]);
  return (
    <li ref={row} className="rail-file" data-dead={dead}>
      <button
        type="button"
        className="rail-open"
        aria-current={active ? "page" : undefined}
        title={dead ? fillPlaceholder(t(deadTexts[dead]), "{ten}", title) : (filePath ?? title)}
        onClick={() => {
          // The screen that is left gives up its place first, or the document would show there and be hidden again.
          flushSync(() => dispatch({ type: "route", route: { name: "telvo" } }));
          turnToTab(id);
        }}
      >
        <FileIcon ten={title} kind={kind} />
        <span className="rail-title">
          {stem}
          <wbr />
          {title.slice(stem.length)}
        </span>
      </button>
      {closable && (
        <button
          type="button"
          className="rail-close"
          aria-label={closeLabel}
          title={closeLabel}
          onClick={() => tavri()?.docTabs.close(id)}
        >
          <Icon name="close" size={12} />
        </button>
      )}
    </li>
  );
}
