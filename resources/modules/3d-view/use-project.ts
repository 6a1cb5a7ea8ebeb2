import { useEffect, useReducer, useState } from "react";
import type { ThreedSaveRequest } from "../../../bridge/records/threed.ts";
import { failed, type SaveWay, say, useSaving } from "../common/index.ts";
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
      setOpened(
        path === null
          ? { project: blank(), path }
          : await openedFrom(path, async () => accepted(await tavri.project.read(path)).bytes),
      );
    });
    return tavri.project.onRenamed(path => setOpened(now => ({ ...now, path })));
  }, []);

  const saving = useSaving({
    isDirty: () => project.isDirty,
    async write(way) {
      if (opened.isLoading || opened.unreadable) return false;
      const { bytes, markSaved } = project.toArchive(
        camera() ?? project.document.manifest.viewport.camera,
      );
      const saved = accepted(
        await tavri.project.save({ ...requestFor(way), bytes, suggestedName: untitled }),
      );
      if ("path" in saved) markSaved();
      return "path" in saved;
    },
  });

  /** The chosen project takes the place of this one, which is saved first. */
  async function open(): Promise<void> {
    if (project.isDirty && !(await saving.save())) return;
    const file = accepted(await tavri.project.open());
    if ("path" in file) setOpened(await openedFrom(file.path, async () => file.bytes));
  }

  return { ...opened, saving, open };
}

async function openedFrom(path: string, read: () => Promise<Uint8Array>): Promise<Opened> {
  try {
    return { project: Project.fromArchive(await read()), path };
  } catch (error) {
    return {
      project: blank(),
      path,
      unreadable: failed(
        say("Không mở được dự án này: {reason}", "This project cannot be opened: {reason}"),
        error,
      ),
    };
  }
}

function requestFor(way: SaveWay): Pick<ThreedSaveRequest, "mode" | "dich" | "tenLuu"> {
  if (way.to === "place") return { mode: "saveAs", dich: way.place, tenLuu: way.fileName };
  return { mode: way.to === "dialog" ? "saveAs" : "save" };
}
