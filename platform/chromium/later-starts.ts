import type { Application } from "../index.ts";
import { Emitter, type Signal } from "../signal.ts";
import type { SingleInstance } from "./single-instance.ts";

/**
 * Tells later starts apart. The system's own word of a link or of a click on the program goes to the browser, not to
 * us: both arrive as command lines. Those are taken from the first listener on.
 */
export function laterStarts(
  instance: SingleInstance,
  scheme: string,
): Pick<Application, "secondInstance" | "openUrl" | "activate"> {
  const secondInstance = new Emitter<readonly string[]>();
  const openUrl = new Emitter<string>();
  const activate = new Emitter();

  function sort(commandLine: readonly string[]): void {
    const [, first, ...more] = commandLine;
    if (first === undefined) activate.emit();
    else if (!more.length && first.startsWith(scheme)) openUrl.emit(first);
    else secondInstance.emit(commandLine);
  }

  function heard<T>(signal: Signal<T>): Signal<T> {
    const subscribe = (how: keyof Signal) => (listener: (value: T) => void) => {
      instance.listen(sort);
      return signal[how](listener);
    };
    return { on: subscribe("on"), once: subscribe("once") };
  }

  return {
    secondInstance: heard(secondInstance),
    openUrl: heard(openUrl),
    activate: heard(activate),
  };
}
