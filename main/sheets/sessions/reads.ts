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
import { sessionOf } from "./session.ts";
import { withWorkFolder } from "./temporary.ts";

export const readChannels: SheetsChannels = {
  "workbook:read-range": (view, request) =>
    sidecar().readRange(own(view, RangeReadRequest.parse(request))),
  "workbook:read-formulas": (view, request) =>
    sidecar().readFormulaCells(own(view, FormulaCellsRequest.parse(request))),
  "workbook:read-media": (view, request) =>
    sidecar().readMedia(own(view, MediaRequest.parse(request))),
  "workbook:recalc": (view, request) => recalculate(view, RecalcRequest.parse(request)),
  "workbook:read-pivot-definition": (view, request) =>
    readPivot(view, PivotDefinitionRequest.parse(request)),
};

/** The sidecar would answer for the session of any view. */
function own<Request extends { sessionId: string }>(view: SheetsView, request: Request): Request {
  sessionOf(view, request.sessionId);
  return request;
}

/** The page names sheets by their ids, the sidecar by their names. */
async function recalculate(
  view: SheetsView,
  { sessionId, edits, reads }: RecalcRequest,
): Promise<RecalcResult> {
  const { snapshotPath, sheetNames } = sessionOf(view, sessionId);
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
