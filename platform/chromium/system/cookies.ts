interface Cookie {
  readonly name: string;
  readonly value: string;
  readonly domain: string;
  /** Set without a domain: sent to exactly that host. */
  readonly hostOnly: boolean;
  readonly path: string;
  readonly secure: boolean;
  /** Milliseconds; null ends with the session, which for us is never by itself. */
  readonly expires: number | null;
}

/** The cookies of one partition: taken from replies, sent with requests. */
export class CookieJar {
  #cookies: Cookie[];

  constructor(cookies: Cookie[] = []) {
    this.#cookies = cookies;
  }

  toJSON(): Cookie[] {
    return this.#cookies;
  }

  /** The value of the header "Cookie" for a request; empty when nothing is to be sent. */
  header(url: URL): string {
    return this.#cookies
      .filter(
        cookie =>
          (cookie.expires === null || cookie.expires > Date.now()) &&
          (!cookie.secure || url.protocol === "https:") &&
          domainMatches(url.hostname, cookie) &&
          pathMatches(url.pathname, cookie.path),
      )
      .sort((a, b) => b.path.length - a.path.length)
      .map(({ name, value }) => `${name}=${value}`)
      .join("; ");
  }

  /** Takes the lines "Set-Cookie" of a reply; tells whether anything changed. */
  take(url: URL, lines: readonly string[]): boolean {
    for (const line of lines) {
      const cookie = parse(url, line);
      if (!cookie) continue;
      this.#cookies = this.#cookies.filter(
        old => old.name !== cookie.name || old.domain !== cookie.domain || old.path !== cookie.path,
      );
      if (cookie.expires === null || cookie.expires > Date.now()) this.#cookies.push(cookie);
    }
    return lines.length > 0;
  }
}

function parse(url: URL, line: string): Cookie | undefined {
  const [pair = "", ...rest] = line.split(";");
  const equals = pair.indexOf("=");
  if (equals < 1) return undefined;
  const attributes = new Map(
    rest.map(part => {
      const [key = "", ...value] = part.split("=");
      return [key.trim().toLowerCase(), value.join("=").trim()];
    }),
  );
  const domain = attributes.get("domain")?.replace(/^\./, "").toLowerCase();
  if (domain && domain !== url.hostname) {
    // A server speaks for itself and for the sites above it, but not for a whole top-level domain.
    if (!domain.includes(".") || !url.hostname.endsWith(`.${domain}`)) return undefined;
  }
  const path = attributes.get("path");
  const age = attributes.get("max-age");
  const until = attributes.get("expires");
  return {
    name: pair.slice(0, equals).trim(),
    value: pair.slice(equals + 1).trim(),
    domain: domain || url.hostname,
    hostOnly: !domain,
    path: path?.startsWith("/") ? path : url.pathname.replace(/\/[^/]*$/, "") || "/",
    secure: attributes.has("secure"),
    expires: age ? Date.now() + Number(age) * 1000 : until ? Date.parse(until) || null : null,
  };
}

function domainMatches(host: string, { domain, hostOnly }: Cookie): boolean {
  return host === domain || (!hostOnly && host.endsWith(`.${domain}`));
}

function pathMatches(path: string, wanted: string): boolean {
  return path === wanted || path.startsWith(wanted.endsWith("/") ? wanted : `${wanted}/`);
}
