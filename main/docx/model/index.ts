/**
 * What a DOCX becomes. Lengths are twips unless a name says otherwise, sizes of type half-points, colours six
 * hexadecimal digits without "#". A field that does not apply is left out.
 */
export type * from "./block.ts";
export type * from "./chart.ts";
export type * from "./document.ts";
export type * from "./drawing.ts";
export * from "./header-footer.ts";
export type * from "./numbering.ts";
export type * from "./paragraph.ts";
export type * from "./parts.ts";
export type * from "./run.ts";
export type * from "./section.ts";
export type * from "./style.ts";
export type * from "./table.ts";
export * from "./units.ts";
