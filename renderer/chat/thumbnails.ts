import { useEffect, useState } from "react";
import { tavri } from "../bridge.ts";

const mostThumbnails = 40;

/** The pictures read so far, by path, each as a data address. */
const thumbnailCache = new Map<string, string>();

/** Whether the page can show a file of this kind as a picture. */
export const isImageExt = (ext?: string) => /^(png|jpe?g|gif|webp)$/i.test(ext ?? "");

async function readThumbnail(path: string): Promise<string | null> {
  const known = thumbnailCache.get(path);
  if (known) return known;
  const reply = await tavri()
    ?.docTabs.readImage(path)
    .catch(() => undefined);
  if (!reply?.ok) return null;
  const url = `data:${reply.mime};base64,${reply.base64}`;
  const oldest = thumbnailCache.keys().next().value;
  if (thumbnailCache.size >= mostThumbnails && oldest) thumbnailCache.delete(oldest);
  thumbnailCache.set(path, url);
  return url;
}

/** A local picture as a data address; null while it is not known. */
export function useThumbnail(path?: string): string | null {
  const [read, setRead] = useState<{ path: string; url: string | null }>();
  useEffect(() => {
    if (!path || thumbnailCache.has(path)) return;
    let shown = true;
    void readThumbnail(path).then(url => shown && setRead({ path, url }));
    return () => {
      shown = false;
    };
  }, [path]);
  if (!path) return null;
  return (read?.path === path ? read.url : null) ?? thumbnailCache.get(path) ?? null;
}
