/**
 * The xlsx sidecar: reads, recalculates, converts and writes workbooks for the application, in a process of its
 * own. What it is asked and what it answers stands in `main/sheets/sidecar/protocol.ts`.
 */
import { failedReply } from "../../main/common/failures.ts";
import { recordOf, stringOf, tryParseJson } from "../../main/common/loose-values.ts";
import { onLines } from "../../main/sheets/sidecar/lines.ts";
import { SIDECAR_PROTOCOL_VERSION } from "../../main/sheets/sidecar/protocol.ts";
import { runCommand } from "./commands.ts";

async function answer(line: string): Promise<string> {
  const { version, requestId, command, ...args } = recordOf(tryParseJson(line));
  const envelope = { version: SIDECAR_PROTOCOL_VERSION, requestId: stringOf(requestId) };
  try {
    if (version !== SIDECAR_PROTOCOL_VERSION) throw new Error("Unknown protocol version.");
    const result = await runCommand(stringOf(command), args);
    return JSON.stringify({ ...envelope, ok: true, result });
  } catch (error) {
    const { error: message, code } = failedReply(error);
    return JSON.stringify({ ...envelope, ok: false, error: { message, code } });
  }
}

// One stray line on standard output would fail every request that waits.
console.log = console.error;
// A terminal tells these to all its processes, and the application may want to save before it ends.
for (const signal of ["SIGINT", "SIGHUP"]) process.on(signal, () => {});

onLines(process.stdin, async line => process.stdout.write(`${await answer(line)}\n`));
process.stdin.on("close", () => process.exit());
process.stdout.on("error", () => process.exit());
