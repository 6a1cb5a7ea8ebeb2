import { useMemo } from "react";
import { tavri } from "../bridge.ts";
import { useAppStore } from "../store/index.ts";
import { brandConfig } from "./catalogue.ts";

const start = `${brandConfig.telvoProtocol}://`;

/** Opens a document of a site in the Telvo office app. */
export function telvoOpenLink(site: string, entity: string): string {
  return `${start}open?site=${encodeURIComponent(site)}&entity=${encodeURIComponent(entity)}`;
}

/** Begins a document of a kind in the Telvo office app, with a text to start from when one is given. */
export function telvoNewLink(kind: string, handoff?: string): string {
  return `${start}new?kind=${kind}${handoff ? `&handoff=${encodeURIComponent(handoff)}` : ""}`;
}

/** Each opens the Telvo office app and tells whether it did; without the app a dialog offers it. */
export interface TelvoLinks {
  openEntity(entity: string): Promise<boolean>;
  newDocument(kind: string, handoff?: string): Promise<boolean>;
  openApp(): Promise<boolean>;
}

export function useTelvoLinks(): TelvoLinks {
  const { state, dispatch } = useAppStore();
  return useMemo(() => {
    const open = async (link: string) => {
      const reply = await tavri()
        ?.openExternal(link)
        .catch(() => undefined);
      if (reply?.ok !== true) dispatch({ type: "telvoMissing", open: true });
      return reply?.ok === true;
    };
    return {
      openEntity: entity => open(telvoOpenLink(state().auth?.siteUrl ?? "", entity)),
      newDocument: (kind, handoff = "") => open(telvoNewLink(kind, handoff)),
      openApp: () => open(`${start}open`),
    };
  }, [state, dispatch]);
}
