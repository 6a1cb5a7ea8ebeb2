import { type ComponentProps, type ReactNode, useId } from "react";
import { Button, classNames, Dialog, Notice, Spinner, Tabs, type Tone } from "../../../ui/index.ts";
import type { MessageKey } from "../../i18n/index.ts";
import { datesAreWhole } from "./date-field.tsx";
import { useText } from "./use-text.ts";

/** A pane with a bar of tabs. What stands in `notices` stays in sight while the tab's content scrolls. */
export function TabbedPane<T extends string>(props: {
  title: string;
  tabs: readonly { tab: T; label: MessageKey }[];
  tab: T;
  onTab: (tab: T) => void;
  notices: ReactNode;
  children: ReactNode;
}) {
  const t = useText();
  const id = useId();
  const tabs = props.tabs.map(({ tab, label }) => ({ value: tab, label: t(label) }));
  return (
    <section className="pane pane-tabbed" aria-label={props.title}>
      <Tabs label={props.title} value={props.tab} tabs={tabs} onChange={props.onTab} panel={id} />
      <div className="pane-notices">{props.notices}</div>
      <div
        key={props.tab}
        id={id}
        role="tabpanel"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
        tabIndex={0}
        aria-label={tabs.find(({ value }) => value === props.tab)?.label}
        className="pane-body scroll"
      >
        {props.children}
      </div>
    </section>
  );
}

/** One subject of a screen, in a frame; `tools` stand beside its title. */
export function Card(props: {
  title: ReactNode;
  tools?: ReactNode;
  className?: string;
  children?: ReactNode;
}) {
  return (
    <section className={classNames("pane-card", props.className)}>
      <header className="pane-row">
        <h2 className="pane-grow">{props.title}</h2>
        {props.tools}
      </header>
      {props.children}
    </section>
  );
}

/** A figure with its name above and a remark below. */
export function Stat(props: {
  label: string;
  value: ReactNode;
  note?: string;
  tone?: Tone | undefined;
}) {
  return (
    <div className="pane-stat">
      <span className="pane-note">{props.label}</span>
      <strong className={props.tone && `pane-${props.tone}`}>{props.value}</strong>
      {props.note && <span className="pane-note">{props.note}</span>}
    </div>
  );
}

export function Loading({ text }: { text?: string }) {
  const t = useText();
  return (
    <p className="pane-loading">
      <Spinner label={text ?? t("loading")} />
      <span aria-hidden="true">{text ?? t("loading")}</span>
    </p>
  );
}

/** A failure's text, when there is one. */
export function Problem({
  text,
  onRetry,
}: {
  text: string | null | undefined;
  onRetry?: (() => unknown) | undefined;
}) {
  const t = useText();
  if (!text) return null;
  const retry = onRetry && (
    <Button small onClick={() => onRetry()}>
      {t("drTryAgain")}
    </Button>
  );
  return (
    <Notice tone="danger" action={retry}>
      {text}
    </Notice>
  );
}

/** Fields that Enter or a submit button sends. They are checked by the screen, not by the browser; no half of a date is sent. */
export function Form({ onSend, ...rest }: ComponentProps<"form"> & { onSend: () => unknown }) {
  return (
    <form
      noValidate
      {...rest}
      onSubmit={event => {
        event.preventDefault();
        event.stopPropagation();
        if (datesAreWhole(event.currentTarget)) onSend();
      }}
    />
  );
}

/** Asks before something is done that cannot be undone. It closes with either answer. */
export function ConfirmDialog(props: {
  title: string;
  text: string;
  action: string;
  onConfirm: () => unknown;
  onClose: () => void;
}) {
  const t = useText();
  const confirm = () => {
    props.onClose();
    props.onConfirm();
  };
  return (
    <Dialog
      title={props.title}
      lead={props.text}
      onClose={props.onClose}
      actions={
        <>
          <Button data-autofocus onClick={props.onClose}>
            {t("drCancel")}
          </Button>
          <Button look="danger" onClick={confirm}>
            {props.action}
          </Button>
        </>
      }
    />
  );
}
