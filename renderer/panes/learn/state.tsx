import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from "react";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { checkSession } from "../../account/index.ts";
import { tavri } from "../../bridge.ts";
import { type AppStore, type LearnTab, useAppStore } from "../../store/index.ts";
import { type Sending, sameUser, sendOnce, useKept, useRead } from "../common/index.ts";
import { demoSource } from "./demo.ts";
import { draftsOf } from "./grading/drafts.ts";
import { serverSource } from "./server.ts";
import type { LearnSource } from "./source.ts";

const learnNoBridgeText =
  "Bản chạy này không có cầu nối tới tiến trình chính, nên không gọi được máy chủ Learn.";

interface Connection {
  source: LearnSource;
  /** Why the source is the samples. */
  lyDoChuaNoi?: string;
}

async function connect(store: AppStore): Promise<Connection> {
  const requireUser = sameUser(store);
  const bridge = tavri()?.learn;
  const status = await bridge?.status().catch(() => undefined);
  if (bridge && status?.noiDuoc) {
    const onRefused = () => void checkSession(store.dispatch);
    return { source: serverSource(bridge, onRefused, requireUser) };
  }
  const lyDoChuaNoi = status && !status.noiDuoc ? status.lyDo : learnNoBridgeText;
  return { source: demoSource(lyDoChuaNoi), lyDoChuaNoi };
}

/** Reads the record of an id, and nothing without one. `read` must stay the same function. */
export function useRecord<T>(read: (id: number) => Promise<T>, id: number | undefined) {
  return useRead(useMemo(() => (id === undefined ? undefined : () => read(id)), [read, id]));
}

function useLearnState({ source, lyDoChuaNoi }: Connection) {
  const store = useAppStore();
  const { dispatch } = store;
  const [lopDangChon, chonLop] = useState<number>();
  const [baiDangChon, chonBai] = useState<number>();
  const lop = useRead(source.dsLop);
  const chiTiet = useRecord(source.chiTiet, lopDangChon);
  const napLai = () => Promise.all([lop.reload(), chiTiet.reload()]);

  return {
    source,
    lyDoChuaNoi,
    drafts: draftsOf(store),
    lop,
    chiTiet,
    /** Why the classes, or the chosen one, could not be read. */
    loi: lop.error ?? chiTiet.error,
    lopDangChon,
    chonLop,
    baiDangChon,
    chonBai,
    napLai,
    showTab: (tab: LearnTab) => dispatch({ type: "route", route: { name: "learn", tab } }),
    /** Changes a class and reads it again. Gives the reason when the change was not made. */
    async runLearnWrite(
      write: (source: LearnSource) => Promise<unknown>,
    ): Promise<string | undefined> {
      const failure = await write(source).then(() => undefined, errorMessage);
      // What failed may be done: only the answer was lost.
      await napLai();
      return failure;
    },
    /** The same for what must not be there twice: nothing can take back a class or an assignment. */
    async addOnce<T extends { id: number }>(
      form: string,
      sending: Sending<T>,
    ): Promise<string | undefined> {
      const failure = await sendOnce(store, form, sending);
      if (failure === undefined) await napLai();
      return failure;
    },
  };
}

const LearnContext = createContext<ReturnType<typeof useLearnState> | null>(null);

/** Holds all that the pane knows, for as long as it is shown. Shows `waiting` until it knows whose classes they are. */
export function LearnProvider({ waiting, children }: { waiting: ReactNode; children: ReactNode }) {
  const store = useAppStore();
  const { value } = useRead(useCallback(() => connect(store), [store]));
  return value ? <Connected connection={value}>{children}</Connected> : waiting;
}

function Connected({ connection, children }: { connection: Connection; children: ReactNode }) {
  return <LearnContext value={useLearnState(connection)}>{children}</LearnContext>;
}

/** The marks that are typed and not yet confirmed, by submission. */
export function useDrafts() {
  return useKept(useLearn().drafts);
}

export function useLearn() {
  const state = useContext(LearnContext);
  if (!state) throw new Error("useLearn() phải gọi trong <LearnProvider> (bọc ở LearnPane)");
  return state;
}
