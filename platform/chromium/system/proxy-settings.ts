/*
 * Finds the proxy in environment variables or in what a program of the system prints. For the
 * latter, each platform has a Reader: a command, and a function that picks the settings out of its
 * text. Both ways end in `settings`, which gives undefined when no server is named.
 */
import { windowsProgram } from "../../windows-programs.ts";
import { type Command, run } from "./programs.ts";

export interface ProxySettings {
  /** "host:port", or a whole address. */
  readonly http?: string;
  readonly https?: string;
  /** Hosts that are reached directly. */
  readonly except: readonly string[];
}

/** The proxy that HTTPS_PROXY and its kin name. */
export function proxyOfEnvironment(environment: NodeJS.ProcessEnv): ProxySettings | undefined {
  // The lowercase name wins; an empty value counts as not set.
  const read = (name: string) => environment[name] || environment[name.toUpperCase()];
  return settings(
    read("http_proxy") || read("all_proxy"),
    read("https_proxy") || read("all_proxy"),
    read("no_proxy")?.split(/[\s,]+/),
  );
}

/** The proxy that is written in the system's settings. */
export async function proxyOfSystem(
  system = process.platform,
  ask = run,
): Promise<ProxySettings | undefined> {
  // A platform without an entry is read like Linux. If the command fails, for example because it
  // is not installed, there is no proxy.
  const [command, read] = systems[system] ?? linux;
  return ask(command).then(read, () => undefined);
}

type Reader = readonly [Command, (said: string) => ProxySettings | undefined];

const linux: Reader = [
  ["gsettings", "list-recursively", "org.gnome.system.proxy"],
  said => {
    // The key brings its own separator: " mode" matches "proxy mode 'manual'", ".http port"
    // matches "proxy.http port 8080". Quotes are optional because numbers have none.
    const value = (key: string) => said.match(new RegExp(`proxy${key} '?(.*?)'?$`, "m"))?.[1];
    if (value(" mode") !== "manual") return undefined;
    const server = (kind: string) => joined(value(`.${kind} host`), value(`.${kind} port`));
    return settings(
      server("http"),
      server("https"),
      value(" ignore-hosts")?.match(/(?<=')[^', ]+(?=')/g),
    );
  },
];

const windows: Reader = [
  [
    windowsProgram("reg"),
    "query",
    "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings",
  ],
  said => {
    // A missing value gives "", so that splitting the exceptions still works.
    const value = (key: string) => said.match(new RegExp(` ${key} +REG_\\w+ +(\\S+)`))?.[1] ?? "";
    if (value("ProxyEnable") !== "0x1") return undefined;
    // One server for all, or "http=one;https=another".
    const servers = value("ProxyServer");
    // From "http=a:80;https=b:81" each kind takes its own part; a plain "a:80" serves both.
    const server = (kind: string) =>
      servers.includes("=") ? servers.match(new RegExp(`\\b${kind}=([^;]+)`))?.[1] : servers;
    return settings(server("http"), server("https"), value("ProxyOverride").split(";"));
  },
];

const mac: Reader = [
  ["scutil", "--proxy"],
  said => {
    const value = (key: string) => said.match(new RegExp(` ${key} : (\\S+)`))?.[1];
    // A server counts only while its own Enable line says 1.
    const server = (kind: string) =>
      value(`${kind}Enable`) === "1" ? joined(value(`${kind}Proxy`), value(`${kind}Port`)) : "";
    // The exceptions are the numbered entries, such as " 0 : *.local".
    return settings(server("HTTP"), server("HTTPS"), said.match(/(?<= \d+ : )\S+/g));
  },
];

const systems: Partial<Record<NodeJS.Platform, Reader>> = { win32: windows, darwin: mac };

function joined(host?: string, port?: string): string | undefined {
  return host && `${host}:${port}`;
}

function settings(http?: string, https?: string, except?: readonly string[] | null) {
  // Exceptions alone make no proxy.
  if (!http && !https) return undefined;
  return {
    http: http || undefined,
    https: https || undefined,
    except: except?.filter(Boolean) ?? [],
  };
}
