/**
 * Runs the local services in a process of their own, which ends with the one that started it.
 * Started with a folder; answers with the addresses and the accounts to sign in with.
 */
import { join } from "node:path";
import { startAccountServer } from "./account/index.ts";
import { startDriveServer } from "./drive/index.ts";
import { startGateway } from "./gateway/index.ts";

export interface ServicesReady {
  readonly gateway: string;
  readonly account: string;
  readonly drive: string;
  readonly samples: readonly { user: string; about: string; password?: string }[];
}

const [, , folder = "."] = process.argv;
process.on("disconnect", () => process.exit());

const account = await startAccountServer({ folder: join(folder, "account") });
const { accountOf } = account;
const [gateway, drive] = await Promise.all([
  startGateway({ folder: join(folder, "gateway"), accountOf }),
  startDriveServer({ folder: join(folder, "drive"), accountOf }),
]);
const ready: ServicesReady = {
  gateway: gateway.url,
  account: account.url,
  drive: drive.url,
  samples: account.samples,
};
process.send?.(ready);
