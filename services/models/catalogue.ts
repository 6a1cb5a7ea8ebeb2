/*
 * Serves a small read-only catalogue of 3D models over local HTTP. A request first has to carry a
 * token that an account answers to; after that its path leads either to the list, which is
 * filtered and cut into pages, or to one item, as its record or as the bytes of its asset. The
 * stock of records and bytes is built at the first request that passes the token check and shared
 * by those after it. An asset can be sent from a later byte on, so that a broken download can go
 * on where it stopped.
 */
import { hash } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { type CatalogItem, formatTypes } from "../../main/threed/catalog/records.ts";
import { listenLocally, type RunningService, type ServiceSettings } from "../service.ts";
import { egg, glbOf, objOf, pyramid, ring } from "./shapes.ts";

export interface SampleModel {
  readonly slug: string;
  readonly title: string;
  readonly domain: CatalogItem["domain"];
  readonly format: keyof typeof formatTypes;
  /**
   * Served as they stand, so they have to be in the stated format already.
   */
  readonly bytes: Buffer;
}

export interface CatalogueSettings extends Omit<ServiceSettings, "folder"> {
  /**
   * In place of the samples. Their order gives the ids, and an empty list makes an empty
   * catalogue, since only a missing one falls back to the samples.
   */
  readonly models?: readonly SampleModel[];
  /** Sends the bytes of an asset; a test makes a bad connection of it. */
  readonly send?: (response: ServerResponse, bytes: Buffer) => void;
}

const samples = (): SampleModel[] => [
  {
    slug: "hinh-cau",
    title: "Hình cầu (mẫu)",
    domain: "math",
    format: "glb",
    bytes: glbOf(egg(), [0.1, 0.35, 0.9]),
  },
  {
    slug: "hinh-xuyen",
    title: "Hình xuyến (mẫu)",
    domain: "math",
    format: "glb",
    bytes: glbOf(ring(), [0.9, 0.45, 0.05]),
  },
  {
    slug: "kim-tu-thap",
    title: "Kim tự tháp (mẫu)",
    domain: "general",
    format: "obj",
    bytes: objOf(pyramid()),
  },
];

/** Starts the catalogue of 3D models, which holds a few bodies that it makes itself. */
export async function startModelCatalogue(settings: CatalogueSettings): Promise<RunningService> {
  const { accountOf, send = (response, bytes) => response.end(bytes) } = settings;
  let stock: { item: CatalogItem; bytes: Buffer }[] | undefined;

  const running = await listenLocally((request, response) => {
    const json = (status: number, value: unknown) =>
      response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(value));
    // A missing header becomes an empty token, so that accountOf decides on every request.
    if (!accountOf(request.headers.authorization?.replace(/^Bearer /, "") ?? ""))
      return json(401, {});
    // Ids are places in the list counted from 1. They have to be rising numbers, because the
    // cursor of a page is compared with them as a number.
    stock ??= (settings.models ?? samples()).map((model, index) => ({
      item: itemOf(model, `${index + 1}`),
      bytes: model.bytes,
    }));
    const { pathname, searchParams } = new URL(request.url ?? "/", "http://local");
    if (pathname === "/v1/model3d/catalog")
      return json(
        200,
        pageOf(
          stock.map(({ item }) => item),
          searchParams,
        ),
      );
    // A path that does not match leaves `id` undefined, which no item has, so unknown paths and
    // unknown ids end in the same 404. For /v1/model3d/items/2/assets/1 the id is "2" and `asset`
    // is set.
    const [, id, asset] = /^\/v1\/model3d\/items\/(\d+)(\/assets\/1)?$/.exec(pathname) ?? [];
    const found = stock.find(({ item }) => item.id === id);
    if (!found) return json(404, {});
    // beginAsset runs before `send` does, as its argument: the head is already written when `send`
    // starts, which has only the bytes left to write.
    return asset
      ? send(response, beginAsset(request, response, found.bytes))
      : json(200, found.item);
  }, settings.port);
  // By name: a client takes a server that it reaches by number for the production host.
  return { ...running, url: running.url.replace("127.0.0.1", "localhost") };
}

/**
 * Size and hash are taken from the bytes themselves, so a client can check its download against
 * them. The asset's address has to fit the pattern that the request handler matches.
 */
function itemOf({ slug, title, domain, format, bytes }: SampleModel, id: string): CatalogItem {
  const asset = {
    id: "1",
    format,
    variant: "mẫu",
    contentType: formatTypes[format],
    byteSize: bytes.length,
  };
  return {
    ...{ id, slug, title, domain, tags: ["mẫu"], version: "1", modified: false },
    description: "Hình mẫu do dịch vụ trên máy này tự dựng.",
    source: { title: "Tavri", url: "https://www.korvo.example" },
    license: {
      code: "CC0-1.0",
      url: "https://creativecommons.org/publicdomain/zero/1.0/",
      attribution: "",
      legalRef: null,
    },
    assets: [
      { ...asset, sha256: hash("sha256", bytes), assetUrl: `/v1/model3d/items/${id}/assets/1` },
    ],
  };
}

function pageOf(items: readonly CatalogItem[], query: URLSearchParams) {
  // A filter that is not in the query lets every item pass; one that is there has to equal one of
  // the values exactly.
  const fits = (name: string, ...values: string[]) =>
    !query.has(name) || values.includes(query.get(name) ?? "");
  // Without a cursor the bound is 0, and ids start at 1, so the first page begins with the first
  // item.
  const found = items.filter(
    ({ id, title, domain, slug, assets }) =>
      Number(id) > Number(query.get("cursor")) &&
      title.toLowerCase().includes(query.get("q")?.toLowerCase() ?? "") &&
      fits("domain", domain) &&
      fits("slug", slug) &&
      fits("format", ...assets.map(({ format }) => format)),
  );
  const page = found.slice(0, Number(query.get("limit") ?? 20));
  // The cursor is the last id of a page that leaves something over. With three items and a limit
  // of 2, the first page holds 1 and 2 and gives "2"; the next finds only 3, which is all there
  // is, and gives null.
  return { items: page, nextCursor: page.length < found.length ? (page.at(-1)?.id ?? null) : null };
}

/** Writes the head of an asset's reply, and gives the bytes that the request asks for. */
function beginAsset({ headers }: IncomingMessage, response: ServerResponse, bytes: Buffer): Buffer {
  // Only an open range such as "bytes=400-" counts; any other, or none, sends the whole with
  // status 200. Of 1000 bytes, that one sends the last 600 with 206 and "bytes 400-999/1000".
  const from = Number(/^bytes=(\d+)-$/.exec(headers.range ?? "")?.[1] ?? 0);
  const rest = bytes.subarray(from);
  const range = { "Content-Range": `bytes ${from}-${bytes.length - 1}/${bytes.length}` };
  response.writeHead(from ? 206 : 200, { "Content-Length": rest.length, ...(from ? range : {}) });
  return rest;
}
