import { type ReactNode, useId, useLayoutEffect, useRef } from "react";
import { classNames } from "./class-names.ts";

export interface DialogProps {
  title: ReactNode;
  /** Stands before the title. */
  picture?: ReactNode;
  /** Buttons beside the title. */
  tools?: ReactNode;
  lead?: ReactNode;
  /** Buttons at the foot. */
  actions?: ReactNode;
  /** Escape, and a press outside the card. */
  onClose: () => void;
  /** Takes the keyboard when the card is gone; else it goes back to where it was. */
  onClosed?: () => void;
  /** Closing has to wait. */
  busy?: boolean;
  /** Above the page, or within it, where it takes no keyboard by itself. Out of sight it stays as it was filled in. */
  place?: "above" | "within" | "away";
  className?: string;
  children?: ReactNode;
}

/**
 * A card above the page, which is out of reach meanwhile. The focus starts on the element marked
 * `data-autofocus`, else on the card.
 */
export function Dialog({
  title,
  picture,
  tools,
  lead,
  actions,
  onClose,
  onClosed,
  busy,
  place = "above",
  className,
  children,
}: DialogProps) {
  const id = useId();
  const ref = useRef<HTMLDialogElement>(null);
  const closed = useRef(onClosed);
  closed.current = onClosed;

  useLayoutEffect(() => {
    const dialog = ref.current;
    if (!dialog || place === "away") return;
    // By mouse it opens without having taken the keyboard from a page that is typed in.
    const isTypedIn = document.hasFocus();
    if (place === "within") dialog.open = true;
    else {
      // The browser gives the keyboard back to what had it now, and that would take it for the user's own step.
      if (closed.current) (document.activeElement as HTMLElement | null)?.blur();
      dialog.showModal?.();
      (dialog.querySelector<HTMLElement>("[data-autofocus]") ?? dialog).focus();
    }
    return () => {
      dialog.close?.();
      if (closed.current) return closed.current();
      if (!isTypedIn) return window.blur();
      // The browser gives a text field its focus back without the caret, and typing would do nothing.
      const field = document.activeElement;
      if (!(field instanceof HTMLElement) || !field.matches("input, textarea")) return;
      field.blur();
      field.focus({ preventScroll: true });
    };
  }, [place]);

  const close = () => {
    if (!busy) onClose();
  };
  return (
    <dialog
      ref={ref}
      tabIndex={-1}
      className={classNames("dialog", className)}
      aria-labelledby={id}
      onKeyDown={event => {
        if (event.key !== "Escape" || event.defaultPrevented) return;
        event.preventDefault();
        event.stopPropagation();
        close();
      }}
      onCancel={event => {
        event.preventDefault();
        close();
      }}
      onMouseDown={event => {
        // The content fills the card: a press on the dialog itself is one on the backdrop.
        if (event.target !== event.currentTarget) return;
        // The second press of a double click was for what has opened the card.
        if (event.detail > 1) event.preventDefault();
        else close();
      }}
    >
      <header className="dialog-head">
        <div className="dialog-bar">
          {picture}
          <h2 id={id} className="dialog-title">
            {title}
          </h2>
          {tools}
        </div>
        {lead && <p className="dialog-lead">{lead}</p>}
      </header>
      {children && <div className="dialog-body">{children}</div>}
      {actions && <footer className="dialog-actions">{actions}</footer>}
    </dialog>
  );
}
