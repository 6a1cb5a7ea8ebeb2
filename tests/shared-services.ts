import { fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import type { ServicesReady } from "../services/start.ts";

/** Local services that outlive an application, and that several can use: `env` leads one to them. */
export async function startSharedServices(folder: string) {
  const process = fork(new URL("../services/start.ts", import.meta.url), [
    join(folder, "services"),
  ]);
  const [ready] = (await once(process, "message")) as [ServicesReady];
  return {
    env: {
      TAVRI_ACCOUNT_URL: ready.account,
      TAVRI_GATEWAY_URL: ready.gateway,
      DUNMO_GATEWAY_URL: ready.gateway,
      TAVRI_DRIVE_URL: ready.drive,
      TAVRI_FENNIK_URL: ready.rilla,
    },
    /** Of the teacher's account. */
    password: ready.samples[0]?.password,
    end: () => void process.kill(),
  };
}
