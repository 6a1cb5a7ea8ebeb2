/*
 * Connects one Agent to the host for as long as the page is mounted. Questions and cancellations
 * go to the agent, link targets to the page's definition. The agent and the subscriptions outlive
 * single draws, so they read the current props through a ref and need not be made anew when the
 * definition changes.
 */
import { useEffect, useRef, useState } from "react";
import type { AiSettings } from "../../../../bridge/records/ai.ts";
import { Button } from "../../../../ui/index.ts";
import { Agent } from "./agent.ts";
import type { AgentDefinition } from "./definition.ts";
import { host } from "./host.ts";
import { SettingsDialog } from "./settings-dialog.tsx";
import { texts } from "./texts.ts";
import { tell } from "./turn.ts";

interface DocumentAgentProps {
  definition: AgentDefinition;
  path: string | null;
  /** False while the document is loading. */
  isReady: boolean;
}

/** A document's agent for as long as it is mounted. All that shows of it is the button for its settings. */
export function DocumentAgent(props: DocumentAgentProps) {
  const latest = useRef(props);
  latest.current = props;
  const [agent] = useState(() => new Agent(() => latest.current.definition));
  const [shown, setShown] = useState<{ settings: AiSettings; isSignedIn: boolean }>();

  // Runs again when the path changes, such as after a first save, so that the chat can follow the
  // document.
  useEffect(() => agent.chat.follow(props.path), [agent, props.path]);
  useEffect(() => {
    const subscriptions = [
      host.agent.onAsk(ask => {
        // A question that comes too early gets an answer at once instead of leaving the
        // conversation waiting.
        if (latest.current.isReady) void agent.ask(ask);
        else tell(ask.requestId, "error", { code: "not_ready", message_vi: texts.notReady });
      }),
      host.agent.onCancel(requestId => agent.cancel(requestId)),
      host.agent.onNavigate(target => latest.current.definition.navigate?.(target)),
    ];
    return () => {
      for (const end of subscriptions) end();
      // A document that cannot be read has nobody to answer.
      host.agent.opened();
    };
  }, [agent]);
  useEffect(() => {
    if (props.isReady) host.agent.opened();
  }, [props.isReady]);

  const showSettings = async () => {
    // Both answers are needed before the dialog is shown; if either request fails, it stays
    // closed.
    const [settings, account] = await Promise.all([host.ai.getSettings(), host.ai.accountStatus()]);
    setShown({ settings, isSignedIn: account.loggedIn });
  };
  return (
    <>
      <Button small look="quiet" onClick={showSettings}>
        {texts.settings}
      </Button>
      {shown && <SettingsDialog {...shown} onClose={() => setShown(undefined)} />}
    </>
  );
}
