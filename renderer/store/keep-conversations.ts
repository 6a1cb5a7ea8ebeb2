import type { ConversationCache, ModelAlias } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import type { AppState } from "./state.ts";
import type { AppStore } from "./store.ts";

/**
 * Once the page is ready, brings back what outlives it, and from then on has every change of that written. Gives
 * the function that ends it.
 */
export function keepConversations(store: AppStore): () => void {
  let stage: "waiting" | "reading" | "keeping" | "ended" = "waiting";
  let written: ConversationCache;

  const follow = () => {
    const state = store.state();
    if (stage === "waiting" && state.ready) {
      stage = "reading";
      void begin();
    } else if (stage === "keeping" && changed(written, state)) {
      written = kept(state);
      // What is not written now goes with the next change.
      tavri()
        ?.cache.write(written)
        .catch(() => {});
    }
  };

  async function begin() {
    const cache = await tavri()
      ?.cache.read()
      .catch(() => null);
    if (stage === "ended") return;
    // Nothing may be written before this, or an empty page would replace the file.
    if (cache) restore(store, cache);
    written = kept(store.state());
    stage = "keeping";
  }

  const unsubscribe = store.subscribe(follow);
  follow();
  return () => {
    stage = "ended";
    unsubscribe();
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
