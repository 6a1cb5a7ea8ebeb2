import { useCallback, useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../main/common/loose-values.ts";

export interface Read<T> {
  /** The last answer. It stays while the next one is awaited, and when the same question fails later. */
  value: T | undefined;
  /** The answer, when it is one to the present question. */
  current: T | undefined;
  error: string | undefined;
  loading: boolean;
  /** Asks the present question again. Gives the failure's text, if there was one. */
  reload(): Promise<string | undefined>;
}

type Question<T> = (() => Promise<T>) | undefined;

/**
 * Asks whenever the question is another function, and nothing while there is none. Only the latest answer
 * counts: one that was overtaken changes nothing.
 */
export function useRead<T>(question: Question<T>): Read<T> {
  const [known, setKnown] = useState<{ to?: Question<T>; value?: T | undefined; error?: string }>(
    {},
  );
  const [asking, setAsking] = useState(false);
  const latest = useRef({ question, turn: 0 });

  const reload = useCallback(async () => {
    const to = latest.current.question;
    const turn = ++latest.current.turn;
    setAsking(true);
    const outcome: { value?: T; error?: string } | undefined = await to?.().then(
      value => ({ value }),
      error => ({ error: errorMessage(error) }),
    );
    if (turn !== latest.current.turn) return undefined;
    setKnown(old => ({ to, value: old.to === to ? old.value : undefined, ...outcome }));
    setAsking(false);
    return outcome?.error;
  }, []);

  useEffect(() => {
    latest.current.question = question;
    void reload();
    return () => {
      latest.current.question = undefined;
      latest.current.turn++;
    };
  }, [question, reload]);

  const isCurrent = known.to === question;
  return {
    value: question && known.value,
    current: isCurrent ? known.value : undefined,
    error: isCurrent ? known.error : undefined,
    loading: question !== undefined && (asking || !isCurrent),
    reload,
  };
}
