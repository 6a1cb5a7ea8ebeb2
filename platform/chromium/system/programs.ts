import { spawn } from "node:child_process";
import { windowsProgram } from "../../windows-programs.ts";

export type Command = readonly [program: string, ...args: string[]];

/** What a program prints; rejects with its own words when it fails. */
export function run([program, ...args]: Command): Promise<string> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
      // Explorer wants its quotes inside the argument; file names there hold none.
      windowsVerbatimArguments: program === windowsProgram("explorer"),
    });
    let said = "";
    let complained = "";
    child.stdout.setEncoding("utf8").on("data", text => {
      said += text;
    });
    child.stderr.setEncoding("utf8").on("data", text => {
      complained += text;
    });
    child.on("error", reject);
    child.on("close", code => {
      if (code === 0) resolve(said.trim());
      else reject(new Error(complained.trim() || `${program} ended with code ${code}.`));
    });
  });
}

/** How long a program may take to say that it does not open something. Some stay until they are closed. */
const launchTime = 3000;

/** Starts a program that outlives this one. Rejects when it ends at once without success. */
export function launch([program, ...args]: Command): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: "ignore", detached: true });
    child.unref();
    const taken = setTimeout(resolve, launchTime);
    taken.unref();
    child.on("error", reject);
    child.on("exit", code => {
      clearTimeout(taken);
      if (code === 0) resolve();
      else reject(new Error(`No program of this computer opens it (${program}: ${code}).`));
    });
  });
}
