import { keptCopy } from "../../common/copied/read.ts";
import { clipboardNow } from "../../common/index.ts";
import { tavri } from "../tavri.ts";

/** In milliseconds. A page that was left meanwhile hears of no paste. */
const LONGEST_WAIT = 1000;

/** What a command is to paste. The pictures of office programs are in a form that only a paste by the browser brings. */
export async function copiedNow(): Promise<DataTransfer> {
  const data = await clipboardNow();
  if (!/<img\b[^>]*\ssrc=["']?file:/i.test(data.getData("text/html"))) return data;
  return new Promise(resolve => {
    const signal = AbortSignal.timeout(LONGEST_WAIT);
    signal.addEventListener("abort", () => resolve(data));
    const take = (event: ClipboardEvent) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      resolve(event.clipboardData ? keptCopy(event.clipboardData) : data);
    };
    addEventListener("paste", take, { capture: true, once: true, signal });
    void tavri.clipboard.native("paste");
  });
}
