import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { slidesBridge } from "../../bridge/slides.ts";
import type { ChildView, Page } from "../../platform/index.ts";
import {
  type DocumentView,
  DocumentViews,
  madeFor,
  RecentPaths,
} from "../common/documents/index.ts";
import type { SlidesSession } from "./session/session.ts";

interface ViewState {
  /** The deck that it shows. A session lives as long as a view holds it. */
  session?: SlidesSession;
  /** The file of its tab, until the page asks for it. */
  pendingPath?: string;
  /** Never fails. What the page asks for meanwhile is about the deck that it will have. */
  opening?: Promise<unknown>;
  /** It is the audience's window of this view's presentation. */
  presenter?: SlidesView;
  /** The page wants its deck saved at closing, without a question. */
  savesByItself?: boolean;
  /** The pictures of slides for its next export. */
  sentAhead?: string[];
  /** It was allowed to close because another view holds its deck. */
  isLeaving?: boolean;
}

export type SlidesView = DocumentView & ViewState;

export const views = new DocumentViews<ViewState>({
  area: "slides",
  bridge: slidesBridge,
  unknownView: "slides: unknown view",
  linkProtocols: ["http:", "https:"],
  sockets: true,
});

export const recentDecks = new RecentPaths(views, { file: "slides-recent.json", most: 10 });

/** A view for a tab. One that takes the place of a crashed view finds its deck, with all unsaved work, still open. */
export function createSlidesTabView(
  path: string | undefined,
  system = process.platform,
): ChildView {
  const session = path === undefined ? undefined : sessionOfPath(path);
  const file = path !== undefined && existsSync(path) ? { pendingPath: path } : {};
  const view = views.create(session ? { session } : file, { mode: "tab", ...madeFor(path) });
  if (system === "darwin") keepWhiteWhileLoading(view);
  return view;
}

/** Views whose background is painted: macOS would show them black until their pages draw. */
const painted = new WeakMap<Page, (colour: string) => void>();

function keepWhiteWhileLoading(view: ChildView): void {
  const paint = (colour: string) => view.setBackground(colour);
  paint("#ffffff");
  view.page.loadStarted.on(() => paint("#ffffff"));
  painted.set(view.page, paint);
}

/** The page draws by now: its own background shows. */
export function uncoverBackground(page: Page): void {
  painted.get(page)?.("#00000000");
}

/** The session in which a file is open in any view but the one given. */
export function sessionOfPath(path: string, except?: SlidesView): SlidesSession | undefined {
  const shows = ({ session }: SlidesView) =>
    session?.path && resolve(session.path) === resolve(path);
  return views.all().find(view => view !== except && shows(view))?.session;
}

/** All that show a deck, audience windows too. */
export function sessionViews(session: SlidesSession): SlidesView[] {
  return views.all().filter(view => view.session === session);
}

export function sessionEditorViews(session: SlidesSession): SlidesView[] {
  return sessionViews(session).filter(view => !view.presenter);
}

export function allSessions(): SlidesSession[] {
  return [...new Set(views.all().flatMap(view => view.session ?? []))];
}
