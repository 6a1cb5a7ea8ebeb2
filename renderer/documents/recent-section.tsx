/*
 * Draws the recently opened files and the matching templates under a single search box. Two hooks
 * fetch the raw lists over the bridge into state, and each render derives what is visible from
 * them, so typing, sorting or filtering makes no new request. The search text narrows both lists,
 * while sort order and format reach the recent files alone. Opening a file goes through the bridge
 * first and may then change the route.
 */
import { useEffect, useState } from "react";
import type { DocTabInfo, RecentFile, TemplateEntry } from "../../bridge/records/index.ts";
import { screenOf } from "../../main/common/file-types.ts";
import { Empty, Icon, IconButton, MenuButton, MenuItem, SearchField } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { type FormatFilter, findRecent, findTemplates, type SortOrder } from "./find-files.ts";
import { docKinds } from "./kinds.ts";
import { RecentFileTile, RecentList } from "./recent-files.tsx";
import { TemplateList } from "./template-list.tsx";

/**
 * With "as const" the orders and keys stay literal types, so they fit setOrder and t without
 * casts.
 */
const sortOrders = [
  { order: "moi", key: "dmSortNewest" },
  { order: "cu", key: "dmSortOldest" },
  { order: "ten", key: "dmSortByName" },
] as const;

/** Asked for again whenever the tabs change: a file just opened is the newest. */
function useRecentFiles(tabs: DocTabInfo[]): RecentFile[] {
  const [files, setFiles] = useState<RecentFile[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tabs are the occasion, not an input
  useEffect(() => {
    // Belongs to this run of the effect alone. When the tabs change again, the cleanup clears it
    // before the next request starts, so a slow earlier answer can't overwrite a later one.
    let wanted = true;
    // Without a bridge the whole chain stops here and the list stays as it is. A failed request
    // does the same, so files already on screen remain.
    tavri()
      ?.docTabs.recent()
      .then(
        list => wanted && setFiles(list),
        () => {},
      );
    return () => {
      wanted = false;
    };
  }, [tabs]);
  return files;
}

function useTemplates(): TemplateEntry[] {
  const [templates, setTemplates] = useState<TemplateEntry[]>([]);
  useEffect(() => {
    const docTabs = tavri()?.docTabs;
    if (!docTabs) return;
    let wanted = true;
    // Each request catches its own failure, since a single rejection would make Promise.all drop
    // the answers of the other kinds. If three kinds answer [a], a failure and [b], the state
    // becomes [a, b], in the order of docKinds rather than of arrival.
    const lists = docKinds.map(({ kind }) => docTabs.templates(kind).catch(() => []));
    void Promise.all(lists).then(all => {
      if (wanted) setTemplates(all.flat());
    });
    return () => {
      wanted = false;
    };
  }, []);
  return templates;
}

/** The files opened last, and the templates that a search finds. */
export function RecentSection({ tabs }: { tabs: DocTabInfo[] }) {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const files = useRecentFiles(tabs);
  const templates = useTemplates();
  const [search, setSearch] = useState("");
  // "ds" shows the rows of a list and "luoi" the tiles of a grid. Both draw from the same shown
  // array, so switching keeps search, format and order.
  const [view, setView] = useState<"ds" | "luoi">("ds");
  const [order, setOrder] = useState<SortOrder>("moi");
  const [format, setFormat] = useState<FormatFilter>("all");

  const shown = findRecent(files, search, format, order);
  // A rejected open throws at the await, so the route stays where it was.
  const open = async ({ kind, path }: RecentFile) => {
    await tavri()?.docTabs.open(kind, path);
    // Only now: the 3D screen would bring up a project of its own choice.
    if (screenOf(kind) === "zunda") dispatch({ type: "route", route: { name: "zunda" } });
  };

  return (
    <section className="documents-section">
      <header className="recent-bar">
        <h2>{t("dmTepMoGanDay")}</h2>
        <MenuButton label={t("dmSortMenu")} face={<Icon name="filter" />}>
          {sortOrders.map(({ order: value, key }) => (
            <MenuItem key={value} chosen={value === order} onClick={() => setOrder(value)}>
              {t(key)}
            </MenuItem>
          ))}
          <hr className="menu-separator" />
          <div className="menu-heading">{t("dmFilterFormat")}</div>
          <MenuItem chosen={format === "all"} onClick={() => setFormat("all")}>
            {t("filterAll")}
          </MenuItem>
          {docKinds.map(({ kind, nameKey }) => (
            <MenuItem key={kind} chosen={kind === format} onClick={() => setFormat(kind)}>
              {t(nameKey)}
            </MenuItem>
          ))}
        </MenuButton>
        <fieldset className="recent-views" aria-label={t("dmViewList")}>
          <IconButton
            icon="grid"
            label={t("dmViewGrid")}
            aria-pressed={view === "luoi"}
            onClick={() => setView("luoi")}
          />
          <IconButton
            icon="list"
            label={t("dmViewList")}
            aria-pressed={view === "ds"}
            onClick={() => setView("ds")}
          />
        </fieldset>
      </header>
      <SearchField
        label={t("dmSearchPlaceholder")}
        value={search}
        onChange={event => setSearch(event.target.value)}
      />
      <TemplateList templates={findTemplates(templates, search)} />
      {shown.length === 0 ? (
        <Empty icon="file">{t(search.trim() ? "dmNoMatch" : "dmNoRecent")}</Empty>
      ) : view === "ds" ? (
        <RecentList files={shown} onOpen={open} />
      ) : (
        <div className="recent-grid">
          {shown.map(file => (
            <RecentFileTile key={file.path} file={file} onOpen={() => open(file)} />
          ))}
        </div>
      )}
    </section>
  );
}
