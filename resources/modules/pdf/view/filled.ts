/** The boxes of a page's form with what was put into them, as a save draws them. */
import { useCallback, useMemo } from "react";
import type { PdfFormValue, PdfRect } from "../../../../bridge/records/pdf.ts";
import { boundsOf } from "../../../../main/pdf/geometry.ts";
import { type Edits, useEditor } from "../editor.ts";
import type { Widget } from "../reader/annotations.ts";
import type { ReaderPage } from "../reader/page.ts";
import { useLatest } from "./in-sight.ts";
import { drawPatch } from "./patch.ts";

type Values = Edits["values"];

/** Whether the page's picture of a box still says what its field holds. */
export function isAsInFile(widget: Widget, filled: PdfFormValue | undefined, pageIndex: number) {
  if (!filled) return true;
  if (widget.kind === "check" || widget.kind === "radio")
    return isPressed(filled, widget, pageIndex) === widget.isOn;
  const { value = "", chosen = value ? [value] : [] } = filled;
  return value === widget.value && String(chosen) === String(widget.chosen);
}

/** Radio buttons may have one value: then the place tells which was pressed. */
export function isPressed(
  { value = "", checked = value !== "", button }: PdfFormValue,
  { kind, onValue, rect }: Widget,
  pageIndex: number,
): boolean {
  const isOther =
    kind === "radio" &&
    button !== undefined &&
    (button.pageIndex !== pageIndex || String(button.rect) !== String(rect));
  return checked && value === onValue && !isOther;
}

/** Undefined until the host has drawn it. `typed` is the field that has the keyboard: it shows what is typed itself. */
export function useFilled(
  page: ReaderPage,
  scale: number,
  widgets: readonly Widget[],
  typed: string | undefined,
) {
  const all = useEditor(state => state.edits.values);
  // As text, so that what is done to other pages draws nothing anew.
  const request = JSON.stringify(changesOn(page.index, widgets, all, typed));
  const load = useCallback(async () => {
    const { values, boxes }: ReturnType<typeof changesOn> = JSON.parse(request);
    if (!boxes.length) return undefined;
    const changes = { excludeRects: [], formValues: Object.values(values) };
    const patch = await drawPatch(page, scale, boundsOf(boxes.flat()), changes);
    return patch && { ...patch, boxes, values };
  }, [page, scale, request]);
  const latest = useLatest(load);
  return useMemo(() => {
    if (!latest) return undefined;
    const isCurrent = ({ name, rect }: Widget) =>
      name !== typed &&
      latest.boxes.some(box => String(box) === String(rect)) &&
      JSON.stringify(latest.values[name]) === JSON.stringify(all[name]);
    return { ...latest, shows: new Set(widgets.filter(isCurrent)) };
  }, [latest, widgets, typed, all]);
}

/** The values of the page's fields, and the boxes that they change. */
function changesOn(
  pageIndex: number,
  widgets: readonly Widget[],
  all: Values,
  typed: string | undefined,
): { values: Values; boxes: PdfRect[] } {
  const open = widgets.filter(({ name }) => name !== typed);
  const values = Object.fromEntries(
    open.flatMap(({ name }) => (all[name] ? [[name, all[name]]] : [])),
  );
  const boxes = open
    .filter(widget => !isAsInFile(widget, all[widget.name], pageIndex))
    .map(({ rect }) => rect);
  return { values, boxes };
}
