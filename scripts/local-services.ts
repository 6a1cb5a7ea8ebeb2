import { fork } from "node:child_process";
import { getCompileCacheDir } from "node:module";
import { fileURLToPath } from "node:url";
import { redirectFixedAddresses } from "../main/common/fixed-addresses.ts";
import type { ServicesReady } from "../services/start.ts";

const { env } = process;
const settings = {
  models: "TAVRI_MODEL3D_URL",
  gateway: "TAVRI_GATEWAY_URL",
  account: "TAVRI_ACCOUNT_URL",
  drive: "TAVRI_DRIVE_URL",
  rilla: "TAVRI_FENNIK_URL",
} as const;
type Name = keyof typeof settings;

/** Whoever names the second of a pair has named the server of the first too. */
const livesWith: Partial<Record<Name, Name>> = { rilla: "drive", models: "account" };

/** No program can listen there. */
const nowhere = "http://127.0.0.1:0";

/**
 * Starts those of the maker's services that no setting names, says how to sign in to them, and starts them again
 * when they die. `onLost` is called when that fails.
 */
export async function startServices(folder: string, onLost: () => void): Promise<void> {
  const isNamed = (name: Name) => Boolean(env[settings[name]]?.trim());
  const missing = (Object.keys(settings) as Name[]).filter(
    name => !isNamed(name) && !isNamed(livesWith[name] ?? name),
  );
  if (!missing.length) return;

  const namesModelGateway = Boolean(env.DUNMO_GATEWAY_URL?.trim());

  function pointTo(address: (name: Name | "learn") => string): void {
    for (const name of missing) env[settings[name]] = address(name);
    // The model of the documents is found by a setting of its own.
    if (!namesModelGateway) env.DUNMO_GATEWAY_URL = env.TAVRI_GATEWAY_URL;
    redirectFixedAddresses({ completions: `${address("gateway")}/v1/chat/completions` });
    // Its tickets count at the local account server alone.
    if (missing.includes("account")) redirectFixedAddresses({ learn: address("learn") });
  }

  async function start(): Promise<void> {
    const ready = await launch(folder, () => {
      // Their ports are anybody's now, and nothing of an account may go there.
      pointTo(() => nowhere);
      console.error("The local services have ended. They are started again.");
      start().catch(error => {
        console.error(`${error.message} Tavri ends.`);
        onLost();
      });
    });
    pointTo(name => ready[name]);
    if (missing.includes("models")) redirectFixedAddresses({ atlas: ready.atlas });
    console.log(`Local services (process ${ready.pid}) keep their data in ${folder}.`);
    for (const { user, about, password } of ready.samples) {
      console.log(`Sign in as ${user} (${about}), password ${password ?? "as you chose it"}`);
    }
  }

  await start();
}

function launch(folder: string, onDeath: () => void): Promise<ServicesReady> {
  const services = fork(fileURLToPath(new URL("../services/start.ts", import.meta.url)), [folder], {
    env: { ...env, NODE_COMPILE_CACHE: getCompileCacheDir() },
    // Ctrl+C in a terminal ends the application first: documents may still be saved to the services.
    detached: process.platform !== "win32",
  });
  return new Promise((resolve, reject) => {
    services.once("exit", () => reject(new Error("The local services did not start.")));
    services.once("message", message => {
      services.once("exit", onDeath).unref();
      services.channel?.unref();
      resolve(message as ServicesReady);
    });
  });
}
