/*
 * Searches the catalogue, shows the results page by page and brings a chosen model into the
 * project. A change of words or subject starts a new search through an effect, while "Show more"
 * appends to the page on show. Taking a model sets `download`, which drives the meter, disables
 * the other buttons and ties the transfer to the life of the dialog.
 */
import { useEffect, useState } from "react";
import type {
  CatalogAsset,
  CatalogItem,
  CatalogPage,
} from "../../../../main/threed/catalog/records.ts";
import { Button, Empty, Meter, Select, Spinner } from "../../../../ui/index.ts";
import { commonTexts, say } from "../../common/index.ts";
import { canShow } from "../stage/load-model.ts";
import { accepted, tavri } from "../tavri.ts";
import { fromCatalog } from "./add-model.ts";
import { SourceDialog, type SourceProps, SourceRow, useProblem } from "./source-dialog.tsx";

/**
 * The empty value stands for no filter; `list` then leaves the subject out of the request.
 */
const domains = [
  { value: "", label: say("Mọi môn", "All subjects") },
  { value: "general", label: say("Chung", "General") },
  { value: "math", label: say("Toán", "Mathematics") },
  { value: "anatomy", label: say("Giải phẫu", "Anatomy") },
  { value: "molecule", label: say("Phân tử", "Molecules") },
  { value: "physics", label: say("Vật lý", "Physics") },
] as const;

interface Download {
  readonly itemId: string;
  /**
   * Tells this download's progress reports from those of others.
   */
  readonly requestId: string;
  /** A large model takes seconds more to reach the page after the host has it. */
  readonly giveUp: AbortController;
}

/** The models of the catalogue. One is downloaded at a time; closing the dialog gives it up. */
export function CatalogDialog({ add, onClose }: SourceProps) {
  const [problem, attempt] = useProblem();
  const [q, setWords] = useState("");
  const [domain, setDomain] = useState<CatalogItem["domain"] | "">("");
  const [page, setPage] = useState<CatalogPage>();
  const [download, setDownload] = useState<Download>();
  const [share, setShare] = useState(0);

  useEffect(() => {
    // Cleared once the words or the subject change or the dialog closes, so a slow answer to an
    // old search cannot replace a newer page.
    let isAsked = true;
    const search = async () => {
      const found = await list(q, domain);
      if (isAsked) setPage(found);
    };
    // Waits for a pause of 250 ms in the typing. With no words, as on opening, it asks at once.
    const typing = setTimeout(() => attempt(search), q ? 250 : 0);
    return () => {
      isAsked = false;
      clearTimeout(typing);
    };
  }, [q, domain, attempt]);

  useEffect(() => {
    if (!download) return;
    const stop = tavri.catalog.onProgress(({ requestId, loadedBytes, totalBytes }) => {
      // A total of zero counts as 1, which avoids a division by zero.
      if (requestId === download.requestId) setShare(loadedBytes / (totalBytes || 1));
    });
    // Runs when the dialog closes, and also when `take` clears the download at its end.
    return () => {
      stop();
      download.giveUp.abort();
    };
  }, [download]);

  const take = async (itemId: string, asset: CatalogAsset) => {
    const requestId = crypto.randomUUID();
    const giveUp = new AbortController();
    // One abort stops both halves: the signal ends the page's own fetch, and this handler tells
    // the host to cancel.
    giveUp.signal.onabort = () => tavri.catalog.cancel(requestId);
    setShare(0);
    setDownload({ itemId, requestId, giveUp });
    try {
      const arrival = await fromCatalog(itemId, asset, requestId, giveUp.signal);
      // Nothing arrives when the host reports no finished file, and the dialog stays open. It
      // closes only after the model has been added, so a failure can still be shown in it.
      if (arrival) await add(arrival).then(onClose);
    } catch (error) {
      // A fetch that is aborted rejects with the signal's own reason, so the same object means the
      // user gave up. Without an abort the reason is undefined, and real failures are passed on.
      if (error !== giveUp.signal.reason) throw error;
    } finally {
      setDownload(undefined);
    }
  };
  const showMore = async ({ items, nextCursor }: CatalogPage) => {
    const next = await list(q, domain, nextCursor);
    // If another search has replaced the page in the meantime, the further items belong to an old
    // list and are dropped. The cursor is taken from the newest answer.
    setPage(now => (now === page ? { ...next, items: [...items, ...next.items] } : now));
  };

  return (
    <SourceDialog
      {...{ problem, onClose }}
      title={say("Thư viện mô hình", "Catalogue of models")}
      onSearch={setWords}
      filter={
        <Select
          label={say("Môn", "Subject")}
          value={domain}
          options={domains}
          onChange={setDomain}
        />
      }
      action={
        page?.nextCursor && (
          <Button onClick={() => attempt(() => showMore(page))}>
            {say("Xem thêm", "Show more")}
          </Button>
        )
      }
    >
      {!page && !problem && <Spinner label={commonTexts.loading} />}
      {page?.items.length === 0 && (
        <Empty icon="search">
          {say("Không có mô hình nào như vậy.", "There is no such model.")}
        </Empty>
      )}
      {page?.items.map(({ id, title, license, source, assets }) => {
        // The first file of the item in a format that the stage can show. With none, the row says
        // so and its button stays disabled.
        const asset = assets.find(({ format }) => canShow(format));
        const kind =
          asset?.format.toUpperCase() ??
          say("chưa hiển thị được định dạng này", "its format cannot be shown");
        return (
          <SourceRow key={id} name={title} about={[source.title, license.code, kind].join(" · ")}>
            {download?.itemId === id ? (
              <>
                <Meter label={commonTexts.loading} share={share} />
                <Button small onClick={() => download.giveUp.abort()}>
                  {commonTexts.cancel}
                </Button>
              </>
            ) : (
              <Button
                small
                disabled={!asset || download !== undefined}
                onClick={() => asset && attempt(() => take(id, asset))}
              >
                {say("Thêm", "Add")}
              </Button>
            )}
          </SourceRow>
        );
      })}
    </SourceDialog>
  );
}

async function list(
  q: string,
  domain: CatalogItem["domain"] | "",
  cursor?: string | null,
): Promise<CatalogPage> {
  // Empty words, an empty subject and a null cursor are left out rather than sent as blank values.
  return accepted(
    await tavri.catalog.list({
      ...(q && { q }),
      ...(domain && { domain }),
      ...(cursor && { cursor }),
    }),
  );
}
