/*
 * Asks the catalogue for pages and single items, and turns each failure into one of a few fixed
 * refusals. A request passes its schema, then the check of its path, then the transport, and the
 * body is parsed and checked before the caller sees it. `list` and `item` answer with a reply
 * object for the page, while `getValidatedItem` and `fetch` throw, for callers in the main
 * process.
 */
import type { IncomingMessage } from "node:http";
import { z } from "zod";
import type { ThreedReply } from "../../../bridge/records/threed.ts";
import { Failure, type FailureCode, failedReply } from "../../common/failures.ts";
import { tryParseJson } from "../../common/loose-values.ts";
import { isSuccess, type RawRequest, readBody } from "../../common/raw-request.ts";
import {
  type CatalogItem,
  type CatalogPage,
  catalogItem,
  catalogPage,
  catalogQuery,
  decimalId,
} from "./records.ts";
import type { Model3dTransport } from "./transport.ts";

const refusals = {
  INVALID_PATH: ["Invalid catalog request.", "CATALOG_AWAY"],
  INVALID_REQUEST: ["Invalid catalog request.", "CATALOG_AWAY"],
  OFFLINE: ["Catalog is offline.", "CATALOG_AWAY"],
  AUTH: ["Catalog authentication is unavailable.", "CATALOG_SIGNED_OUT"],
  NOT_FOUND: ["Catalog item is unavailable.", "CATALOG_ITEM_GONE"],
  SERVER: ["Catalog server is unavailable.", "CATALOG_AWAY"],
  INVALID_RESPONSE: ["Invalid catalog response.", "CATALOG_AWAY"],
} as const satisfies Record<string, readonly [message: string, FailureCode]>;

/** Its message is fit for the page. */
export class CatalogClientError extends Failure {
  override readonly name = "CatalogClientError";
  constructor(why: keyof typeof refusals) {
    const [message, code] = refusals[why];
    super(code, message);
  }
}

const catalogPath = "/v1/model3d/catalog";
/** A hundred items of 512 assets each are less. */
const largestReply = 64 * 1024 ** 2;
const itemRequest = z.strictObject({ itemId: decimalId });

/** The catalogue of models. Nothing of a reply is handed on before all of it has been checked. */
export class CatalogClient {
  readonly #transport: Model3dTransport;

  constructor(transport: Model3dTransport) {
    this.#transport = transport;
  }

  list(query: unknown): Promise<ThreedReply<CatalogPage>> {
    // A failed check throws at once and not through a promise, so it has to happen inside this
    // function for `reply` to catch it.
    return reply(() => {
      // Fields without a value are left out of the address: `{ q: "a", domain: "math" }` sends
      // just `q=a` and `domain=math`.
      const fields = Object.entries(checked(catalogQuery, query, "INVALID_REQUEST"));
      const search = new URLSearchParams(
        fields.flatMap(([name, value]) =>
          value === undefined ? [] : [[name, String(value)] as [string, string]],
        ),
      );
      return this.#json(search.size ? `${catalogPath}?${search}` : catalogPath, catalogPage);
    });
  }

  item(request: unknown): Promise<ThreedReply<{ item: CatalogItem }>> {
    return reply(async () => ({
      item: await this.getValidatedItem(checked(itemRequest, request, "INVALID_REQUEST").itemId),
    }));
  }

  /**
   * Rejects instead of answering, and does not check the id itself: anything but digits is stopped
   * by `checkCatalogPath`.
   */
  getValidatedItem(id: string, signal?: AbortSignal): Promise<CatalogItem> {
    return this.#json(`/v1/model3d/items/${id}`, catalogItem, signal);
  }

  /** A reply of any status. */
  async fetch(path: string, request?: RawRequest): Promise<IncomingMessage> {
    checkCatalogPath(path);
    // An abort ends up here as well and looks like being offline, so a caller that passes a signal
    // must look at the signal first.
    return this.#transport(path, request).catch(() => {
      throw new CatalogClientError("OFFLINE");
    });
  }

  async #json<T>(path: string, schema: z.ZodType<T>, signal?: AbortSignal): Promise<T> {
    const response = await this.fetch(path, { signal });
    // The body is read before the status is judged, so a refusal is consumed to its end too.
    const body = await readBody(response, largestReply);
    if (isSuccess(response)) return checked(schema, tryParseJson(String(body)), "INVALID_RESPONSE");
    const { statusCode: status = 0 } = response;
    if (status === 401 || status === 403) throw new CatalogClientError("AUTH");
    // For example, 404 means the item is gone and 503 that the server is away, while 429 or a
    // missing status counts as an invalid response.
    throw new CatalogClientError(
      status === 404 ? "NOT_FOUND" : status >= 500 ? "SERVER" : "INVALID_RESPONSE",
    );
  }
}

/** The user's token goes to the catalogue's own routes, and nowhere else on its server. */
function checkCatalogPath(path: string): void {
  // `/v1/model3d/items/12/assets/3` passes. `/v1/model3d/items/../x` does not, as only digits may
  // follow `items/`, and a query cannot contain a slash.
  const isRoute = /^\/v1\/model3d\/(catalog(\?[\w%&=+.*-]*)?|items\/\d+(\/assets\/\d+)?)$/.test(
    path,
  );
  if (!isRoute || path.length > 512) throw new CatalogClientError("INVALID_PATH");
}

function checked<T>(schema: z.ZodType<T>, value: unknown, why: keyof typeof refusals): T {
  const { success, data } = schema.safeParse(value);
  if (!success) throw new CatalogClientError(why);
  return data;
}

async function reply<T>(work: () => Promise<T>): Promise<ThreedReply<T>> {
  try {
    return { ok: true, ...(await work()) };
  } catch (error) {
    // Any other error, such as a connection that breaks within the body, is reported as offline,
    // so its own text does not reach the page.
    return failedReply(
      error instanceof CatalogClientError ? error : new CatalogClientError("OFFLINE"),
    );
  }
}
