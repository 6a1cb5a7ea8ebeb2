import { Plugin, TextSelection } from "prosemirror-state";
import { Decoration, DecorationSet } from "prosemirror-view";
import { selectedCells, selectedRanges, wholeCells } from "./cells.ts";

/** Shows which cells are selected: the browser would mark all the text between the first and the last. */
export const showingCells = new Plugin({
  props: {
    attributes: ({ selection }) => ({ class: selectedCells(selection) ? "has-cells" : "" }),
    decorations({ selection, doc }) {
      const shown = { class: "selected-cell", role: "gridcell", "aria-selected": "true" };
      return DecorationSet.create(
        doc,
        wholeCells(selection).map(({ from, to }) => Decoration.node(from - 1, to + 1, shown)),
      );
    },
    handleDOMEvents: {
      // To the browser a click between the first and the last is one on what is selected, and would drag that away.
      mousedown(view, { clientX: left, clientY: top, button, shiftKey }) {
        const { selection, tr, doc } = view.state;
        if (button !== 0 || shiftKey || !selectedCells(selection)) return false;
        const { pos } = view.posAtCoords({ left, top }) ?? {};
        if (
          pos !== undefined &&
          !selectedRanges(selection).some(({ from, to }) => from <= pos && pos <= to)
        )
          view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(pos))));
        return false;
      },
    },
  },
});
