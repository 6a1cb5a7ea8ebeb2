import { fork } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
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

/** The newest version of each file that the local Drive keeps in a folder. */
export function filesOnDrive(driveFolder: string): string[] {
  const { entities } = JSON.parse(readFileSync(join(driveFolder, "drive.json"), "utf8"));
  const files = Object.values(entities) as { versions: { sha256: string }[] }[];
  return files
    .flatMap(({ versions }) => versions.at(-1)?.sha256 ?? [])
    .map(sha256 => join(driveFolder, "contents", sha256));
}
