/** The boxes and file dialogs of the host. */
import { readFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import { platform } from "../../platform/current.ts";
import type { Window } from "../../platform/index.ts";
import { dialogParent } from "../common/documents/index.ts";
import { showOpenDialogRemembered } from "../common/remembered-dialogs.ts";
import { slidesMessage } from "./messages/index.ts";
import type { SlidesSession } from "./session/session.ts";
import { sessionEditorViews } from "./views.ts";

const pickers = {
  image: ["dlgInsertImage", "filterImages", "png jpg jpeg gif bmp webp tif tiff"],
  video: ["dlgInsertVideo", "filterVideo", "mp4 m4v mov webm avi"],
  audio: ["dlgInsertAudio", "filterAudio", "mp3 wav m4a aac ogg"],
  model: ["dlgInsert3d", "filter3d", "glb gltf"],
} as const;

export interface PickedFile {
  path: string;
  name: string;
  /** In lower case, without the dot. */
  ext: string;
  bytes: Uint8Array;
}

/** The window in which a deck is edited. */
export function dialogParentWindow(session: SlidesSession): Window | undefined {
  const [view] = sessionEditorViews(session);
  return view ? dialogParent(view.page) : platform.windows.focused();
}

/** Asks for a file to put into a deck, and reads it. Nothing when the user cancels. */
export async function pickFile(
  session: SlidesSession,
  kind: keyof typeof pickers,
): Promise<PickedFile | undefined> {
  const [title, filter, extensions] = pickers[kind];
  const { filePaths } = await showOpenDialogRemembered(dialogParentWindow(session), {
    title: slidesMessage(title),
    filters: [{ name: slidesMessage(filter), extensions: extensions.split(" ") }],
  });
  const [path] = filePaths;
  if (!path) return undefined;
  const ext = extname(path).slice(1).toLowerCase();
  return { path, name: basename(path), ext, bytes: await readFile(path) };
}

/** Resolves when the user has read it. */
export async function warn(
  parent: Window | undefined,
  message: string,
  detail: string,
): Promise<void> {
  const buttons = [slidesMessage("legacyPptOk")];
  await platform.dialogs.message(parent, { kind: "warning", message, detail, buttons });
}
