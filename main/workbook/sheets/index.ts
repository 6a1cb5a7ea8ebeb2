import { editElement, withAttributes, xmlElement } from "../../common/xml/patch.ts";
import { SheetPlanError } from "../errors.ts";
import { highestNumber } from "../package/elements.ts";
import { ensureRelationshipsNamespace } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { type RelationshipEntry, readRelationships } from "../package/relationships.ts";
import { addBlankSheet, duplicateSheet } from "./additions.ts";
import { type PlannedSheet, type SheetPlan, unknownSheet } from "./plan.ts";
import { removeSheets } from "./removals.ts";
import { renameSheetReferences } from "./renames.ts";
import {
  type FinalSheet,
  findSheet,
  readSheetList,
  rewriteSheetList,
  type SheetListEntry,
  type SheetPart,
  type StoredSheet,
} from "./sheet-list.ts";

/** The sheets of a workbook for the length of one save: it finds their parts, and carries out their plan. */
export class SaveSheets {
  readonly #overlay: PackageOverlay;
  readonly #plan: SheetPlan;
  readonly #entries: readonly SheetListEntry[];
  readonly #relationships: readonly RelationshipEntry[];
  readonly #added = new Map<PlannedSheet, { path: string; id: string }>();

  /**
   * Makes the parts of new sheets, so that edits can reach them. A name that passes to another sheet is
   * given up at once: in the formulas that this save brings, it means that other sheet.
   */
  static async begin(overlay: PackageOverlay, plan: SheetPlan): Promise<SaveSheets> {
    const entries = readSheetList(await overlay.readText(workbookPath));
    const sheets = new SaveSheets(
      overlay,
      plan,
      entries,
      await readRelationships(overlay, workbookPath),
    );
    for (const sheet of sheets.#staying.filter(({ oldName }) => oldName === undefined)) {
      const source = sheet.sourceName === undefined ? undefined : sheets.#find(sheet.sourceName);
      sheets.#added.set(
        sheet,
        await (source ? duplicateSheet(overlay, source) : addBlankSheet(overlay)),
      );
    }
    await renameSheetReferences(overlay, sheets.#renames({ passedOn: true }));
    return sheets;
  }

  private constructor(
    overlay: PackageOverlay,
    plan: SheetPlan,
    entries: readonly SheetListEntry[],
    relationships: readonly RelationshipEntry[],
  ) {
    this.#overlay = overlay;
    this.#plan = plan;
    this.#entries = entries;
    this.#relationships = relationships;
  }

  /** The parts of the sheets that this save removes. */
  get leavingPaths(): string[] {
    return this.#leaving.map(({ path }) => path);
  }

  /** The part of a sheet; nothing when this save removes the sheet. */
  partOf(sheetId: string): SheetPart | undefined {
    const sheet = this.#planned(sheetId);
    if (sheet.removed) return undefined;
    const path = this.#added.get(sheet)?.path ?? this.#find(sheet.oldName as string).path;
    return { path, name: this.nameOf(sheetId), finalName: sheet.name };
  }

  /** What the workbook's formulas call a sheet while the edits are written. */
  nameOf(sheetId: string): string {
    const { oldName, name } = this.#planned(sheetId);
    return oldName === undefined || this.#isTaken(oldName) ? name : oldName;
  }

  /** Removes and renames sheets, and lists those that stay in the order of their ids. */
  async finish(order: readonly string[]): Promise<void> {
    const gone = this.#leaving;
    await removeSheets(this.#overlay, gone);
    await renameSheetReferences(this.#overlay, this.#renames({ passedOn: false }));
    for (const { hidden, oldName } of this.#staying)
      if (hidden && oldName) await deselect(this.#overlay, this.#find(oldName).path);
    const ordered = order.map(id => this.#planned(id)).filter(sheet => !sheet.removed);
    const count = this.#entries.length - gone.length + this.#added.size;
    if (ordered.length !== count || new Set(ordered).size !== count)
      throw new SheetPlanError("The sheet order does not match the final sheet set.", "NOT_STORED");
    await this.#overlay.edit(workbookPath, xml => {
      const firstId = highestNumber(xml, /\ssheetId=["'](\d+)/g) + 1;
      const listed = rewriteSheetList(
        xml,
        ordered.map(sheet => this.#finalSheet(sheet, firstId)),
      );
      return this.#added.size > 0 ? ensureRelationshipsNamespace(listed) : listed;
    });
  }

  #finalSheet(sheet: PlannedSheet, firstId: number): FinalSheet {
    const { name, hidden, oldName } = sheet;
    if (oldName !== undefined) {
      const { xml, index } = this.#find(oldName);
      return { xml, name, hidden, oldIndex: index };
    }
    const sheetId = firstId + [...this.#added.keys()].indexOf(sheet);
    return {
      xml: xmlElement("sheet", { name, sheetId, "r:id": this.#added.get(sheet)?.id }),
      name,
      hidden,
    };
  }

  get #leaving(): StoredSheet[] {
    return [...this.#plan.values()].flatMap(({ removed, oldName }) =>
      removed && oldName ? this.#find(oldName) : [],
    );
  }

  get #staying(): PlannedSheet[] {
    return [...this.#plan.values()].filter(sheet => !sheet.removed);
  }

  #isTaken(name: string): boolean {
    return this.#staying.some(sheet => sheet.name === name);
  }

  #renames({ passedOn }: { passedOn: boolean }): Map<string, string> {
    const renamed = this.#staying.flatMap(({ oldName, name }) =>
      oldName && oldName !== name ? [[oldName, name] as const] : [],
    );
    return new Map(renamed.filter(([oldName]) => this.#isTaken(oldName) === passedOn));
  }

  #planned(sheetId: string): PlannedSheet {
    const sheet = this.#plan.get(sheetId);
    if (!sheet) throw unknownSheet(sheetId);
    return sheet;
  }

  #find(name: string): StoredSheet {
    return findSheet(this.#entries, this.#relationships, name);
  }
}

/** A hidden sheet that stayed selected would receive what is typed into the active one. */
async function deselect(overlay: PackageOverlay, path: string): Promise<void> {
  if (!(await overlay.canPatch(path))) return;
  await overlay.edit(path, xml =>
    editElement(xml, "sheetView", view => withAttributes(view, { tabSelected: null })),
  );
}
