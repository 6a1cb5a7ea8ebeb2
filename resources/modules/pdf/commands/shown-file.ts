import { state } from "../editor.ts";
import { requestOf } from "../edits/request.ts";
import { allTried } from "../edits/trials.ts";
import { finishTyping, textInTurn } from "../edits/typing.ts";
import { outcomeOf, readerOf } from "../file.ts";
import type { Reader } from "../reader/index.ts";
import { tavri } from "../tavri.ts";

/** The document as it is shown. */
export interface ShownFile {
  readonly path: string;
  /** Pages by their places, as PNG in Base64. */
  draw(places: readonly number[], dpi: number): Promise<string[]>;
}

/**
 * Lends the document with its unsaved edits, which stay unsaved. Undefined when an edit could not be kept: the user has
 * been told.
 */
export async function withShownFile<T>(use: (file: ShownFile) => Promise<T>) {
  const shown = await textInTurn(editedCopy);
  if (!shown) return undefined;
  const { path, reader } = shown;
  if (reader) return use({ path, draw: (places, dpi) => drawn(reader, places, dpi) });
  const draw: ShownFile["draw"] = async (places, dpi) => {
    const reader = await readerOf(path);
    return drawn(reader, places, dpi).finally(reader.close);
  };
  return use({ path, draw }).finally(() => tavri.document.dropCopy(path));
}

/** The file itself, with its reader, when nothing was changed since it was read. */
async function editedCopy(): Promise<{ path: string; reader?: Reader } | undefined> {
  if (!(await finishTyping()) || !(await allTried())) return undefined;
  const { path, reader, edits, past, written } = state;
  if (!path || !reader) return undefined;
  if (!past.length && !written) return { path, reader };
  const request = await requestOf(edits, reader, () => tavri.document.fills(path));
  return outcomeOf(await tavri.document.copyWithEdits({ ...request, path }));
}

async function drawn(reader: Reader, places: readonly number[], dpi: number): Promise<string[]> {
  const pictures: string[] = [];
  for (const place of places) {
    const page = await reader.page(place);
    const canvas = await page.draw(page.view(dpi / 72), 1);
    page.rest();
    pictures.push(canvas?.toDataURL().split(",")[1] ?? "");
  }
  return pictures;
}
