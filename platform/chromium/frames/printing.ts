import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { PdfOptions } from "../../index.ts";
import { Browser } from "../browser/browser.ts";
import { interceptRequests } from "../browser/requests.ts";
import type { Core } from "../core.ts";
import { ChromiumSchemes, schemePath } from "../sites/schemes.ts";
import { secretName } from "../sites/secret-name.ts";

const inch = 25.4;

/** Upright, in inches. */
const papers = {
  A3: { width: 297 / inch, height: 420 / inch },
  A4: { width: 210 / inch, height: 297 / inch },
  A5: { width: 148 / inch, height: 210 / inch },
  Legal: { width: 8.5, height: 14 },
  Letter: { width: 8.5, height: 11 },
  Tabloid: { width: 11, height: 17 },
};

interface PrintJob {
  readonly address: string;
  /** Whether it may load what lies elsewhere. */
  readonly isOpen: boolean;
  readonly options: PdfOptions;
}

/** Prints a text that no window shows. */
export async function printHidden(
  core: Core,
  html: string,
  options: PdfOptions = {},
): Promise<Uint8Array> {
  const host = `print-${secretName()}.localhost`;
  core.sites.add(host, {
    async answer(asked, request, response) {
      const own = ChromiumSchemes.addressIn(asked);
      if (own) return core.schemes.answer(own, request, response);
      response.setHeader("Content-Type", "text/html; charset=utf-8");
      response.end(html);
    },
  });
  try {
    const address = `http://${host}:${core.sites.port}/`;
    return await print(core, { address, isOpen: false, options });
  } finally {
    core.sites.remove(host);
  }
}

/**
 * Prints an address in a browser of its own, with its scripts off: pages hidden in the visible browser cannot
 * print, and frames are cut through at the edges of the paper.
 */
export async function print(core: Core, job: PrintJob): Promise<Uint8Array> {
  const profile = await mkdtemp(join(tmpdir(), "tavri-print-"));
  const browser = new Browser({ program: core.browser.program, profile, headless: true });
  try {
    const blank = `data:text/html,${secretName()}`;
    const { session } = await browser.openWindow(blank, { width: 1024, height: 768 });
    const { origin } = new URL(job.address);
    await session.send("Emulation.setScriptExecutionDisabled", { value: true });
    interceptRequests(session, [{ urlPattern: "*" }], ({ address }) => {
      const lead = core.schemes.leadTo(origin, address);
      if (lead) return { lead };
      if (address.startsWith(origin + schemePath)) return "allow";
      // The browser's own wish, not the page's.
      if (address === `${origin}/favicon.ico`) return "refuse";
      return address === job.address || job.isOpen ? "allow" : "refuse";
    });
    await session.send("Page.enable");
    const { errorText } = await session.send("Page.navigate", { url: job.address });
    if (errorText) throw new Error(`The page to print did not load: ${errorText}`);
    // An event of loading may still be the blank page's, and a long text would be printed without its end.
    const isLoaded = 'location.protocol !== "data:" && document.readyState === "complete"';
    while (!(await session.run<boolean>(isLoaded))) await wait(20);
    await session.run("document.fonts.ready.then(() => true)");
    const { data } = await session.send("Page.printToPDF", protocolOptions(job.options));
    return new Uint8Array(Buffer.from(data, "base64"));
  } finally {
    await browser.close();
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

function protocolOptions(options: PdfOptions): object {
  const { paper, margins, header, footer, landscape = false, backgrounds = false } = options;
  const { width, height } = typeof paper === "object" ? paper : papers[paper ?? "A4"];
  return {
    printBackground: backgrounds,
    paperWidth: width,
    paperHeight: height,
    preferCSSPageSize: paper === undefined,
    landscape,
    scale: options.scale ?? 1,
    ...(margins && {
      marginTop: margins.top,
      marginBottom: margins.bottom,
      marginLeft: margins.left,
      marginRight: margins.right,
    }),
    displayHeaderFooter: header !== undefined || footer !== undefined,
    // An empty template would bring the browser's own line.
    headerTemplate: header || "<span></span>",
    footerTemplate: footer || "<span></span>",
  };
}
