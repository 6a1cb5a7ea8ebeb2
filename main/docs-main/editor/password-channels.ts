/*
 * Records the password changes that a page asks for, to be applied by a later save, and withdraws
 * them on request. Each handler first looks up the page's live view and declines when there is
 * none. The changes wait as numbered intents in the view's passwords: a page can read the current
 * revision and later discard what was set up to it.
 */
import type { Page } from "../../../platform/index.ts";
import type { Handlers } from "../../common/channels.ts";
import { currentIntentRevision } from "./passwords.ts";
import { liveView } from "./views.ts";

/** Lets a page ask for another password, which its next save applies, and take that back. */
export const passwordChannels = {
  "docs:set-password"(page, path, password) {
    const view = liveView(page);
    // Null or an empty path stands for a document not saved yet. Any other path must have been
    // granted to this page, as openDocxForView does after a successful open, so a page cannot set
    // a password for a file that it was not given.
    const isOwn = path === null || path === "" || view?.grantedPaths.has(path);
    // Null asks for the password to be removed. An empty string is refused, being neither a
    // password nor a removal.
    const isPassword = password === null || (typeof password === "string" && password !== "");
    if (!view || !isOwn || !isPassword) return { ok: false };
    // Both spellings of a missing path become null, the one key under which plan finds the intent
    // of a document without a path.
    view.passwords.setIntent(path || null, password);
    return { ok: true };
  },
  "docs:password-intent-revision": page => (liveView(page) ? currentIntentRevision() : -1),
  "docs:discard-password-intents"(page, revision) {
    const view = liveView(page);
    // This also turns down the -1 that the revision channel answers for a page without a live
    // view.
    if (!view || !Number.isSafeInteger(revision) || revision < 0) return { ok: false };
    // The bound is inclusive and the counter is shared by all pages, though only this page's
    // intents are touched. With intents 6 and 9 here, discarding up to 7 removes 6 and keeps 9,
    // which was set later.
    view.passwords.discardIntents(revision);
    return { ok: true };
  },
} satisfies Handlers<Page>;
