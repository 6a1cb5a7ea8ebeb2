import { spawn } from "node:child_process";
import { existsSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { until } from "./application.ts";

/** A keyring of its own, unlocked, as a user's desktop has one. */
export interface Keyring {
  /** Points a program at it. */
  readonly env: Readonly<Record<string, string>>;
  close(): void;
}

export async function startKeyring(): Promise<Keyring> {
  const home = mkdtempSync(join(tmpdir(), "tavri-keyring-"));
  const env = { ...process.env, HOME: home, XDG_DATA_HOME: home, XDG_RUNTIME_DIR: home };
  const bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address"], { env });
  const address = await new Promise<string>(resolve => {
    bus.stdout.setEncoding("utf8").once("data", (text: string) => resolve(text.trim()));
  });
  const keyring = spawn(
    "gnome-keyring-daemon",
    ["--foreground", "--unlock", "--components=secrets"],
    { env: { ...env, DBUS_SESSION_BUS_ADDRESS: address } },
  );
  keyring.stdin.end("tests");
  // It unlocks the first collection by making it.
  await until(
    () => existsSync(join(home, "keyrings", "login.keyring")),
    () => "The keyring did not start.",
  );
  return {
    env: { DBUS_SESSION_BUS_ADDRESS: address },
    close() {
      keyring.kill();
      bus.kill();
    },
  };
}
