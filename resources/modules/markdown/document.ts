import { type RefObject, useCallback, useEffect, useRef, useState } from "react";
import type { MarkdownSaveRequest } from "../../../bridge/records/markdown.ts";
import { linkRewrites, rewriteLinks } from "../../../main/markdown/references/index.ts";
import { type FileForm, fromFile, nameFrom, newFileForm, toFile } from "./file-form.ts";
import { tavri } from "./tavri.ts";
import { failed, filled, texts } from "./texts.ts";
import { typeInto } from "./type-into.ts";

export type SaveOptions = Pick<MarkdownSaveRequest, "mode" | "dich" | "tenLuu">;

export interface OpenDocument {
  readonly path: string | null;
  /** The text as the preview shows it. */
  readonly text: string;
  readonly isUntitled: boolean;
  readonly state: "loading" | "clean" | "dirty" | "saving" | "unreadable";
  readonly problem: string | undefined;
  setProblem(problem: string | undefined): void;
  /** To be called whenever the field has changed. */
  edited(): void;
  /** True when the document is saved, false when the user has changed their mind or it failed. */
  save(options?: SaveOptions): Promise<boolean>;
}

/** The document behind the field: reads it, knows whether it has changed, and saves it. */
export function useDocument(field: RefObject<HTMLTextAreaElement | null>): OpenDocument {
  const [path, setPath] = useState<string | null>(null);
  const [isUntitled, setUntitled] = useState(false);
  const [text, setText] = useState("");
  const [state, setState] = useState<OpenDocument["state"]>("loading");
  const [problem, setProblem] = useState<string>();
  /** What the file holds. Nothing is saved before it is known: the field would empty the file. */
  const stored = useRef<{ text: string; form: FileForm }>(undefined);
  const saving = useRef<Promise<unknown>>(Promise.resolve());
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

  const save = useCallback(
    (options: SaveOptions = {}) => {
      const saved = saving.current.then(async () => {
        if (!stored.current || !field.current) return false;
        const sent = field.current.value;
        setState("saving");
        setProblem(undefined);
        const answer = await tavri.document
          .save({
            ...options,
            text: toFile(sent, stored.current.form),
            suggestedName: nameFrom(sent),
          })
          .catch((error: Error) => ({ ok: false as const, error: error.message }));
        if (!answer.ok) setProblem(failed(texts.notSaved, answer.error));
        if (answer.ok && "path" in answer) {
          stored.current = { ...stored.current, text: sent };
          setPath(answer.path);
          setUntitled(await tavri.document.isUntitled(answer.path));
          if (answer.imageRewrites) {
            const changes = new Map(answer.imageRewrites.map(({ from, to }) => [from, to]));
            stored.current.text = rewriteLinks(sent, changes);
            rewriteField(field.current, changes);
          }
        }
        // Whoever typed during the save has unsaved work again.
        read();
        return answer.ok && "path" in answer;
      });
      saving.current = saved.catch(() => {});
      return saved;
    },
    [field, read],
  );

  useEffect(() => {
    load()
      .then(async loaded => {
        stored.current = loaded;
        if (field.current) field.current.value = loaded.text;
        setPath(loaded.path);
        setUntitled(loaded.path !== null && (await tavri.document.isUntitled(loaded.path)));
        read();
        field.current?.focus();
      })
      .catch((error: Error) => {
        setState("unreadable");
        const isOtherText = error.message.includes("not UTF-8");
        setProblem(isOtherText ? texts.notText : filled(texts.notRead, error.message));
      });
  }, [field, read]);

  useEffect(
    () =>
      tavri.document.onCloseSave(async () => {
        const saved = await save();
        tavri.document.closeSaved(saved && field.current?.value === stored.current?.text);
      }),
    [field, save],
  );

  return { path, text, isUntitled, state, problem, setProblem, edited, save };
}

async function load(): Promise<{ path: string | null; text: string; form: FileForm }> {
  const path = await tavri.document.pending();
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
