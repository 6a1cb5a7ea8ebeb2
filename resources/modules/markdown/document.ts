import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import { Failure } from "../../../main/common/failures.ts";
import { linkRewrites, rewriteLinks } from "../../../main/markdown/references/index.ts";
import {
  errorOf,
  failed,
  isForFile,
  type Saving,
  saveRequestFor,
  useSaving,
} from "../common/index.ts";
import { type FileForm, fromFile, nameFrom, newFileForm, toFile } from "./file-form.ts";
import { historyOf } from "./history.ts";
import { tellThatPicturesStay } from "./pictures.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { typeInto } from "./type-into.ts";

export interface OpenDocument {
  readonly path: string | null;
  /** The text as the preview shows it. */
  readonly text: string;
  readonly isUntitled: boolean;
  readonly state: "loading" | "clean" | "dirty";
  /** Why the file cannot be shown. */
  readonly unreadable: string | undefined;
  readonly saving: Saving;
  /** To be called whenever the field has changed. */
  edited(): void;
}

/** The document behind the field: reads it, knows whether it has changed, and saves it. */
export function useDocument(field: RefObject<HTMLTextAreaElement | null>): OpenDocument {
  const [path, setPath] = useState<string | null>(null);
  const [isUntitled, setUntitled] = useState(false);
  const [text, setText] = useState("");
  const [state, setState] = useState<OpenDocument["state"]>("loading");
  const [unreadable, setUnreadable] = useState<string>();
  /** What the file holds. Nothing is saved before it is known: the field would empty the file. */
  const stored = useRef<{ text: string; form: FileForm }>(undefined);
  const reading = useRef<ReturnType<typeof setTimeout>>(undefined);

  /** Takes the field's text and tells everybody whether it is saved. */
  const read = useCallback(() => {
    clearTimeout(reading.current);
    const now = field.current?.value ?? "";
    const dirty = now !== stored.current?.text;
    setText(now);
    setState(dirty ? "dirty" : "clean");
    tavri.document.setDirty(dirty);
  }, [field]);

  const edited = useCallback(() => {
    // At once: the tab may be closed the next moment. Reading a long text after every key would slow typing.
    tavri.document.setDirty(true);
    setState("dirty");
    clearTimeout(reading.current);
    reading.current = setTimeout(read, 40);
  }, [read]);

  const saving = useSaving({
    isDirty: () => field.current?.value !== stored.current?.text,
    async write(way) {
      if (!stored.current || !field.current) return false;
      const sent = field.current.value;
      const written = toFile(sent, stored.current.form);
      const answer = await tavri.document.save({
        ...saveRequestFor(way),
        text: written,
        suggestedName: nameFrom(sent),
      });
      if (!answer.ok) throw errorOf(answer);
      if (!("path" in answer)) return false;
      const changes = new Map(answer.imageRewrites?.map(({ from, to }) => [from, to]));
      stored.current = {
        form: fromFile(written).form,
        text: changes.size ? rewriteLinks(sent, changes) : sent,
      };
      if (changes.size) rewriteField(field.current, changes);
      // They have come along to another folder, which may be that of a file on Drive.
      if (changes.size) void tellThatPicturesStay();
      setPath(answer.path);
      setUntitled(await tavri.document.isUntitled(answer.path));
      // Whoever typed during the save has unsaved work again.
      read();
      return true;
    },
  });

  useEffect(() => {
    if (field.current) historyOf(field.current);
    load()
      .then(async loaded => {
        stored.current = loaded;
        if (field.current) field.current.value = loaded.text;
        setPath(loaded.path);
        setUntitled(loaded.path !== null && (await tavri.document.isUntitled(loaded.path)));
        read();
      })
      .catch(error => setUnreadable(failed(texts.notRead, error)));
  }, [field, read]);

  return { path, text, isUntitled, state, unreadable, saving, edited };
}

async function load(): Promise<{ path: string | null; text: string; form: FileForm }> {
  const path = await tavri.document.pending();
  if (path === null && isForFile()) throw new Failure("FILE_GONE", "This note's file is gone.");
  if (path === null) return { path, text: "", form: newFileForm };
  return { path, ...fromFile(await tavri.document.read(path)) };
}

function rewriteField(field: HTMLTextAreaElement, changes: ReadonlyMap<string, string>): void {
  let { selectionStart, selectionEnd } = field;
  for (const { start, end, value } of linkRewrites(field.value, changes).reverse()) {
    if (field.value.slice(start, end) === value) continue;
    const longer = value.length - (end - start);
    if (end <= selectionStart) selectionStart += longer;
    if (end <= selectionEnd) selectionEnd += longer;
    typeInto(field, value, start, end);
  }
  field.setSelectionRange(selectionStart, selectionEnd);
}
