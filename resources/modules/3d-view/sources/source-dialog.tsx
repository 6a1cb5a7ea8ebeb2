/*
 * Gives the dialogs that offer models their common frame: a search field with a filter beside it,
 * a notice for the last failure, a list and a row of buttons. A dialog takes `problem` and
 * `attempt` from `useProblem`, passes the first to `SourceDialog`, and runs its work through the
 * second. The search text goes up trimmed through `onSearch`, and the caller does the filtering
 * and passes the rows back as children.
 */
import { type ReactNode, useState } from "react";
import { Button, Dialog, Notice, SearchField } from "../../../../ui/index.ts";
import { commonTexts, failed, say } from "../../common/index.ts";
import type { Arrival } from "./add-model.ts";

export interface SourceProps {
  add(arrival: Arrival): Promise<void>;
  onClose(): void;
}

/** What has last gone wrong in a dialog, and a way to run work whose failure shows there. */
export function useProblem(): [
  string | undefined,
  (work: () => Promise<unknown>) => Promise<void>,
] {
  const [problem, setProblem] = useState<string>();
  // Made once in a state initializer, so its identity holds across renders. An effect that depends
  // on it would otherwise run again after each render.
  const [attempt] = useState(() => async (work: () => Promise<unknown>) => {
    setProblem(undefined);
    // A rejection ends here as text, so callers may drop the returned promise.
    await work().catch(error => setProblem(failed(commonTexts.notDone, error)));
  });
  return [problem, attempt];
}

interface DialogProps {
  title: string;
  problem: string | undefined;
  /** Stands beside the search. */
  filter: ReactNode;
  action?: ReactNode;
  onSearch(words: string): void;
  onClose(): void;
  children: ReactNode;
}

/** A list of models to choose from. */
export function SourceDialog({
  title,
  problem,
  filter,
  action,
  onSearch,
  onClose,
  children,
}: DialogProps) {
  const actions = (
    <>
      {action}
      <Button onClick={onClose}>{commonTexts.close}</Button>
    </>
  );
  return (
    <Dialog className="source" {...{ title, onClose, actions }}>
      <div className="source-filter">
        <SearchField
          data-autofocus
          label={say("Tìm theo tên", "Search by name")}
          maxLength={100}
          onChange={({ target }) => onSearch(target.value.trim())}
        />
        {filter}
      </div>
      {problem && <Notice tone="danger">{problem}</Notice>}
      <ul className="source-list">{children}</ul>
    </Dialog>
  );
}

export function SourceRow({
  name,
  about,
  children,
}: {
  name: string;
  about: string;
  children: ReactNode;
}) {
  return (
    <li className="source-row" aria-label={name}>
      <span className="source-name">
        {name}
        <small>{about}</small>
      </span>
      {children}
    </li>
  );
}
