/** All that the host answers, table by table. */
import { ZodError } from "zod";
import type { hostMembers } from "../../bridge/sheets.ts";
import { platform } from "../../platform/current.ts";
import type { Page } from "../../platform/index.ts";
import { allowedUrl } from "../common/allowed-url.ts";
import { answering, type HandlersOf } from "../common/channels.ts";
import { closeChannels } from "./close.ts";
import { csvChannels } from "./csv/export.ts";
import { pdfChannels } from "./pdf-export.ts";
import { pictureChannels } from "./pictures.ts";
import { saveChannels } from "./save/channels.ts";
import { blankChannels } from "./sessions/blank.ts";
import { openChannels } from "./sessions/open.ts";
import { readChannels } from "./sessions/reads.ts";
import { renameChannels } from "./sessions/rename.ts";
import { closeWorkbookSession } from "./sessions/session.ts";
import { sweepStaleFiles } from "./sessions/temporary.ts";
import { holdSidecar, sidecar } from "./sidecar/shared.ts";
import { type SheetsView, views } from "./views.ts";

export { confirmCloseSheets as confirmClose } from "./close.ts";

const channels: HandlersOf<typeof hostMembers, SheetsView> = {
  ...blankChannels,
  ...openChannels,
  ...readChannels,
  ...renameChannels,
  ...saveChannels,
  ...closeChannels,
  ...csvChannels,
  ...pdfChannels,
  ...pictureChannels,
  "shell:open-external"(_, url) {
    if (!allowedUrl(url)) throw new Error("Only http(s) links can be opened.");
    return platform.system.openExternal(url);
  },
};

const answer = answering(channels);

/** The reply to a page's request on one of the host's channels. */
export async function serve(page: Page, channel: string, args: unknown[]): Promise<unknown> {
  const release = holdSidecar();
  try {
    return await answer(views.of(page), channel, args);
  } catch (error) {
    throw error instanceof ZodError ? new Error(firstComplaint(error), { cause: error }) : error;
  } finally {
    release();
  }
}

/** The page shows the message, and all complaints about a record may be millions. */
function firstComplaint({ issues: [issue] }: ZodError): string {
  return [issue?.path.join("."), issue?.message].filter(Boolean).join(": ");
}

void sweepStaleFiles(Date.now());

/** Gets ready for the page of a new tab while that is loading, and for its end. */
export function welcome(page: Page): void {
  const view = views.find(page);
  if (!view) return;
  const release = holdSidecar();
  sidecar().start();
  page.destroyed.once(async () => {
    view.saveTransfers.dispose();
    await Promise.all([...view.sessions.keys()].map(id => closeWorkbookSession(view, id)));
    release();
  });
}
