/** Turns texts into HTML beside the page, so that typing never waits for the preview. */
import { type Block, blocksOf, type Surroundings } from "./html.ts";
import { definitionsIn, sectionsOf } from "./sections.ts";

export interface PreviewRequest extends Surroundings {
  readonly text: string;
}
export interface PreviewReply {
  readonly blocks: readonly Block[];
  /** False: more of a long text is on its way. */
  readonly done: boolean;
}

const showEvery = 250;

let known = new Map<string, readonly Block[]>();
let wanted: PreviewRequest | undefined;
let working = false;
let hasShown = false;

self.onmessage = async ({ data }: MessageEvent<PreviewRequest>) => {
  wanted = data;
  if (working) return;
  working = true;
  while (wanted) {
    const request = wanted;
    wanted = undefined;
    await render(request);
  }
  working = false;
};

/** Gives up when a newer text arrives. */
async function render({ text, ...around }: PreviewRequest): Promise<void> {
  const definitions = definitionsIn(text);
  const used = new Map<string, readonly Block[]>();
  const blocks: Block[] = [];
  let paused = performance.now();
  const sections = sectionsOf(text);
  for (const section of sections) {
    const source =
      sections.length > 1 && definitions ? `${section.text}\n\n${definitions}` : section.text;
    const key = `${around.folder}\n${source}`;
    const found = known.get(key) ?? blocksOf(source, around);
    used.set(key, found);
    for (const { html, start } of found) blocks.push({ html, start: section.start + start });
    if (performance.now() - paused < showEvery) continue;
    if (!hasShown) self.postMessage({ blocks, done: false } satisfies PreviewReply);
    await new Promise(resolve => setTimeout(resolve));
    paused = performance.now();
    if (wanted) {
      known = new Map([...known, ...used]);
      return;
    }
  }
  known = used;
  hasShown = true;
  self.postMessage({ blocks, done: true } satisfies PreviewReply);
}
