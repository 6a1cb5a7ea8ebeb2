/*
 * Tests KeyringSecrets in separate processes, because an instance remembers its key and only a new
 * process shows that the keyring kept it. `run` writes the scripts to a new folder, chains them in
 * one shell and returns what they print.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";

const store = fileURLToPath(new URL("secret-store.ts", import.meta.url));
const hasKeyring = ["/usr/bin/dbus-run-session", "/usr/bin/gnome-keyring-daemon"].every(existsSync);

/** Runs scripts as processes of their own, one after the other, and gives what they print. */
function run(withKeyring: boolean, ...scripts: string[]): string {
  const folder = mkdtempSync(join(tmpdir(), "tavri-secrets-"));
  // Each script gets the same opening lines. `file` is one path for all of them, which is how
  // sealed bytes pass from one process to the next.
  const commands = scripts.map((script, index) => {
    const file = join(folder, `${index}.ts`);
    writeFileSync(
      file,
      `import { readFileSync, writeFileSync } from "node:fs";
       import { KeyringSecrets } from ${JSON.stringify(store)};
       const secrets = new KeyringSecrets("Tavri test");
       const file = ${JSON.stringify(join(folder, "sealed"))};
       ${script}`,
    );
    return `"${process.execPath}" "${file}"`;
  });
  // The password comes through standard input, so no dialog has to ask for it.
  const unlock = "printf x | gnome-keyring-daemon --unlock --components=secrets >/dev/null";
  // "&&" stops at the first script that fails, and execFileSync then throws.
  const shell = ["sh", "-c", [...(withKeyring ? [unlock] : []), ...commands].join(" && ")];
  // One private bus around the whole shell: the daemon and the scripts find each other on it, and
  // the keyring of whoever runs the tests is left alone.
  const [program = "", ...args] = [...(withKeyring ? ["dbus-run-session", "--"] : []), ...shell];
  return execFileSync(program, args, {
    encoding: "utf8",
    // The keyring's files stay in the test's folder.
    env: { PATH: process.env.PATH, HOME: folder },
    stdio: ["ignore", "pipe", "ignore"],
  });
}

test.skipIf(!hasKeyring)("what one run encrypts the next one decrypts, and no other bytes", () => {
  const printed = run(
    true,
    `const sealed = secrets.encrypt("mật khẩu");
     writeFileSync(file, sealed);
     console.log(secrets.available(), Buffer.from(sealed).includes("mật"));`,
    `const sealed = readFileSync(file);
     console.log(secrets.decrypt(sealed));
     sealed[sealed.length - 1] ^= 1;
     for (const bytes of [sealed, Buffer.from('{"plain":"JSON"}')]) {
       try { secrets.decrypt(bytes); } catch { console.log("refused"); }
     }`,
  );
  // The changed last byte fails the cipher's check of its tag; the JSON is refused earlier, for
  // lack of the mark at its start.
  expect(printed).toBe("true false\nmật khẩu\nrefused\nrefused\n");
});

test("a computer without a keyring has no secure storage", () => {
  expect(run(false, "console.log(secrets.available())")).toBe("false\n");
});
