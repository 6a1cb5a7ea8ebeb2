/*
 * Draws recent files in two forms, a tile for the grid and a list with a heading. Both only show
 * what they are given, in the given order, and hand a press to the caller's `onOpen`. Times are
 * worded when drawn and nothing here redraws as time passes, so "yesterday" comes up to date at
 * the next render.
 */
import type { RecentFile } from "../../bridge/records/index.ts";
import { useI18n } from "../i18n/index.ts";
import { FileIcon } from "./file-icon.tsx";
import { kindTexts } from "./kinds.ts";
import { recentTimeLabel } from "./times.ts";

/** One recent file in the grid. */
export function RecentFileTile({ file, onOpen }: { file: RecentFile; onOpen: () => void }) {
  const { t } = useI18n();
  return (
    <button type="button" className="recent-tile" title={file.path} onClick={onOpen}>
      <FileIcon ten={file.name} kind={file.kind} />
      <span className="recent-name">{file.name}</span>
      <span className="recent-note">{recentTimeLabel(file.at, t("dmYesterday"))}</span>
    </button>
  );
}

/** The recent files line by line. */
export function RecentList({
  files,
  onOpen,
}: {
  /**
   * The path is each row's React key, so no two files may share one.
   */
  files: RecentFile[];
  /**
   * Gets the file pressed, as one handler serves the whole list; a tile's handler takes nothing.
   */
  onOpen: (file: RecentFile) => void;
}) {
  const { t } = useI18n();
  return (
    <div className="recent-list">
      <div className="recent-head">
        <span>{t("dmColName")}</span>
        <span>{t("dmColOpened")}</span>
      </div>
      {files.map(file => (
        <button
          key={file.path}
          type="button"
          className="recent-row"
          title={`${file.name}\n${file.path}`}
          onClick={() => onOpen(file)}
        >
          <FileIcon ten={file.name} kind={file.kind} />
          <span className="recent-text">
            <span className="recent-name">{file.name}</span>
            <span className="recent-note">{t(kindTexts[file.kind].subKey)}</span>
          </span>
          <span className="recent-note">{recentTimeLabel(file.at, t("dmYesterday"))}</span>
        </button>
      ))}
    </div>
  );
}
