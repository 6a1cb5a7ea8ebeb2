/** What holds a formula, as the user is told of it. */
import { cellRef, sheetPrefix } from "../../../../main/workbook/references/index.ts";
import { say, textsOf } from "../../common/language.ts";
import type { CellPosition, Sheet } from "./model.ts";

const kinds = textsOf({
  name: ["Tên", "The name"],
  chart: ["Biểu đồ", "The chart"],
  rule: ["Định dạng có điều kiện", "The conditional format"],
  validation: ["Giới hạn nhập", "The limit"],
  sparkline: ["Biểu đồ nhỏ", "The sparkline"],
  link: ["Liên kết", "The link"],
  pivot: ["Bảng tổng hợp", "The pivot table"],
});

/** A cell, or something else with its title and where it stands. */
export type FormulaUser =
  | (CellPosition & { readonly kind?: undefined })
  | {
      readonly kind: keyof typeof kinds;
      readonly title?: string | undefined;
      readonly place?: CellPosition | undefined;
    };

/** "Lớp!B5", or "The chart “Điểm” in Lớp!B5". `home`: its sheet, where the user sees another. */
export function nameOfUser(home: Sheet | undefined, user: FormulaUser): string {
  const cellAt = ({ row, column }: CellPosition) =>
    `${home ? `${sheetPrefix(home.name)}!` : ""}${cellRef(row, column)}`;
  if (!user.kind) return cellAt(user);
  const { kind, title, place } = user;
  const parts = [kinds[kind], title && `“${title}”`, place && `${say("ở", "in")} ${cellAt(place)}`];
  return parts.filter(Boolean).join(" ");
}
