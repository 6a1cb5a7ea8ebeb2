/** The channels by which a user gets the fonts that a deck names, and a page those that it must draw with. */
import { platform } from "../../../platform/current.ts";
import { dialogParent } from "../../common/documents/index.ts";
import { failureText } from "../../common/http.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import {
  isFontInstalled,
  listPrivateFontFaces,
  readPrivateFontFace,
  resetFontMetrics,
  setUserFontDir,
} from "../../deck/fonts/index.ts";
import type { SlideElement, TextBody } from "../../deck/model/index.ts";
import type { DeckChannels, ViewChannels } from "../channels.ts";
import { broadcastDeck } from "../session/notices.ts";
import { allSessions } from "../views.ts";
import { downloadCatalogFont, fontDownloads, offeredFonts, userFontDir } from "./catalog.ts";
import { installLocalFonts } from "./install.ts";

/**
 * Cached metrics may have been measured without this folder's fonts, so they are dropped once it
 * is named.
 */
export function registerUserFontDir(): void {
  setUserFontDir(userFontDir());
  resetFontMetrics();
}

export const fontChannels = {
  "slides:font-catalog": async () =>
    (await offeredFonts()).map(({ family, script }) => ({
      family,
      script,
      installed: isFontInstalled(family),
      downloading: fontDownloads.has(family),
    })),

  // A failed download comes back as a reply with its text, not as a rejection, and then nothing is
  // redrawn.
  async "slides:font-download"(_, family) {
    try {
      await downloadCatalogFont(family);
    } catch (error) {
      return { ok: false, error: failureText(error) };
    }
    await refreshAfterFontChange();
    return { ok: true };
  },

  async "slides:font-install-local"({ page }) {
    const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
      multiple: true,
      filters: [{ name: "Fonts", extensions: ["ttf", "otf", "ttc", "otc"] }],
    });
    const families = await installLocalFonts(filePaths);
    // With no family installed, as when no chosen file is a font, nothing is laid out anew.
    if (families.length > 0) await refreshAfterFontChange();
    return { families };
  },

  "slides:private-font-faces": listPrivateFontFaces,
  "slides:private-font-data": (_, id) => readPrivateFontFace(id),
} satisfies ViewChannels;

export const deckFontChannels = {
  // Offers the intersection of the fonts the deck's text runs name and those the catalog lists.
  // The match is by exact family name, and a run without a family matches nothing, because the
  // filter goes through the offered names.
  async "slides:font-missing"({ opened }) {
    const offered = (await offeredFonts()).map(({ family }) => family);
    // Without a catalog or a server address there is nothing to offer, and the walk through the
    // slides is spared.
    if (offered.length === 0) return [];
    const bodies = opened.deck.slides.flatMap(({ elements }) => elements.flatMap(textsOf));
    const runs = bodies.flatMap(({ paragraphs }) => paragraphs.flatMap(({ runs }) => runs));
    const used = new Set(runs.map(run => run.fontFamily));
    return offered.filter(family => used.has(family) && !isFontInstalled(family)).sort();
  },
} satisfies DeckChannels;

/**
 * Groups are searched to any depth and tables cell by cell. An element or a cell without text adds
 * nothing, so callers need no null checks.
 */
function textsOf(element: SlideElement): TextBody[] {
  if (element.type === "group") return element.children.flatMap(textsOf);
  if (element.type === "table") return element.rows.flat().flatMap(cell => cell.text ?? []);
  return "text" in element && element.text ? [element.text] : [];
}

/**
 * The metrics must go first: the broadcasts that follow would otherwise lay out text with the
 * widths of the substitute font. Decks are redrawn one after another, and then every page is told,
 * also those that show no deck.
 */
async function refreshAfterFontChange(): Promise<void> {
  resetFontMetrics();
  for (const session of allSessions()) await broadcastDeck(session);
  for (const page of platform.pages.all()) page.send("slides:fonts-changed");
}
