/**
 * What the main window's page knows and its components share: one state, changed only by actions.
 *
 *     const { state, dispatch } = useApp();
 *     const online = useAppValue(state => state.online);
 */
export { AppProvider, useApp, useAppStore, useAppValue } from "./provider.tsx";
export {
  type AppState,
  initialAppState,
  type LearnTab,
  type RillaTab,
  type Route,
  trayAppIds,
  type Upload,
} from "./state.ts";
export type { AppStore } from "./store.ts";
