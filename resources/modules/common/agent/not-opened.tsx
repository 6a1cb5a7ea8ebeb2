import { type ComponentProps, useEffect } from "react";
import { Empty } from "../../../../ui/index.ts";
import { host } from "./host.ts";

/** Stands in the place of a document that cannot be opened. A question beside it waits no longer. */
export function NotOpened(props: ComponentProps<typeof Empty>) {
  useEffect(() => host.agent.opened(), []);
  return <Empty {...props} />;
}
