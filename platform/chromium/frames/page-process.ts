import type { PageSettings } from "../../index.ts";
import { framesAndWorkers, type Session } from "../browser/devtools.ts";
import { type Decision, interceptRequests, type PausedRequest } from "../browser/requests.ts";
import { bridgeScript } from "../channels/bridge-script.ts";
import type { Core } from "../core.ts";
import type { PageSite } from "../sites/page-site.ts";
import { schemePath } from "../sites/schemes.ts";
import type { FrameReport } from "./frame-guard-script.ts";
import { askedFiles } from "./page-files.ts";
import { fontSourcesScript } from "./page-snapshot.ts";

export interface PageProcess {
  readonly session: Session;
  readonly frameId: string;
  readonly settings: PageSettings;
  readonly site: PageSite;
  hear(report: FrameReport): void;
  /** False: the page may not embed the site. */
  mayEmbed(address: string, partition: string): boolean;
}

/** Makes a page's new process ready, which waits before its first script, and lets it go on. */
export function prepareProcess(core: Core, page: PageProcess): void {
  const { session, frameId, site, settings } = page;
  const kind = settings.bridge?.kind;
  const { guards, schemes } = core;
  guards.add(session, report => page.hear(report), kind);
  // Sites that the page embeds have processes of their own too.
  session.attached.on(({ session: inner, target }) => {
    if (target.type === "iframe") guards.add(inner, report => page.hear(report), kind);
    inner.tell("Runtime.runIfWaitingForDebugger");
  });
  session.tell("Target.setAutoAttach", framesAndWorkers);
  session.tell("Page.enable");
  session.tell("Page.addScriptToEvaluateOnNewDocument", { source: fontSourcesScript });
  if (settings.scripts === false) {
    session.tell("Emulation.setScriptExecutionDisabled", { value: true });
  }

  const documents = { urlPattern: "*", resourceType: "Document" };
  const patterns = [...schemes.patterns(), ...(settings.embedsSites ? [documents] : [])];
  interceptRequests(session, patterns, request => {
    const lead = schemes.leadTo(site.origin, request.address);
    if (lead) return { lead };
    return request.frameId === frameId ? "allow" : judgeSite(page, request);
  });

  if (settings.bridge) {
    const source = bridgeScript({
      host: site.host,
      socket: site.socket,
      members: settings.bridge.members,
      schemes: schemes.fetchable(),
      schemePath,
      askedFiles,
    });
    session.tell("Page.addScriptToEvaluateOnNewDocument", { source });
  }
  session.tell("Runtime.runIfWaitingForDebugger");
}

/** A site that the page embeds says by the name of its frame in which partition it belongs. */
async function judgeSite(
  page: PageProcess,
  { address, frameId }: PausedRequest,
): Promise<Decision> {
  const { frameTree } = await page.session.send("Page.getFrameTree");
  const inner: { frame: { id: string; name?: string } }[] = frameTree.childFrames ?? [];
  const partition = inner.find(({ frame }) => frame.id === frameId)?.frame.name ?? "";
  return page.mayEmbed(address, partition) ? "allow" : "refuse";
}
