import { type RefObject, useEffect, useRef } from "react";
import { texts } from "../texts.ts";
import type { Block } from "./html.ts";
import type { PreviewReply, PreviewRequest } from "./worker.ts";

const startWorker = () => new Worker(new URL("./worker.ts", import.meta.url), { type: "module" });

/** The text as it will look, kept beside the place where the user is typing. */
export function Preview({
  text,
  folder,
  field,
}: {
  text: string;
  folder: string | undefined;
  field: RefObject<HTMLTextAreaElement | null>;
}) {
  const page = useRef<HTMLElement>(null);
  const shown = useRef<readonly Block[]>([]);
  const worker = useRef<Worker>(undefined);

  useEffect(() => {
    const started = startWorker();
    worker.current = started;
    started.onmessage = ({ data }: MessageEvent<PreviewReply>) => {
      if (page.current) showBlocks(page.current, shown.current, data.blocks);
      shown.current = data.blocks;
    };
    return () => started.terminate();
  }, []);

  useEffect(() => {
    const request: PreviewRequest = { text, folder, footnotes: texts.footnotes };
    worker.current?.postMessage(request);
  }, [text, folder]);

  useEffect(() => {
    const follow = () => {
      const caret = field.current?.selectionStart ?? 0;
      const next = shown.current.findIndex(block => block.start > caret);
      const here = next < 0 ? shown.current.length - 1 : next - 1;
      page.current?.children[here]?.scrollIntoView({ block: "nearest" });
    };
    const element = field.current;
    element?.addEventListener("selectionchange", follow);
    return () => element?.removeEventListener("selectionchange", follow);
  }, [field]);

  // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling part must be reachable by keyboard
  return <article ref={page} className="preview" aria-label={texts.preview} tabIndex={0} />;
}

/** Changes only the blocks that differ: pictures stay loaded and long texts stay quick. */
function showBlocks(page: HTMLElement, before: readonly Block[], now: readonly Block[]): void {
  const shorter = Math.min(before.length, now.length);
  let head = 0;
  while (head < shorter && before[head]?.html === now[head]?.html) head++;
  let tail = 0;
  while (tail < shorter - head && before.at(-1 - tail)?.html === now.at(-1 - tail)?.html) tail++;
  const fresh = now.slice(head, now.length - tail).map(({ html }) => {
    const block = document.createElement("div");
    block.className = "block";
    block.innerHTML = html;
    return block;
  });
  for (const old of [...page.children].slice(head, before.length - tail)) old.remove();
  const next = page.children[head] ?? null;
  for (const block of fresh) page.insertBefore(block, next);
}

/** The whole text as HTML, for printing. */
export function renderHtml(text: string, folder: string | undefined): Promise<string> {
  const worker = startWorker();
  return new Promise<string>((resolve, reject) => {
    worker.onerror = () => reject(new Error(texts.previewFailed));
    worker.onmessage = ({ data }: MessageEvent<PreviewReply>) => {
      if (data.done) resolve(data.blocks.map(({ html }) => html).join("\n"));
    };
    const request: PreviewRequest = { text, folder, footnotes: texts.footnotes };
    worker.postMessage(request);
  }).finally(() => worker.terminate());
}
