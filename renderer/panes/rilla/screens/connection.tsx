/*
 * Shows the connected user with a button to disconnect, and offers a button to connect where there
 * is no connection. Both take their actions from the shared Rilla state and run them through
 * useBusy, which also switches the button's text while one is under way.
 */
import { Button } from "../../../../ui/index.ts";
import { tavri } from "../../../bridge.ts";
import { Card, useBusy, useText } from "../../common/index.ts";
import { useRilla } from "../state.tsx";

/** Who is connected, and the way out. */
export function RillaConnectSection() {
  const t = useText();
  const { status, disconnect } = useRilla();
  const [busy, run] = useBusy();
  const leave = (
    <Button aria-disabled={busy} onClick={() => run(disconnect)}>
      {t(busy ? "rillaConnectBusy" : "rillaDisconnect")}
    </Button>
  );
  return (
    <Card title={t("rillaConnectGroup")}>
      <div className="pane-row">
        <p className="pane-grow">
          {t("rillaConnectedViaTavri", { user: status?.connected ? status.user : "" })}
        </p>
        {leave}
      </div>
    </Card>
  );
}

/** The way in, for a pane that is not connected. */
export function JoinButton({ small }: { small?: boolean }) {
  const t = useText();
  // Connecting is the same action as loading again; there is no separate step for signing in here.
  const { reload } = useRilla();
  const [busy, run] = useBusy();
  // Without the bridge a press could not lead anywhere, so a note takes the button's place. The
  // check comes after the hooks, which must run on every render.
  if (!tavri()) return <span className="pane-note">{t("rillaConnectNoBridge")}</span>;
  return (
    <Button small={small} look="primary" aria-disabled={busy} onClick={() => run(reload)}>
      {t(busy ? "rillaConnectBusy" : "rillaConnectViaTavri")}
    </Button>
  );
}
