import { useCallback, useEffect, useRef, useState } from "react";
import type { NotesStatus } from "../../../bridge/records/work.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { checkSession } from "../../account/index.ts";
import { useAppStore } from "../../store/index.ts";
import { KeyRefused, type RillaData, type RillaSite, rillaBridge } from "./site.ts";
import { isoDay } from "./times.ts";

/** The stored connection when the application's sign-in made it; one made by password only when joining fails. */
async function connectRilla({ join, enteredAs }: RillaSite): Promise<NotesStatus> {
  const stored = await rillaBridge()
    .status()
    .catch(() => undefined);
  if (!stored?.connected) return join();
  return stored.nguon === "phien-korvo" ? enteredAs(stored) : join().catch(() => enteredAs(stored));
}

/** How often it is looked whether a new day has begun. */
const dayCheckMs = 60_000;

/** The connection to the site, what was last loaded from it, and the last failure. Connects when first drawn. */
export function useConnection(site: RillaSite) {
  const { dispatch } = useAppStore();
  const [status, setStatus] = useState<NotesStatus>();
  const [data, setData] = useState<RillaData>();
  const [error, setError] = useState<string>();
  const [isBehind, setBehind] = useState(false);
  const latestLoad = useRef(0);
  const dayOfData = useRef(isoDay());

  /** Does the work with no failure showing, and shows its own. Gives nothing when it fails. */
  const attempt = useCallback(
    async <T>(work: () => Promise<T>): Promise<T | undefined> => {
      setError(undefined);
      return work().catch(failure => {
        setError(errorMessage(failure));
        // The account's own session may have lapsed: only the page can ask to sign in again.
        if (failure instanceof KeyRefused) void checkSession(dispatch);
        return undefined;
      });
    },
    [dispatch],
  );

  const load = useCallback(async () => {
    const turn = ++latestLoad.current;
    const loaded = await site.loadAll().catch(failure => {
      if (turn === latestLoad.current) setBehind(true);
      throw failure;
    });
    if (turn === latestLoad.current) {
      setData(loaded);
      setBehind(false);
      dayOfData.current = isoDay();
    }
    return loaded;
  }, [site]);

  const reload = useCallback(async () => {
    await attempt(async () => {
      setStatus(await connectRilla(site));
      await load();
    });
    setStatus(known => known ?? { connected: false });
  }, [site, attempt, load]);

  // Once a pane: a second join would make the first one's key worthless.
  const begun = useRef(false);
  useEffect(() => {
    if (!begun.current) void reload();
    begun.current = true;
  }, [reload]);

  // A window that stays open over night would show yesterday's shift as today's.
  const isConnected = status?.connected;
  useEffect(() => {
    if (!isConnected) return;
    const timer = setInterval(() => {
      if (dayOfData.current !== isoDay()) void attempt(load);
    }, dayCheckMs);
    return () => clearInterval(timer);
  }, [isConnected, attempt, load]);

  /** It lasts until `reload`, or until the pane is opened anew. */
  const disconnect = () =>
    attempt(async () => {
      setStatus(await rillaBridge().disconnect());
      latestLoad.current++;
      setData(undefined);
    });

  /** Puts a refusal away. A failed load stays in sight, since it concerns every screen. */
  function dismiss() {
    if (status?.connected && !isBehind) setError(undefined);
  }

  return {
    status,
    data,
    setData,
    error,
    setError,
    isBehind,
    dismiss,
    attempt,
    load,
    reload,
    disconnect,
  };
}

export type Connection = ReturnType<typeof useConnection>;
