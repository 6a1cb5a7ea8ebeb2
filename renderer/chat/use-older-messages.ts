import { type RefObject, useEffect, useState } from "react";
import type { ChatMessage, TopicMessage } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { type AppStore, useAppStore } from "../store/index.ts";

const pageSize = 50;
/** How far the wheel must turn up at the top, in pixels, and within which pause. */
const enoughTurning = 200;
const pauseMs = 5000;
const upKeys = new Set(["ArrowUp", "PageUp", "Home"]);

/**
 * Loads older messages when the reader pushes on upwards at the top of the thread, and calls `onLoaded` before they
 * are drawn. Tells whether it is loading.
 */
export function useOlderMessages(
  scroller: RefObject<HTMLElement | null>,
  onLoaded: () => void,
): boolean {
  const store = useAppStore();
  const [loading, setLoading] = useState(false);

  useEffect(() => {
    const view = scroller.current;
    if (!view) return;
    let busy = false;
    let turned = 0;
    let lastTurn = 0;

    const load = async () => {
      if (busy || store.state().hetLichSu) return;
      busy = true;
      setLoading(true);
      await loadOlder(store, onLoaded).catch(() => {});
      busy = false;
      setLoading(false);
    };
    const onWheel = (event: WheelEvent) => {
      const { deltaY, ctrlKey } = event;
      if (deltaY >= 0 || ctrlKey) {
        turned = 0;
        return;
      }
      // Weeks lie above: the way up is twice as fast.
      event.preventDefault();
      view.scrollTop += 2 * deltaY;
      if (view.scrollTop > 0 || store.state().hetLichSu) {
        turned = 0;
        return;
      }
      const now = Date.now();
      if (now - lastTurn > pauseMs) turned = 0;
      lastTurn = now;
      turned -= deltaY;
      if (turned >= enoughTurning && !busy) {
        turned = 0;
        void load();
      }
    };
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.target === view && upKeys.has(event.key) && view.scrollTop <= 0) void load();
    };
    view.addEventListener("wheel", onWheel, { passive: false });
    view.addEventListener("keydown", onKeyDown);
    return () => {
      view.removeEventListener("wheel", onWheel);
      view.removeEventListener("keydown", onKeyDown);
    };
  }, [scroller, store, onLoaded]);

  return loading;
}

/** Puts the page of stored messages before the open thread's first one in front of it. */
async function loadOlder(store: AppStore, onLoaded: () => void): Promise<void> {
  const { messages, activeId } = store.state();
  const before = messages.find(({ tai_luc }) => tai_luc && tai_luc > 0)?.tai_luc ?? Date.now();
  const stored = (await tavri()?.chuDe.tinCu(before, pageSize)) ?? [];
  if (!stored.length || store.state().activeId !== activeId) return;
  onLoaded();
  store.dispatch({
    type: "ginLichSu",
    messages: stored
      .filter(({ id }) => typeof id === "string")
      .map(fromStore)
      // The newest came first; a question and its answer may have one time.
      .reverse()
      .sort((a, b) => (a.tai_luc ?? 0) - (b.tai_luc ?? 0)),
    conThem: stored.length >= pageSize,
  });
}

const fromStore = ({ id, vai, noiDung, taiLuc, chuDeId, moChuDe }: TopicMessage): ChatMessage => ({
  id,
  role: vai === "assistant" ? "assistant" : "user",
  content: noiDung ?? "",
  citations: [],
  tables: [],
  charts: [],
  tai_luc: taiLuc ?? 0,
  chu_de_id: chuDeId,
  mo_chu_de: moChuDe === 1,
});
