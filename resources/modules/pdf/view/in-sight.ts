import { type RefObject, useEffect, useRef, useState } from "react";
import { useEditor } from "../editor.ts";
import type { ReaderPage, View } from "../reader/page.ts";

/** The value of a promise for as long as `load` is the same function; undefined until it is there, or when it fails. */
export function useLoaded<T>(load: (() => Promise<T>) | undefined): T | undefined {
  const loaded = useLoading(load);
  return loaded?.by === load ? loaded?.value : undefined;
}

/** The same, but until the next value is there the last one stays. */
export function useLatest<T>(load: () => Promise<T>): T | undefined {
  return useLoading(load)?.value;
}

function useLoading<T>(load: (() => Promise<T>) | undefined) {
  const [loaded, setLoaded] = useState<{ by: unknown; value: T }>();
  useEffect(() => {
    let isWanted = true;
    load?.().then(
      value => isWanted && setLoaded({ by: load, value }),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [load]);
  return loaded;
}

/**
 * A page while its element is in sight or near it, and the page by whose size to lay the element out: itself once it
 * has been seen, else the first. `turn` is the user's.
 */
export function usePageInSight(element: RefObject<HTMLElement | null>, index: number) {
  const reader = useEditor(state => state.reader);
  const [isNear, setNear] = useState(false);
  const [seen, setSeen] = useState<{ by: unknown; page?: ReaderPage }>();
  useEffect(() => {
    const root = element.current?.parentElement;
    const watch = new IntersectionObserver(
      entries => setNear(entries.at(-1)?.isIntersecting ?? false),
      { root, rootMargin: "50%" },
    );
    if (element.current) watch.observe(element.current);
    return () => watch.disconnect();
  }, [element]);
  useEffect(() => {
    if (!isNear) return;
    reader?.page(index).then(
      page => setSeen({ by: reader, page }),
      () => setSeen({ by: reader }),
    );
  }, [reader, index, isNear]);
  const isCurrent = isNear && seen?.by === reader;
  const turned = useEditor(state => state.edits.turns[index]);
  const turn = useRef(turned);
  // A saved turn is the new page's own: the old one is still to be turned.
  if (!seen || seen.by === reader) turn.current = turned;
  // After a save the page as it was stays until the new one is there, with the field that the user types in.
  const shown = useRef<ReaderPage>(undefined);
  if (!isNear) shown.current = undefined;
  else if (isCurrent) shown.current = seen?.page;
  return {
    page: shown.current,
    model: (seen?.page ?? reader?.firstPage) as ReaderPage,
    turn: turn.current,
    isBroken: isCurrent && !seen?.page,
  };
}

/** Keeps a drawing of the page in an element. The old one stays, stretched, until the new one is whole. */
export function useDrawing(
  holder: RefObject<HTMLElement | null>,
  page: ReaderPage,
  view: View,
): { readonly isDrawn: boolean; readonly hasFailed: boolean } {
  // One that failed as its file was closed says nothing of the page that has taken its place.
  const [last, setLast] = useState<{ page: ReaderPage; isDrawn: boolean }>();
  useEffect(() => {
    const drawing = new AbortController();
    const end = (canvas?: HTMLCanvasElement) => {
      if (drawing.signal.aborted) return;
      if (canvas) holder.current?.replaceChildren(canvas);
      setLast({ page, isDrawn: canvas !== undefined });
    };
    page.draw(view, devicePixelRatio, drawing.signal).then(end, () => end());
    return () => drawing.abort();
  }, [holder, page, view]);
  useEffect(() => () => page.rest(), [page]);
  const isDrawn = last?.page === page && last.isDrawn;
  return { isDrawn, hasFailed: last?.page === page && !isDrawn };
}
