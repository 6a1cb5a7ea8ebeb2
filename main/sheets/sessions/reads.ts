/** What a page reads of its workbook. All of it comes from the session's snapshot. */
import {
  FormulaCellsRequest,
  MediaRequest,
  PivotDefinitionModel,
  PivotDefinitionRequest,
  RangeReadRequest,
  RecalcRequest,
  type RecalcResult,
} from "../../workbook/records/index.ts";
import { extractEntry } from "../save/archive.ts";
import { sidecar } from "../sidecar/shared.ts";
import type { SheetsChannels, SheetsView } from "../views.ts";
import { sheetsWorker } from "../worker/index.ts";
import { openSnapshot, sessionOf, type WorkingCopy } from "./session.ts";
import { withWorkFolder } from "./temporary.ts";

export const readChannels = {
  "workbook:read-range": (view, request) =>
    read(view, RangeReadRequest.parse(request), own => sidecar().readRange(own)),
  "workbook:read-formulas": (view, request) =>
    read(view, FormulaCellsRequest.parse(request), own => sidecar().readFormulaCells(own)),
  "workbook:read-media": (view, request) =>
    read(view, MediaRequest.parse(request), own => sidecar().readMedia(own)),
  "workbook:recalc": (view, request) => recalculate(view, RecalcRequest.parse(request)),
  "workbook:read-pivot-definition": (view, request) =>
    readPivot(view, PivotDefinitionRequest.parse(request)),
} satisfies SheetsChannels;

/** A sidecar that has been started anew knows no session: the snapshot is opened once more, for all who wait. */
async function read<Request extends { sessionId: string }, Reply>(
  view: SheetsView,
  request: Request,
  ask: (request: Request) => Promise<Reply>,
): Promise<Reply> {
  const session = sessionOf(view, request.sessionId);
  const { sidecarId } = session;
  try {
    return await ask({ ...request, sessionId: await sidecarId });
  } catch (error) {
    const isLost = /Unknown workbook session|XLSX sidecar exited|EPIPE/.test(String(error));
    if (!isLost || !view.sessions.has(session.id)) throw error;
    if (session.sidecarId === sidecarId)
      session.sidecarId = openSnapshot(session.snapshotPath).then(
        form => form.sessionId,
        () => session.id,
      );
    return ask({ ...request, sessionId: await session.sidecarId });
  }
}

/** The session of that id, or the working copy of one. */
function computableOf(view: SheetsView, id: string): WorkingCopy {
  const copies = view.sessions.values().map(({ workingCopies }) => workingCopies.get(id));
  return copies.find(copy => copy) ?? sessionOf(view, id);
}

/** The page names sheets by their ids, the sidecar by their names. */
async function recalculate(
  view: SheetsView,
  { sessionId, edits, reads }: RecalcRequest,
): Promise<RecalcResult> {
  const { snapshotPath, sheetNames } = computableOf(view, sessionId);
  const named = <T extends { sheetId: string }>({ sheetId, ...rest }: T) => {
    const sheet = sheetNames.get(sheetId);
    if (sheet === undefined) throw new Error(`Unknown sheet for recalculation: ${sheetId}`);
    return { sheet, ...rest };
  };
  const { cells } = await sidecar().recalcCells({
    path: snapshotPath,
    edits: edits.map(named),
    reads: reads.map(named),
  });
  const sheetIds = new Map([...sheetNames].map(([id, name]) => [name, id]));
  return {
    cells: cells.flatMap(({ sheet, ...cell }) => {
      const sheetId = sheetIds.get(sheet);
      return sheetId === undefined ? [] : { sheetId, ...cell };
    }),
  };
}

function readPivot(view: SheetsView, { sessionId, path, cachePath }: PivotDefinitionRequest) {
  const { snapshotPath } = sessionOf(view, sessionId);
  return withWorkFolder("tessora-read-", async folder => {
    const extract = async (name: string) => {
      const file = await extractEntry(snapshotPath, name, folder);
      if (!file) throw new Error(`Workbook is missing ${name}.`);
      return file;
    };
    const model = await sheetsWorker("readPivot", await extract(path), await extract(cachePath));
    return PivotDefinitionModel.parse(model);
  });
}
