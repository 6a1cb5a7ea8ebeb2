import { useEffect, useReducer, useState } from "react";
import { Failure } from "../../../main/common/failures.ts";
import {
  errorOf,
  failedToRead,
  isForFile,
  saveRequestFor,
  say,
  titleOf,
  useSaving,
} from "../common/index.ts";
import { type Camera, newDocument } from "./project/document.ts";
import { Project } from "./project/project.ts";
import { accepted, tavri } from "./tavri.ts";

export const untitled = say("Dự án 3D chưa đặt tên", "Untitled 3D project");

interface Opened {
  readonly project: Project;
  readonly path: string | null;
  readonly isLoading?: true;
  /** Why the page's file cannot be shown. Nothing is saved then: an empty project would take its place. */
  readonly unreadable?: string;
}

const blank = () => new Project(newDocument(untitled));

/** The project of this page: reads it, draws the page anew when it changes, and saves it. */
export function useProject(camera: () => Camera | undefined) {
  const [opened, setOpened] = useState<Opened>(() => ({
    project: blank(),
    path: null,
    isLoading: true,
  }));
  const [, redraw] = useReducer(count => count + 1, 0);
  const { project } = opened;
  project.onChange = () => {
    tavri.project.setDirty(project.isDirty);
    redraw();
  };

  useEffect(() => {
    void tavri.project.pending().then(async path => {
      if (path === null && isForFile())
        return setOpened(
          unreadableAt(path, new Failure("FILE_GONE", "This project's file is gone.")),
        );
      setOpened(
        path === null
          ? { project: blank(), path }
          : await openedFrom(path, async () => accepted(await tavri.project.read(path)).bytes),
      );
    });
    return tavri.project.onRenamed(path => setOpened(now => ({ ...now, path })));
  }, []);

  const title = opened.path ? titleOf(opened.path) : untitled;
  /** The title as the host takes it for a dialog. */
  const suggestedName =
    title
      .replace(/\.{2,}|[\\/:*?<>|"\p{Cc}]/gu, "_")
      .slice(0, 80)
      .trim() || untitled;

  const saving = useSaving({
    isDirty: () => project.isDirty,
    async write(way) {
      if (opened.isLoading || opened.unreadable) return false;
      const { bytes, markSaved } = project.toArchive(
        camera() ?? project.document.manifest.viewport.camera,
      );
      const saved = accepted(
        await tavri.project.save({ ...saveRequestFor(way), bytes, suggestedName }),
      );
      if ("path" in saved) markSaved();
      return "path" in saved;
    },
  });

  /** The chosen project takes the place of this one. The host asks about unsaved work first. */
  async function open(): Promise<void> {
    const file = await tavri.project.open();
    // Without a project there is no frame that would show a failure.
    if (!file.ok && opened.unreadable) return setOpened(unreadableAt(opened.path, errorOf(file)));
    if (!file.ok) throw errorOf(file);
    if ("path" in file) setOpened(await openedFrom(file.path, async () => file.bytes));
  }

  return { ...opened, title, suggestedName, saving, open };
}

async function openedFrom(path: string, read: () => Promise<Uint8Array>): Promise<Opened> {
  try {
    return { project: Project.fromArchive(await read()), path };
  } catch (error) {
    return unreadableAt(path, error);
  }
}

function unreadableAt(path: string | null, error: unknown): Opened {
  const text = say("Không mở được dự án này: {reason}", "This project cannot be opened: {reason}");
  return { project: blank(), path, unreadable: failedToRead(text, error) };
}
