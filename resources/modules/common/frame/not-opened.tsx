import { type ComponentProps, useEffect } from "react";
import type { AgentBridge } from "../../../../bridge/document-agent.ts";
import { Empty } from "../../../../ui/index.ts";
import { host } from "../agent/host.ts";

/**
 * Stands in the place of a document that cannot be opened. It takes the keyboard as a document would, so that the keys
 * of the application's menu work, and a question beside it waits no longer.
 */
export function NotOpened(props: ComponentProps<typeof Empty>) {
  useEffect(() => {
    // Not every kind has one.
    const { agent }: Partial<AgentBridge> = host;
    agent?.opened();
  }, []);
  return (
    <div className="not-opened" tabIndex={-1} ref={takeKeyboard}>
      <Empty {...props} />
    </div>
  );
}

const takeKeyboard = (place: HTMLElement | null) => place?.focus();
