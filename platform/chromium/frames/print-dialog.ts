import type { PrintOptions, PrintOutcome } from "../../index.ts";
import { takingTurns } from "../../turns.ts";
import type { Browser } from "../browser/browser.ts";
import type { Session } from "../browser/devtools.ts";

/** The browser does not say which page a dialog belongs to: there is one at a time. */
const inTurn = takingTurns();

/** Lets the user print a page. The page learns only that the dialog has closed; the dialog itself knows why. */
export function printWithDialog(
  browser: Browser,
  page: Session,
  options: PrintOptions,
): Promise<PrintOutcome> {
  return inTurn(async () => {
    let outcome: PrintOutcome = { ok: false, reason: "The print dialog did not open." };
    let closed: Promise<void> | undefined;
    const stop = browser.printDialog.once(dialog => {
      outcome = { ok: false, reason: "Print job canceled" };
      // The page has to live until the dialog has handed the job on.
      closed = new Promise(resolve => dialog.detached.once(resolve));
      follow(dialog, printing => {
        outcome = printing ? { ok: true } : { ok: false, reason: "Print job canceled" };
      });
    });
    try {
      await page.run(`(${showDialog})(${JSON.stringify(stylesFor(options))})`, {
        userGesture: true,
      });
      await closed;
      return outcome;
    } catch (error) {
      return { ok: false, reason: (error as Error).message };
    } finally {
      stop();
    }
  });
}

function stylesFor({ margins, backgrounds }: PrintOptions): string {
  return [
    margins === "none" ? "@page { margin: 0 }" : "",
    backgrounds ? "html { print-color-adjust: exact; -webkit-print-color-adjust: exact }" : "",
  ].join("");
}

function follow(dialog: Session, tell: (printing: boolean) => void): void {
  dialog.events.on(({ method, params }) => {
    if (method === "Runtime.bindingCalled") tell(params.payload === "true");
  });
  dialog.tell("Runtime.enable");
  dialog.tell("Runtime.addBinding", { name: "tavriPrinting" });
  dialog.tell("Page.enable");
  dialog.tell("Page.addScriptToEvaluateOnNewDocument", {
    source: `(${reportJobs})()`,
    runImmediately: true,
  });
}

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/** Runs in the page, which stands still until the dialog closes. */
function showDialog(styles: string): void {
  const { adoptedStyleSheets } = window.document;
  const sheet = new window.CSSStyleSheet();
  sheet.replaceSync(styles);
  adoptedStyleSheets.push(sheet);
  window.print();
  adoptedStyleSheets.splice(adoptedStyleSheets.indexOf(sheet), 1);
}

/**
 * Runs in the dialog. A job that is called off, like a PDF for which no place is chosen, brings the dialog back.
 * What the user does in the system's own dialog, to which this one can hand over, nobody tells.
 */
function reportJobs(): void {
  const { chrome } = window;
  const { send } = chrome;
  chrome.send = (name: string, args: unknown[] = []) => {
    if (name === "doPrint" || name === "showSystemDialog") window.tavriPrinting("true");
    if (name === "doPrint") {
      const { webUIResponse } = window.cr;
      window.cr.webUIResponse = (job: string, succeeded: boolean, reply: unknown) => {
        if (job === args[0] && !succeeded) window.tavriPrinting("false");
        webUIResponse(job, succeeded, reply);
      };
    }
    send(name, args);
  };
}
