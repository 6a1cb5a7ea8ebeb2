/**
 * The parts of a deck as they were before its first theme. Each later one starts from them while the deck is open: so a
 * palette that is chosen again gives the same, and what one palette has made alike differs again in the next.
 */
import type { PptxArchive } from "../../reader/index.ts";

type Parts = ReadonlyMap<string, Uint8Array>;

interface Themed {
  readonly first: Parts;
  /** As the theme left them. */
  readonly now: Parts;
}

/** By the bytes of a theme part: undo and redo put the right ones in their place. */
const themed = new WeakMap<Uint8Array, Themed>();

const isTheme = (path: string) => /^ppt\/theme\/theme\d+\.xml$/.test(path);

/** Remembers a theme that has just been applied to these parts. */
export function noteTheme({ entries }: PptxArchive, first: Parts): void {
  const path = [...entries.keys()].find(isTheme);
  const bytes = path && entries.get(path);
  if (!path || !bytes) return;
  // Of its own, even where the theme has changed nothing.
  const own = Uint8Array.from(bytes);
  entries.set(path, own);
  themed.set(own, { first, now: new Map(entries) });
}

/** The paths that have changed since the last theme; nothing when there was none. */
export function editedSinceTheme({ entries }: PptxArchive): ReadonlySet<string> | undefined {
  const last = themedOf(entries);
  return (
    last && new Set([...entries.keys()].filter(path => entries.get(path) !== last.now.get(path)))
  );
}

function themedOf(entries: Parts): Themed | undefined {
  const theme = [...entries].find(([path]) => isTheme(path))?.[1];
  return theme && themed.get(theme);
}

/** Puts back what nobody has edited since the last theme. The result gives the themes their present fonts again. */
export function takeBackTheme({ entries }: PptxArchive): () => void {
  const last = themedOf(entries);
  const themes = [...entries].filter(([path]) => isTheme(path));
  for (const [path, bytes] of [...entries]) {
    const first = last?.first.get(path);
    if (first && bytes === last?.now.get(path)) entries.set(path, first);
  }
  return () => {
    for (const [path, bytes] of themes) entries.set(path, bytes);
  };
}
