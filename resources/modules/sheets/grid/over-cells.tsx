import type { ReactNode } from "react";

/** Something that lies over the cells. For a screen reader a grid holds rows of cells alone, so it is one. */
export function OverCells({ children }: { children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table cannot draw only a part of itself
    // biome-ignore lint/a11y/useFocusableInteractive: one field takes the keyboard for all cells
    <div role="row">
      {/* biome-ignore lint/a11y/useSemanticElements: as above */}
      {/* biome-ignore lint/a11y/useFocusableInteractive: as above */}
      <div role="gridcell">{children}</div>
    </div>
  );
}
