import { useAppStore } from "../../store/index.ts";
import { KeptMap, keptFor, useKept } from "./kept.ts";
import { sendingsOf } from "./sendings.ts";

type Fields = Readonly<Record<string, string>>;
type Change<F> = Partial<F> | ((now: F) => Partial<F>);

const typedFor = keptFor("typed", () => new KeptMap<string, Fields>());

/**
 * The fields of a form, which goes by a name of its own. What is typed in them outlives the screen and the window, until
 * they are as `blank` again. `clear`: what was sent leaves its fields, and what was typed in them meanwhile stays.
 */
export function useTyped<F extends Fields>(
  form: string,
  blank: F,
): [fields: F, change: (part: Change<F>) => void, clear: (sent: Partial<F>) => void] {
  const store = useAppStore();
  const kept = typedFor(store);
  const sendings = sendingsOf(store);
  const fieldsIn = (all: ReadonlyMap<string, Fields>): F => ({ ...blank, ...all.get(form) });
  function change(part: Change<F>) {
    const now = fieldsIn(kept.all());
    const next = { ...now, ...(typeof part === "function" ? part(now) : part) };
    if (Object.keys(next).some(name => next[name] !== blank[name])) kept.set(form, next);
    else {
      kept.keepOnly((_, name) => name !== form);
      // Who empties a form and types the same again means it to be sent again.
      sendings.forget(form);
    }
  }
  function clear(sent: Partial<F>) {
    const isSent = ([name]: [string, string]) => fieldsIn(kept.all())[name] === sent[name];
    change(Object.fromEntries(Object.entries(blank).filter(isSent)) as Partial<F>);
  }
  return [fieldsIn(useKept(kept)), change, clear];
}
