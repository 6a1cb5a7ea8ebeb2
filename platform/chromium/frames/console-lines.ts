import type { ConsoleLine } from "../../index.ts";

const levels: Readonly<Record<string, ConsoleLine["level"]>> = {
  debug: 0,
  warning: 2,
  error: 3,
  assert: 3,
};

/** A message of the page's console, or an error nobody caught, as one line. */
// biome-ignore lint/suspicious/noExplicitAny: records of the debugging protocol
export function consoleLine(method: string, params: any): ConsoleLine {
  const thrown = method === "Runtime.exceptionThrown" ? params.exceptionDetails : undefined;
  const place = (thrown ?? params).stackTrace?.callFrames[0] ?? thrown;
  return {
    level: thrown ? 3 : (levels[params.type] ?? 1),
    text: thrown
      ? (thrown.exception?.description ?? thrown.text)
      : params.args
          .map((arg: { value?: unknown; description?: string }) =>
            String(arg.value ?? arg.description),
          )
          .join(" "),
    line: place ? place.lineNumber + 1 : 0,
    source: place?.url ?? "",
  };
}
