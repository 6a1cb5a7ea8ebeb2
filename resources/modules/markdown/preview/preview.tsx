import { type MouseEvent, type RefObject, useEffect, useRef } from "react";
import { worded } from "../../common/index.ts";
import { texts } from "../texts.ts";
import type { ShownPictures } from "../web-pictures.ts";
import type { PreviewReply, PreviewRequest } from "./worker.ts";

const startWorker = () => new Worker(new URL("./worker.ts", import.meta.url), { type: "module" });

/** The text as it will look, kept beside the place where the user is typing. */
export function Preview({
  text,
  folder,
  shown,
  field,
}: {
  text: string;
  folder: string | undefined;
  shown: ShownPictures;
  field: RefObject<HTMLTextAreaElement | null>;
}) {
  const page = useRef<HTMLElement>(null);
  const starts = useRef<Uint32Array>(new Uint32Array());
  const worker = useRef<Worker>(undefined);

  useEffect(() => {
    const started = startWorker();
    worker.current = started;
    started.onmessage = ({ data }: MessageEvent<PreviewReply>) => {
      if (page.current) showChange(page.current, data);
      starts.current = data.starts;
    };
    return () => started.terminate();
  }, []);

  const { places, show } = shown;
  useEffect(() => {
    worker.current?.postMessage(requestFor(text, folder, places));
  }, [text, folder, places]);

  const showPicture = async (event: MouseEvent) => {
    const button = (event.target as Element).closest<HTMLButtonElement>("button[data-picture]");
    if (!button) return;
    // It may stand in a link.
    event.preventDefault();
    button.disabled = true;
    await show(button.dataset.picture ?? "");
    button.disabled = false;
  };

  useEffect(() => {
    const article = page.current;
    // A picture without words would leave no trace when it is missing.
    const explain = ({ target }: Event) => {
      if (target instanceof HTMLImageElement) target.alt ||= texts.noPicture;
    };
    article?.addEventListener("error", explain, true);
    return () => article?.removeEventListener("error", explain, true);
  }, []);

  useEffect(() => {
    const follow = () => {
      const caret = field.current?.selectionStart ?? 0;
      const next = starts.current.findIndex(start => start > caret);
      const here = next < 0 ? starts.current.length - 1 : next - 1;
      page.current?.children[here]?.scrollIntoView({ block: "nearest" });
    };
    const element = field.current;
    element?.addEventListener("selectionchange", follow);
    return () => element?.removeEventListener("selectionchange", follow);
  }, [field]);

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the clicks are those of buttons
    <article
      ref={page}
      className="preview"
      data-whole
      aria-label={texts.preview}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling part must be reachable by keyboard
      tabIndex={0}
      onClick={showPicture}
    />
  );
}

const requestFor = (
  text: string,
  folder: string | undefined,
  webPictures: ReadonlyMap<string, string>,
): PreviewRequest => ({
  text,
  folder,
  webPictures,
  footnotes: texts.footnotes,
  showPicture: texts.showPicture,
});

/** Only the blocks that differ change: pictures stay loaded and long texts stay quick. */
function showChange(page: HTMLElement, { at, gone, fresh }: PreviewReply): void {
  const blocks = fresh.map(html => {
    const block = document.createElement("div");
    block.className = "block";
    block.innerHTML = html;
    return block;
  });
  for (let n = 0; n < gone; n++) page.children[at]?.remove();
  const next = page.children[at] ?? null;
  for (const block of blocks) page.insertBefore(block, next);
}

/** The whole text as HTML, for printing. */
export function renderHtml(...given: Parameters<typeof requestFor>): Promise<string> {
  const worker = startWorker();
  const pieces: string[] = [];
  return new Promise<string>((resolve, reject) => {
    worker.onerror = () => reject(worded(texts.previewFailed));
    worker.onmessage = ({ data }: MessageEvent<PreviewReply>) => {
      // A new worker only ever adds at the end.
      for (const html of data.fresh) pieces.push(html);
      if (data.done) resolve(pieces.join("\n"));
    };
    worker.postMessage(requestFor(...given));
  }).finally(() => worker.terminate());
}
