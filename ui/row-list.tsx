/** biome-ignore-all lint/a11y/useSemanticElements: a table element cannot leave out rows, nor lay them out as tiles */
/** biome-ignore-all lint/a11y/useFocusableInteractive: the list keeps the focus and names the row that has it */
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { classNames } from "./class-names.ts";
import type { Point } from "./menu.tsx";

interface RowListProps<T> {
  label: string;
  items: readonly T[];
  keyOf: (item: T) => string;
  /** In pixels, the same for all. */
  rowHeight: number;
  /** With it the items are tiles side by side, each at least this wide. */
  tileWidth?: number | undefined;
  /** The columns' titles. Their widths are the style `--columns`. */
  head?: readonly string[] | undefined;
  /** What the list is about. With another one it shows its top again. */
  subject?: unknown;
  /** The key of the selected item. */
  selected: string | undefined;
  onSelect: (item: T) => void;
  /** A double click, or Enter. */
  onOpen?: (item: T) => void;
  /** A right click, or the menu key. */
  onMenu?: (item: T, at: Point) => void;
  className?: string;
  /** The `Cell`s of an item. */
  children: (item: T) => ReactNode;
}

/** Lines drawn beyond those in sight, so that scrolling shows no gap. */
const spareLines = 8;

/** A list of any length that draws only the rows in sight. The arrow keys move the selection. */
export function RowList<T>(props: RowListProps<T>) {
  const { items, keyOf, rowHeight, tileWidth, head, selected, onSelect, onOpen, onMenu } = props;
  const id = useId();
  const ref = useRef<HTMLDivElement>(null);
  const { width, height } = useSize(ref);
  const [topLine, setTopLine] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change itself is the occasion
  useLayoutEffect(() => void ref.current?.scrollTo(0, 0), [props.subject]);

  const across = tileWidth ? Math.max(1, Math.floor(width / tileWidth)) : 1;
  const lines = Math.ceil(items.length / across);
  const linesInSight = Math.ceil(height / rowHeight);
  const firstLine = Math.max(0, Math.min(topLine, lines - linesInSight) - spareLines);
  const first = firstLine * across;
  const drawn = items.slice(first, first + (linesInSight + 2 * spareLines) * across);
  const now = selected === undefined ? -1 : items.findIndex(item => keyOf(item) === selected);

  const itemAt = (target: EventTarget | null) => {
    if (!(target instanceof Element) || !ref.current?.contains(target)) return undefined;
    if (target.closest("button, input")) return undefined;
    const row = target.closest<HTMLElement>("[data-index]");
    return row ? items[Number(row.dataset.index)] : undefined;
  };
  useDoubleClick(itemAt, onOpen);

  function goTo(wanted: number) {
    const index = Math.max(0, Math.min(wanted, items.length - 1));
    const [list, item] = [ref.current, items[index]];
    if (!list || item === undefined) return;
    onSelect(item);
    const top = Math.floor(index / across) * rowHeight;
    const headHeight = list.querySelector<HTMLElement>(".row-list-head")?.offsetHeight ?? 0;
    const least = top + rowHeight + headHeight - list.clientHeight;
    list.scrollTop = Math.min(top, Math.max(list.scrollTop, least));
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.target !== event.currentTarget || event.altKey) return;
    const page = Math.max(1, linesInSight - 2) * across;
    const steps: Record<string, number> = {
      ArrowDown: across,
      ArrowUp: -across,
      PageDown: page,
      PageUp: -page,
      Home: -items.length,
      End: items.length,
      " ": 0,
      ...(tileWidth ? { ArrowRight: 1, ArrowLeft: -1 } : {}),
    };
    const [step, item] = [steps[event.key], items[now]];
    if (step !== undefined) goTo(now < 0 && event.key !== "End" ? 0 : now + step);
    else if (event.key !== "Enter") return;
    else if (item !== undefined && onOpen) onOpen(item);
    else goTo(now);
    event.preventDefault();
  }

  function onContextMenu(event: MouseEvent) {
    const isByKey = event.button !== 2 && !event.ctrlKey && event.target === event.currentTarget;
    const item = isByKey ? items[now] : itemAt(event.target);
    if (item === undefined || !onMenu) return;
    event.preventDefault();
    const row = isByKey && document.getElementById(`${id}-${now}`)?.getBoundingClientRect();
    onMenu(
      item,
      row ? { x: row.left + rowHeight, y: row.bottom } : { x: event.clientX, y: event.clientY },
    );
  }

  return (
    <div
      ref={ref}
      role="grid"
      tabIndex={0}
      className={classNames("row-list", props.className)}
      aria-label={props.label}
      aria-rowcount={items.length + (head ? 1 : 0)}
      aria-activedescendant={
        now >= first && now < first + drawn.length ? `${id}-${now}` : undefined
      }
      onScroll={event => setTopLine(Math.floor(event.currentTarget.scrollTop / rowHeight))}
      onKeyDown={onKeyDown}
      onContextMenu={onContextMenu}
      onClick={event => {
        const item = itemAt(event.target);
        if (item !== undefined && event.detail < 2) onSelect(item);
      }}
    >
      {head && (
        <div role="row" aria-rowindex={1} className="row-list-head">
          {head.map(title => (
            <div key={title} role="columnheader" className="row-list-cell">
              {title}
            </div>
          ))}
        </div>
      )}
      <div
        role="rowgroup"
        className="row-list-rows"
        style={{
          height: lines * rowHeight,
          paddingTop: firstLine * rowHeight,
          grid: `auto-flow ${rowHeight}px / repeat(${across}, minmax(0, 1fr))`,
        }}
      >
        {drawn.map((item, offset) => (
          <div
            key={keyOf(item)}
            id={`${id}-${first + offset}`}
            role="row"
            className="row-list-row"
            data-index={first + offset}
            aria-rowindex={first + offset + (head ? 2 : 1)}
            aria-selected={first + offset === now}
          >
            {props.children(item)}
          </div>
        ))}
      </div>
    </div>
  );
}

/** One column of a row. */
export function Cell({ className, ...rest }: ComponentProps<"div">) {
  return <div role="gridcell" {...rest} className={classNames("row-list-cell", className)} />;
}

function useSize(ref: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight });
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [ref]);
  return size;
}

/** Opens what the first click was on: selecting it may move the rows, or put a panel under the pointer. */
function useDoubleClick<T>(
  itemAt: (target: EventTarget | null) => T | undefined,
  onOpen: ((item: T) => void) | undefined,
) {
  const pressed = useRef<T>(undefined);
  const follow = useEffectEvent(({ type, detail, target }: UIEvent) => {
    if (type === "mousedown" && detail === 1) pressed.current = itemAt(target);
    if (type === "dblclick" && pressed.current !== undefined) onOpen?.(pressed.current);
  });
  useEffect(() => {
    const ended = new AbortController();
    for (const type of ["mousedown", "dblclick"] as const) {
      window.addEventListener(type, event => follow(event), { signal: ended.signal });
    }
    return () => ended.abort();
  }, []);
}
