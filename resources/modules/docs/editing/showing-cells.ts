import { Plugin, TextSelection } from "prosemirror-state";
import { Decoration, DecorationSet } from "prosemirror-view";
import { selectedCells, selectedRanges } from "./cells.ts";

/** Shows which cells are selected: the browser would mark all the text between the first and the last. */
export const showingCells = new Plugin({
  props: {
    attributes: ({ selection }) => ({ class: selectedCells(selection) ? "has-cells" : "" }),
    decorations({ selection, doc }) {
      const { start, cells } = selectedCells(selection) ?? {};
      if (start === undefined || !cells) return null;
      const shown = { class: "selected-cell", role: "gridcell", "aria-selected": "true" };
      return DecorationSet.create(
        doc,
        cells.map(({ offset, node }) =>
          Decoration.node(start + offset, start + offset + node.nodeSize, shown),
        ),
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
