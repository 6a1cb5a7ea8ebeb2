import type { ReactNode } from "react";
import type { DriveItem } from "../../../bridge/records/work.ts";
import {
  Button,
  Cell,
  Empty,
  Icon,
  MenuButton,
  MenuItem,
  SearchField,
  Spinner,
} from "../../../ui/index.ts";
import { FileIcon, FolderIcon } from "../../documents/index.ts";
import { Loading, useText } from "../common/index.ts";
import { isFolder, type SortOrder, sortLabels, type Trail } from "./rows.ts";
import { useDrive } from "./state.tsx";

export const rowHeight = 40;
export const idOf = ({ id }: { id: string }) => id;

export function ItemPicture({ item }: { item: DriveItem }) {
  return isFolder(item) ? <FolderIcon /> : <FileIcon ten={item.ten} />;
}

/** The first cell of a row; `children` follow the name. */
export function NameCell({
  picture,
  name,
  children,
}: {
  picture: ReactNode;
  name: string;
  children?: ReactNode;
}) {
  return (
    <Cell className="drive-name">
      {picture}
      <span className="pane-line" title={name}>
        {name}
      </span>
      {children}
    </Cell>
  );
}

/** The way from the top to the open folder. */
export function Breadcrumb(props: {
  top: string;
  trail: Trail;
  /**
   * Null stands for the top, as `trailTo` expects.
   */
  onGo: (folder: Trail[number] | null) => void;
}) {
  const t = useText();
  // The leading null is the top, which has no folder of its own. A trail of two folders gives
  // three steps, and the one at index 2 is marked as the current location.
  const steps = [null, ...props.trail];
  return (
    <nav className="drive-trail" aria-label={t("drBreadcrumb")}>
      {steps.map((step, index) => (
        <span key={step?.id ?? ""}>
          {step && <span aria-hidden="true">›</span>}
          <button
            type="button"
            className="pane-item"
            aria-current={index === steps.length - 1 ? "location" : undefined}
            onClick={() => props.onGo(step)}
          >
            <span className="pane-line">{step?.ten ?? props.top}</span>
          </button>
        </span>
      ))}
    </nav>
  );
}

export function DriveSearch() {
  const t = useText();
  // `datTim` changes the text alone, so the tab and the open folder stay. In "kho" and "nhom" the
  // rows found are shown as the site returns them; other listed tabs are filtered by name in
  // `useListing` as well.
  const { tim, datTim } = useDrive();
  return (
    <SearchField
      label={t("drSearchPlaceholder")}
      value={tim}
      onChange={event => datTim(event.target.value)}
    />
  );
}

/**
 * `T` ties `onChange` to the orders offered: a view that lists two of them can never be handed the
 * third.
 */
export function SortMenu<T extends SortOrder>(props: {
  orders: readonly T[];
  order: T;
  onChange: (order: T) => void;
}) {
  const t = useText();
  const current = t(sortLabels[props.order]);
  const face = (
    <>
      {" "}
      {current}
      <Icon name="chevronDown" size={16} />
    </>
  );
  return (
    <MenuButton className="button drive-sort" label={t("drSort")} title={current} face={face}>
      {props.orders.map(order => (
        <MenuItem key={order} chosen={order === props.order} onClick={() => props.onChange(order)}>
          {t(sortLabels[order])}
        </MenuItem>
      ))}
    </MenuButton>
  );
}

/** How many rows there are, once that is known, and whether Drive is being waited for meanwhile. */
export function ItemCount({
  rows,
  isBusy,
}: {
  rows: readonly unknown[] | undefined;
  isBusy: boolean;
}) {
  const t = useText();
  const { isWorking } = useDrive();
  // Only undefined hides the count; an empty list still shows its zero.
  if (!rows) return null;
  return (
    <span className="pane-note drive-count">
      {t("drItemCount", { n: rows.length })}
      {(isBusy || isWorking) && <Spinner label={t("loading")} />}
    </span>
  );
}

/** Stands in for a list that has not come: it is on its way, or it could not be read. */
export function ListToCome({
  error,
  onRetry,
}: {
  error: string | undefined;
  onRetry: () => unknown;
}) {
  const t = useText();
  // Compared with undefined because an error may carry an empty message. That still counts as a
  // failure, and the general network text is shown in its place.
  if (error === undefined) return <Loading />;
  return (
    <div role="alert">
      <Empty
        icon="offline"
        title={t("drListFailed")}
        action={<Button onClick={() => onRetry()}>{t("drTryAgain")}</Button>}
      >
        {error || t("drLoiMang")}
      </Empty>
    </div>
  );
}
