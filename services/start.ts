/**
 * Runs the local services in a process of their own, which ends with the one that started it. Started with a
 * folder; answers with the addresses and the accounts to sign in with.
 */
import { createServer } from "node:net";
import { join } from "node:path";
import { readJsonOrNull, writeJsonAtomic } from "../main/common/json-file.ts";
import { startAccountServer } from "./account/index.ts";
import { startDriveServer } from "./drive/index.ts";
import { startGateway } from "./gateway/index.ts";
import { startLearnServer } from "./learn/index.ts";
import { type RunningAtlas, startAtlas } from "./models/atlas.ts";
import { startModelCatalogue } from "./models/catalogue.ts";
import { startRillaSite } from "./rilla/index.ts";
import type { LocalAccount } from "./service.ts";

export interface ServicesReady {
  readonly pid: number;
  readonly models: string;
  readonly atlas: Omit<RunningAtlas, "close">;
  readonly gateway: string;
  readonly account: string;
  readonly drive: string;
  readonly rilla: string;
  readonly learn: string;
  readonly samples: readonly { user: string; about: string; password?: string }[];
}

const [, , folder = "."] = process.argv;
process.on("disconnect", () => process.exit());

// An account belongs to its server's address, so each service comes back under the one it had.
const portsFile = join(folder, "ports.json");
const known = (await readJsonOrNull(portsFile)) as Partial<Record<string, number>> | null;
const portOf = async (name: string) => {
  const port = known?.[name];
  return port !== undefined && (await isFree(port)) ? { port } : {};
};

const learn = await startLearnServer({ folder: join(folder, "learn"), ...(await portOf("learn")) });
const account = await startAccountServer({
  moreRoutes: learn.teacherRoutes,
  folder: join(folder, "account"),
  ...(await portOf("account")),
});
const { accountOf } = account;
const models = await startModelCatalogue({ accountOf, ...(await portOf("models")) });
const { host, certificate } = await startAtlas((await portOf("atlas")).port);
const drive = await startDriveServer({
  folder: join(folder, "drive"),
  accountOf,
  ...(await portOf("drive")),
});
const gateway = await startGateway({
  folder: join(folder, "gateway"),
  accountOf: token => accountOf(token) ?? demoVisitor(token),
  mayWrite: drive.mayWrite,
  ...(await portOf("gateway")),
});
const rilla = await startRillaSite({
  folder: join(folder, "rilla"),
  accountOf,
  ...(await portOf("rilla")),
});
const addresses = {
  gateway: gateway.url,
  account: account.url,
  drive: drive.url,
  rilla: rilla.url,
  learn: learn.url,
  models: models.url,
};
await writeJsonAtomic(
  portsFile,
  Object.fromEntries(
    Object.entries({ ...addresses, atlas: `https://${host}` }).map(([name, url]) => [
      name,
      +new URL(url).port,
    ]),
  ),
);
process.send?.({
  ...addresses,
  atlas: { host, certificate },
  pid: process.pid,
  samples: account.samples,
} satisfies ServicesReady);

/** The demo has no account: the gateway alone talks to it, under a name that no account can have. */
function demoVisitor(token: string): LocalAccount | undefined {
  if (!token.startsWith("demo:")) return undefined;
  return { user: "demo:", fullName: "Demo", email: "", school: null };
}

function isFree(port: number): Promise<boolean> {
  return new Promise(resolve => {
    const probe = createServer()
      .once("error", () => resolve(false))
      .listen(port, "127.0.0.1", () => probe.close(() => resolve(true)));
  });
}
