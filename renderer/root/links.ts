import type { DeepLinkTarget, PublicSession } from "../../bridge/records/index.ts";
import { tavri } from "../bridge.ts";
import { openZundaTab } from "../documents/index.ts";
import type { Language } from "../i18n/index.ts";
import type { AppStore, Route } from "../store/index.ts";

type Dispatch = AppStore["dispatch"];

/** Apps whose links lead to a pane. */
const paneRoutes = new Map<string, Route>([
  ["drive", { name: "drive", tab: "kho" }],
  ["zunda", { name: "zunda" }],
  ["telvo", { name: "telvo" }],
]);

/** Follows a conversation link or one to a pane; false for any other. */
function followToPane(target: DeepLinkTarget, dispatch: Dispatch): boolean {
  const route: Route | undefined =
    target.kind === "conversation"
      ? { name: "chat", id: target.id }
      : target.kind === "app"
        ? paneRoutes.get(target.appId)
        : undefined;
  if (!route) return false;
  dispatch({ type: "route", route });
  if (route.name === "zunda") void openZundaTab();
  return true;
}

/** Shows what a link from outside names. */
export function followLink(target: DeepLinkTarget, dispatch: Dispatch, lang: Language): void {
  if (followToPane(target, dispatch)) return;
  if (target.kind === "library") {
    const scope = target.scope === "org" ? "org" : "personal";
    dispatch({ type: "route", route: { name: "library", scope, entity: target.entity } });
  }
  if (target.kind !== "app") return;
  if (target.appId === "parlo") void tavri()?.parlo.mo(lang);
  else dispatch({ type: "windowOpen", appId: target.appId });
}

interface Waiting {
  link: DeepLinkTarget | null | undefined;
  telvo: boolean | undefined;
  zunda: boolean | undefined;
}

/** The main process tells each of these once: the answers are kept for the sign-in they were asked for. */
const asked = new WeakMap<PublicSession, Promise<Waiting>>();

async function askWaiting(): Promise<Waiting> {
  const { deeplink, files } = tavri() ?? {};
  const [link, telvo, zunda] = await Promise.all([
    deeplink?.pending().catch(() => null),
    files?.pendingTelvo().catch(() => false),
    files?.pendingZunda().catch(() => false),
  ]);
  return { link, telvo, zunda };
}

/** Goes where a link or files led that came before the page could listen. The files have the last word. */
export async function followWaiting(auth: PublicSession, dispatch: Dispatch): Promise<void> {
  const waiting = asked.get(auth) ?? askWaiting();
  asked.set(auth, waiting);
  const { link, telvo, zunda } = await waiting;
  if (link) followToPane(link, dispatch);
  if (telvo) dispatch({ type: "route", route: { name: "telvo" } });
  if (zunda) dispatch({ type: "route", route: { name: "zunda" } });
}
