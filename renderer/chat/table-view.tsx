/*
 * Draws a table whose rows can be sorted by their headings. A press stores a new order, and the
 * rows are sorted from the given ones at each render, so the table in the message is left as it
 * is.
 */
import { useState } from "react";
import type { ChatTable } from "../../bridge/records/index.ts";
import { Button, Icon } from "../../ui/index.ts";
import { useTelvoLinks } from "../apps/telvo-links.ts";
import { useI18n } from "../i18n/index.ts";
import { nextOrder, type Order, sortRows } from "./sort-rows.ts";

/** A table of an answer, which a press on a heading sorts. */
export function TableView({ table: { title, columns, rows } }: { table: ChatTable }) {
  const { t } = useI18n();
  const { newDocument } = useTelvoLinks();
  // Without an order the rows stand as they came. Once a heading is pressed there is no way back
  // to that: further presses on it go up, down and up again.
  const [order, setOrder] = useState<Order>();
  const sorting = (column: number) => {
    // Undefined for the other columns leaves out both their aria-sort and their arrow.
    if (order?.column !== column) return;
    return order.descending ? "descending" : "ascending";
  };
  // The cells follow the columns and not the row: a row that is too short gets empty cells, and
  // cells beyond the last heading are not drawn.
  return (
    <figure className="answer-figure">
      <figcaption>{title}</figcaption>
      <div className="answer-table">
        <table>
          <thead>
            <tr>
              {columns.map((name, column) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                <th key={column} aria-sort={sorting(column)}>
                  <button type="button" onClick={() => setOrder(nextOrder(order, column))}>
                    {name}
                    {sorting(column) && (
                      <Icon name={order?.descending ? "arrowDown" : "arrowUp"} size={12} />
                    )}
                  </button>
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {sortRows(rows, order).map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows have no name
              <tr key={index}>
                {columns.map((_, column) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                  <td key={column}>{row[column]}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <div className="answer-figure-actions">
        <Button small look="quiet" icon="external" onClick={() => newDocument("xlsx")}>
          {t("openSheets")}
        </Button>
      </div>
    </figure>
  );
}
