import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import type { AppAction } from "./actions.ts";
import { keepConversations } from "./keep-conversations.ts";
import type { AppState } from "./state.ts";
import { type AppStore, createAppStore } from "./store.ts";

const StoreContext = createContext<AppStore | null>(null);

/**
 * Gives the page its store, follows the network, and keeps the conversations: it reads them after the first
 * "ready" and writes their changes, so nobody else does.
 */
export function AppProvider({ children }: { children: ReactNode }) {
  const [store] = useState(() => createAppStore());
  useEffect(() => keepConversations(store), [store]);
  useEffect(() => {
    const follow = ({ type }: Event) =>
      store.dispatch({ type: "online", online: type === "online" });
    window.addEventListener("online", follow);
    window.addEventListener("offline", follow);
    return () => {
      window.removeEventListener("online", follow);
      window.removeEventListener("offline", follow);
    };
  }, [store]);
  return <StoreContext value={store}>{children}</StoreContext>;
}

/** The store itself, for what goes on outside of drawing. */
export function useAppStore(): AppStore {
  const store = useContext(StoreContext);
  if (!store) throw new Error("useApp");
  return store;
}

/** The page's state and the way to change it. */
export function useApp(): { state: AppState; dispatch: (action: AppAction) => void } {
  const { state: read, dispatch, subscribe } = useAppStore();
  const state = useSyncExternalStore(subscribe, read);
  return useMemo(() => ({ state, dispatch }), [state, dispatch]);
}

/**
 * One value of the state. A component that reads only such values is not drawn again for every piece of a
 * streamed answer. The function must give the same object for the same state.
 */
export function useAppValue<T>(select: (state: AppState) => T): T {
  const { state, subscribe } = useAppStore();
  return useSyncExternalStore(subscribe, () => select(state()));
}
