import type { MemberTable } from "../../../bridge/define.ts";
import type { ChildView, Page } from "../../../platform/index.ts";
import { serveFrom } from "../channels.ts";
import type { DocumentModule } from "../document-module.ts";
import type { DocumentViews } from "./views.ts";

/** What the entry of a host's code exports. */
export interface Host {
  /** The reply to a page's request on one of the host's channels. */
  serve(page: Page, channel: string, args: unknown[]): unknown;
  readonly confirmClose: DocumentModule["confirmClose"];
  /** Gets ready for the page of a new tab while that is loading. */
  welcome?(page: Page): void;
}

interface LateHost {
  readonly views: Pick<
    DocumentViews,
    "configure" | "registerChannels" | "drive" | "save" | "settled" | "untitled"
  >;
  /** Their channels are the host's. */
  readonly members: MemberTable;
  readonly load: () => Promise<Host>;
  readonly createView: DocumentModule["createView"];
}

/** What the records of all modules have alike: a host loads when the first page of its kind opens, or asks something. */
export function hostedLate({ views, members, load, createView }: LateHost) {
  let loading: Promise<Host> | undefined;
  const host = () => (loading ??= load());
  return {
    configure: (page, hooks) => views.configure(page, hooks),
    register() {
      views.registerChannels();
      serveFrom(host, members);
    },
    createView(path): ChildView {
      const view = createView(path);
      // The browser begins with the page first: that takes longest.
      setImmediate(() => host().then(({ welcome }) => welcome?.(view.page)));
      return view;
    },
    async confirmClose(page, ...question) {
      // The click that closes a tab can overtake the keys before it.
      await views.settled(page);
      return (await host()).confirmClose(page, ...question);
    },
    setDriveBridge(bridge) {
      views.drive = bridge;
    },
    save: page => views.save(page),
    onUntitledFile: path => void views.untitled.add(path),
  } satisfies Partial<DocumentModule>;
}
