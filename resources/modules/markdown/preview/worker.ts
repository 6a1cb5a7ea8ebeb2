/** Turns texts into HTML beside the page, so that typing never waits for the preview. */
import { type Block, blocksOf, type Surroundings } from "./html.ts";
import { definitionsIn, sectionsOf } from "./sections.ts";

export interface PreviewRequest extends Surroundings {
  readonly text: string;
}

/** What changes in the blocks that were sent before. */
export interface PreviewReply {
  /** At this place so many blocks give way to others. */
  readonly at: number;
  readonly gone: number;
  readonly fresh: readonly string[];
  /** Where each block now begins in the text. */
  readonly starts: Uint32Array;
  /** False: more of a long text is on its way. */
  readonly done: boolean;
}

const showEvery = 250;

let known = new Map<string, readonly Block[]>();
let sent: readonly Block[] = [];
let wanted: PreviewRequest | undefined;
let working = false;
let hasShownAll = false;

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
    // Pictures are only ever added to those that are shown.
    const key = `${around.folder}\n${around.webPictures.size}\n${source}`;
    const found = known.get(key) ?? blocksOf(source, around);
    used.set(key, found);
    for (const { html, start } of found) blocks.push({ html, start: section.start + start });
    if (performance.now() - paused < showEvery) continue;
    // A long text appears piece by piece at first; a change in it waits until it is complete.
    if (!hasShownAll && blocks.length > sent.length) send([...blocks], false);
    await new Promise(resolve => setTimeout(resolve));
    paused = performance.now();
    if (wanted) {
      known = new Map([...known, ...used]);
      return;
    }
  }
  known = used;
  hasShownAll = blocks.length > 0;
  send(blocks, true);
}

function send(blocks: readonly Block[], done: boolean): void {
  const shorter = Math.min(sent.length, blocks.length);
  let head = 0;
  while (head < shorter && sent[head]?.html === blocks[head]?.html) head++;
  let tail = 0;
  while (tail < shorter - head && sent.at(-1 - tail)?.html === blocks.at(-1 - tail)?.html) tail++;
  const reply: PreviewReply = {
    at: head,
    gone: sent.length - tail - head,
    fresh: blocks.slice(head, blocks.length - tail).map(({ html }) => html),
    starts: Uint32Array.from(blocks, ({ start }) => start),
    done,
  };
  sent = blocks;
  self.postMessage(reply);
}
