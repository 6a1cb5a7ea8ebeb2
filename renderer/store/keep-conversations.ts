import type { ConversationCache, ModelAlias } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { decodeCache, encodeCache } from "./cache-file.ts";
import type { AppState } from "./state.ts";
import type { AppStore } from "./store.ts";

/** The frame that shows a change comes first. */
const writeAfterMs = 100;
/** A full disk has room again some time. */
const writeAgainAfterMs = 10_000;

/**
 * Once the page is ready, brings back what outlives it, and from then on has every change of that written. Gives
 * the function that ends it.
 */
export function keepConversations(store: AppStore): () => void {
  let stage: "waiting" | "reading" | "keeping" | "ended" = "waiting";
  let written: ConversationCache;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const follow = () => {
    const state = store.state();
    if (stage === "waiting" && state.ready) {
      stage = "reading";
      void begin();
    } else if (stage === "keeping" && changed(written, state)) {
      timer ??= setTimeout(write, writeAfterMs);
    }
  };

  async function write() {
    timer = undefined;
    written = kept(store.state());
    const isKept = await tavri()
      ?.cache.write(encodeCache(written))
      .then(() => true)
      .catch(() => false);
    store.dispatch({ type: "unsaved", value: isKept === false });
    if (isKept === false && stage === "keeping") timer ??= setTimeout(write, writeAgainAfterMs);
  }

  async function begin() {
    const file = await tavri()
      ?.cache.read()
      .catch(() => null);
    if (stage === "ended") return;
    // Nothing may be written before this, or an empty page would replace the file.
    if (file) restore(store, decodeCache(file));
    written = kept(store.state());
    stage = "keeping";
  }

  const unsubscribe = store.subscribe(follow);
  follow();
  return () => {
    stage = "ended";
    unsubscribe();
    clearTimeout(timer);
    if (timer) void write();
  };
}

const models: readonly ModelAlias[] = ["pirro", "pirro-pro"];

function restore({ dispatch }: AppStore, cache: Partial<ConversationCache>) {
  if (cache.appsVisible) {
    // Earlier versions knew the office app by another name.
    const { dunmo, ...value } = cache.appsVisible;
    if (dunmo !== undefined) value.telvo ??= dunmo === true;
    dispatch({ type: "appsVisible", value });
  }
  const model = models.find(alias => alias === cache.model);
  if (model) dispatch({ type: "model", model });
  if (cache.conversations?.length)
    dispatch({
      type: "conversations",
      list: cache.conversations,
      messagesByConv: cache.messagesByConv,
    });
}

const kept = ({ conversations, messagesByConv, appsVisible, model }: AppState) => ({
  conversations,
  messagesByConv,
  appsVisible,
  model,
});

const changed = (written: ConversationCache, state: AppState) =>
  written.conversations !== state.conversations ||
  written.messagesByConv !== state.messagesByConv ||
  written.appsVisible !== state.appsVisible ||
  written.model !== state.model;
