import type { AppAction } from "./actions.ts";
import { appReducer } from "./reducer.ts";
import { type AppState, initialAppState } from "./state.ts";

export interface AppStore {
  state(): AppState;
  dispatch(action: AppAction): void;
  /** Calls back after each change, until the function it gives is called. */
  subscribe(onChange: () => void): () => void;
}

/** The page's one store. Actions apply at once and in order, wherever they come from. */
export function createAppStore(state: AppState = initialAppState): AppStore {
  const listeners = new Set<() => void>();
  return {
    state: () => state,
    dispatch(action) {
      const next = appReducer(state, action);
      if (next === state) return;
      state = next;
      for (const listener of listeners) listener();
    },
    subscribe(onChange) {
      listeners.add(onChange);
      return () => listeners.delete(onChange);
    },
  };
}
