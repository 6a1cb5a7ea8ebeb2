import {
  createContext,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import type { ChatCitation } from "../../bridge/records/index.ts";
import { useI18n } from "../i18n/index.ts";
import { openOutside } from "./nav-link.tsx";

/** The citations of the answer around a badge: its text needs no new drawing when one arrives. */
export const Citations = createContext<readonly ChatCitation[]>([]);

/** The number of a citation; its card shows what is cited, and a press opens it. */
export function CiteBadge({ number }: { number: number }) {
  const { t } = useI18n();
  const citation = useContext(Citations).find(({ n }) => n === number);
  const [open, setOpen] = useState(false);
  const id = useId();
  if (!citation) return <span className="cite-badge">[{number}]</span>;
  const { title, snippet, url } = citation;
  const show = () => setOpen(true);
  const hide = () => setOpen(false);
  return (
    <>
      <button
        type="button"
        className="cite-badge"
        aria-describedby={open ? id : undefined}
        onPointerEnter={show}
        onPointerLeave={hide}
        onFocus={show}
        onBlur={hide}
        onClick={() => openOutside(url)}
      >
        [{number}]
      </button>
      {open && (
        <Card id={id}>
          <strong>{title}</strong>
          {snippet && <span>{snippet}</span>}
          {url && <span className="cite-address">{url}</span>}
          <small>{t(url ? "chatCiteOpenHint" : "chatCiteSourceHint")}</small>
        </Card>
      )}
    </>
  );
}

const gap = 6;
const edge = 8;

/** Floats above the badge before it, or below where there is no room. */
function Card({ id, children }: { id: string; children: ReactNode }) {
  const ref = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const card = ref.current;
    const badge = card?.previousElementSibling?.getBoundingClientRect();
    if (!card || !badge) return;
    card.showPopover?.();
    const above = badge.top - gap - card.offsetHeight;
    card.style.top = `${above >= edge ? above : badge.bottom + gap}px`;
    card.style.left = `${Math.max(edge, Math.min(badge.left, innerWidth - card.offsetWidth - edge))}px`;
  }, []);
  return (
    <span ref={ref} id={id} role="tooltip" popover="manual" className="cite-card">
      {children}
    </span>
  );
}
