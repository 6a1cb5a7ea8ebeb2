/*
 * Turns calls on a Drive site into HTTP requests and their replies into plain values or thrown
 * errors. Record calls go through `request`, which sets a time limit, and some pass on through
 * `checked` or `rows`, which settle the shape of the answer. Uploads are cut into chunks and
 * downloads come back as streams, but both use the same `ask` for headers and transport.
 * `replyValue` unpacks record answers and upload answers, and `refuse` raises what the site
 * rejected. An upload by `uploadStaged` takes effect only once `save` is called with the same
 * upload id.
 */
import type { z } from "zod";
import type { ByteSource } from "../../../common/byte-source.ts";
import { isRecord } from "../../../common/loose-values.ts";
import { DriveError, errorOf, OfflineError } from "./errors.ts";
import { home, openReply, saveReply, versionList } from "./records.ts";
import { type Chunk, chunkRequest, inChunks, type UploadOptions, unlessSilent } from "./upload.ts";

/**
 * In bytes, 5,242,880. A file of 12 MiB therefore goes as three chunks of 5, 5 and 2 MiB, unless
 * `chunkSize` in the options says otherwise.
 */
const DRIVE_CHUNK_SIZE = 5 * 1024 ** 2;

/** Calls that only exchange records and have no answer by then count as unanswered. */
const recordCallLimit = 60_000;
/** Listings change nothing, and a save looks for its folder in them first: the user waits. */
const listingLimit = 10_000;

export interface DriveClientOptions {
  /**
   * May end in slashes; they are cut off before paths are added.
   */
  readonly site: string;
  /** A bearer token for every call, where the site's session does not ride on cookies. */
  readonly getToken?: () => Promise<string | undefined>;
  /**
   * Goes out as the `X-Korvo-Client` header; "tavri" when absent.
   */
  readonly clientLabel?: string;
  /**
   * Takes the place of the global `fetch` for record calls, uploads and downloads alike. It must
   * reject with an `AbortError` when cancelled, because other failures are reported as being
   * offline.
   */
  readonly fetch?: (address: string, init: RequestInit) => Promise<Response>;
  /**
   * Bytes in each upload chunk but the last. It is also the upper bound of the buffer that an
   * upload allocates.
   */
  readonly chunkSize?: number;
  /** Told just before an error of status 401 or 403 is raised. */
  readonly onUnauthorized?: () => void;
}

export interface CallOptions {
  readonly method?: "GET" | "POST";
  /**
   * Works beside the built-in time limit: whichever fires first ends the call.
   */
  readonly signal?: AbortSignal;
}

/** A file that Drive does not have yet. */
export interface NewFile {
  readonly team: string;
  /**
   * When undefined the form has no such field at all, rather than the text "undefined".
   */
  readonly parent?: string | undefined;
  readonly fullpath?: string;
  /**
   * Read piece by piece during the upload, and again from the start of a chunk when that chunk is
   * retried, so it must stay readable until the upload is over.
   */
  readonly file: ByteSource;
  readonly fileName: string;
  /** Milliseconds since 1970; now when absent. */
  readonly fileModified?: number;
  /** The same for every chunk of the file. */
  readonly uuid: string;
  readonly options?: UploadOptions;
}

export type DriveClient = ReturnType<typeof createDriveClient>;

/** The methods of a Drive site as functions. Keeps nothing between calls. */
export function createDriveClient(options: DriveClientOptions) {
  // `ask` adds "/api/method/…" itself, so a site given as `host//` has to become `host` first.
  const site = options.site.replace(/\/+$/, "");
  const chunkSize = options.chunkSize ?? DRIVE_CHUNK_SIZE;
  const send = options.fetch ?? fetch;

  // Resolves with whatever reply comes, error statuses included; judging it is left to the caller.
  // It throws only when no reply could be had. `init.headers` has to be a plain record, since
  // spreading a `Headers` object would yield nothing.
  async function ask(method: string, init: RequestInit): Promise<Response> {
    // Asked for again on each request, so a token renewed between two chunks is used from the next
    // one on.
    const token = await options.getToken?.();
    const headers = {
      Accept: "application/json",
      "X-Korvo-Client": options.clientLabel ?? "tavri",
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(init.headers as Record<string, string> | undefined),
    };
    try {
      // `headers` stands after the spread because it already contains those of `init`; the other
      // way round the token and the client label would be lost.
      return await send(`${site}/api/method/${method}`, { ...init, headers });
    } catch (error) {
      throw offlineUnlessCancelled(error);
    }
  }

  // Does not return, which lets callers go on as if the reply were good. The callback runs before
  // the throw, so its effects are in place when the caller sees the error.
  function refuse(status: number, reply: unknown, fallback: string): never {
    if (status === 401 || status === 403) options.onUnauthorized?.();
    throw errorOf(status, reply, fallback);
  }

  /** The value inside a reply. The site reports errors inside successful replies too. */
  async function replyValue(response: Response, failure: string): Promise<unknown> {
    // The line can break after the headers have arrived, so reading the body needs the same
    // translation of errors as sending.
    const text = await response.text().catch(error => {
      throw offlineUnlessCancelled(error);
    });
    const body = parsed(text);
    const value = unwrapped(body);
    // With `{ "message": null }` there is no inner value to explain the failure, and the whole
    // body is passed on instead.
    if (!response.ok) refuse(response.status, value ?? body, `${failure} ${response.status}`);
    // A reply of status 200 holding `{ _error: "…", status: 409 }` is raised as a 409. If `status`
    // is missing or no number, `Number` gives NaN and the error becomes a 400.
    if (isRecord(value) && "_error" in value) {
      refuse(Number(value.status) || 400, value, String(value._error));
    }
    return value;
  }

  // Sends one record call and gives its unwrapped value. With "GET" the body is left out, as
  // `fetch` refuses a GET that has one, so arguments passed in `body` do not reach the site then.
  async function request(
    method: string,
    body: Record<string, unknown> = {},
    { method: verb = "POST", signal }: CallOptions = {},
  ): Promise<unknown> {
    // Decided by the prefix alone: `korvo_drive.api.browse.home` gets 10 seconds,
    // `korvo_drive.api.files.save` gets 60.
    const isListing = method.startsWith("korvo_drive.api.browse.");
    // Starts to run before `ask` fetches a token, so time spent there counts too. When it expires
    // the error is a `TimeoutError`, which callers see as being offline.
    const limit = AbortSignal.timeout(isListing ? listingLimit : recordCallLimit);
    const response = await ask(method, {
      method: verb,
      headers: { "Content-Type": "application/json" },
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
      ...(verb === "GET" ? {} : { body: JSON.stringify(body) }),
    });
    return replyValue(response, "Máy chủ trả lỗi");
  }

  // For answers whose fields the caller relies on. The value returned is the schema's output, with
  // its defaults filled in and its transforms applied, not the raw reply.
  async function checked<T>(schema: z.ZodType<T>, method: string, body = {}): Promise<T> {
    const { data } = schema.safeParse(await request(method, body));
    // `safeParse` leaves `data` undefined when the shape is wrong. Errors from the site itself
    // have already been thrown by `request`, so a 502 raised here means that the call succeeded
    // with an unexpected answer.
    if (data === undefined) throw new DriveError("Drive trả về dữ liệu không đúng dạng.", 502);
    return data;
  }

  // A reply without an array in `rows` counts as an empty listing. The rows are not validated,
  // hence `unknown`.
  async function rows(method: string, body: Record<string, unknown>): Promise<unknown[]> {
    const reply = await request(method, body);
    return isRecord(reply) && Array.isArray(reply.rows) ? reply.rows : [];
  }

  // Common to staged and new uploads, which differ in the method and the form fields. `fieldsOf`
  // runs for each attempt at a chunk, not once for the file.
  function upload(
    method: string,
    source: ByteSource,
    fileName: string,
    uploadOptions: UploadOptions,
    fieldsOf: (chunk: Chunk) => [string, unknown][],
  ): Promise<unknown> {
    return inChunks(source, chunkSize, uploadOptions, async chunk => {
      // Only undefined is dropped: index 0 and offset 0 of the first chunk must arrive as "0".
      const fields = fieldsOf(chunk)
        .filter(([, value]) => value !== undefined)
        .map(([name, value]) => [name, String(value)] as const);
      // Sits inside the function that is retried, so each attempt has a full minute of silence of
      // its own.
      return unlessSilent(uploadOptions.signal, async (signal, moved) => {
        // Built anew for each attempt, because the body is a stream and can be read only once.
        const init = { ...chunkRequest(source, chunk, fileName, fields, moved), signal };
        // The reply is read before `unlessSilent` ends, so the wait for the site's answer is
        // limited as well.
        return replyValue(await ask(method, init), "Tải lên lỗi");
      });
    });
  }

  // Resolves once the download is known not to be a refusal; the bytes then arrive as the caller
  // iterates. No time limit applies, since a large file on a slow line may take long, so only
  // `signal` stops it.
  async function open(
    method: string,
    query: Record<string, string>,
    failure: string,
    signal?: AbortSignal,
  ): Promise<AsyncIterable<Uint8Array>> {
    const response = await ask(`${method}?${new URLSearchParams(query)}`, {
      signal: signal ?? null,
    });
    if (!response.ok) {
      // The content of a failed download is not wanted, and cancelling it frees the connection.
      await response.body?.cancel();
      return refuse(response.status, {}, `${failure} ${response.status}`);
    }
    // The usual case: the file is streamed and never held whole in memory.
    if (!mayBeRefusal(response)) return contentOf(response);
    // A body can be read once, yet this one is needed twice: to look for an error record and then
    // as the file. Holding it is cheap because `mayBeRefusal` lets through less than 64 KiB.
    const file = await response.blob();
    // Called for its throw alone. A real JSON file such as `{"a":1}` has no `_error`, passes, and
    // is handed on unchanged below.
    await replyValue(new Response(file), failure);
    return contentOf(new Response(file));
  }

  async function createAuthToken(entity: string): Promise<string> {
    return String(await request("drive.api.files.create_auth_token", { entity_name: entity }));
  }

  // Calling it twice brings an entity back to where it was, so the caller has to know the present
  // state and must not blindly repeat the call.
  const toggleTrash = (entities: readonly string[]) =>
    request("drive.api.files.remove_or_restore", { entity_names: entities });

  return {
    site,
    chunkSize,
    request,

    home: () => checked(home, "korvo_drive.api.browse.home"),
    listFolder: (args: Record<string, unknown>) => rows("korvo_drive.api.browse.list", args),
    search: (query: string, extra: Record<string, unknown> = {}) =>
      rows("korvo_drive.api.browse.search", { query, ...extra }),

    // The client id tells one running application from another; `heartbeat` and `release` have to
    // name the same one. The intent "write" fails with 423 while somebody else holds the edit
    // lock.
    openEntity: (entity: string, clientId: string, intent: "read" | "write" = "read") =>
      checked(openReply, "korvo_drive.api.files.open", {
        entity_name: entity,
        client_id: clientId,
        intent,
      }),
    heartbeat: (entity: string, clientId: string) =>
      request("korvo_drive.api.files.heartbeat", { entity_name: entity, client_id: clientId }),
    release: (entity: string, clientId: string) =>
      request("korvo_drive.api.files.release", { entity_name: entity, client_id: clientId }),
    status: (entity: string) => request("korvo_drive.api.files.status", { entity_name: entity }),

    /** Makes a finished staged upload the newest version; 409 when the file has changed since `expectedModified`. */
    save: (version: {
      entity: string;
      uploadUuid: string;
      /**
       * The `file_modified` last seen by the caller. Absent options are sent as null, because
       * `JSON.stringify` would drop undefined keys altogether.
       */
      expectedModified?: string | null;
      comment?: string;
      clientId?: string;
      source?: string;
    }) =>
      checked(saveReply, "korvo_drive.api.files.save", {
        entity_name: version.entity,
        upload_uuid: version.uploadUuid,
        expected_modified: version.expectedModified ?? null,
        comment: version.comment ?? null,
        client_id: version.clientId ?? null,
        source: version.source ?? "Tavri",
      }),
    versions: (entity: string) =>
      checked(versionList, "korvo_drive.api.files.version_list", { entity_name: entity }),
    restoreVersion: (entity: string, versionNo: number, clientId?: string) =>
      request("korvo_drive.api.files.restore_version", {
        entity_name: entity,
        version_no: versionNo,
        client_id: clientId ?? null,
      }),
    saveCopy: (entity: string, newName?: string, parent?: string) =>
      request("korvo_drive.api.files.save_copy", {
        entity_name: entity,
        new_name: newName ?? null,
        parent: parent ?? null,
      }),

    /** Uploads the content of a coming version; nothing changes on Drive before `save` names the upload. */
    uploadStaged: async (
      uploadUuid: string,
      source: ByteSource,
      fileName: string,
      uploadOptions: UploadOptions = {},
    ): Promise<string> => {
      await upload(
        "korvo_drive.api.files.upload_chunk",
        source,
        fileName,
        uploadOptions,
        ({ offset, index, count }) => [
          ["upload_uuid", uploadUuid],
          ["total_file_size", source.size],
          ["chunk_byte_offset", offset],
          ["chunk_index", index],
          ["total_chunk_count", count],
          ["file_name", fileName],
        ],
      );
      // The reply to the last chunk is not needed: `save` finds the upload by this id.
      return uploadUuid;
    },
    discardUpload: (uploadUuid: string) =>
      request("korvo_drive.api.files.discard_upload", { upload_uuid: uploadUuid }),

    /** Uploads a new file and gives the site's reply to its last chunk. */
    uploadNew: ({ file, fileName, ...target }: NewFile) =>
      upload(
        "drive.api.files.upload_file",
        file,
        fileName,
        target.options ?? {},
        ({ offset, index, count }) => [
          ["team", target.team],
          ["parent", target.parent],
          ["fullpath", target.fullpath],
          ["total_file_size", file.size],
          ["file_modified", target.fileModified ?? Date.now()],
          ["uuid", target.uuid],
          ["chunk_index", index],
          ["total_chunk_count", count],
          ["chunk_byte_offset", offset],
        ],
      ),

    // Without a token one is requested first, so the download costs two calls.
    download: async (entity: string, token?: string, signal?: AbortSignal) =>
      open(
        "drive.api.files.get_file_content",
        { entity_name: entity, token: token ?? (await createAuthToken(entity)) },
        "Tải file lỗi",
        signal,
      ),
    downloadVersion: (entity: string, versionNo: number, signal?: AbortSignal) =>
      open(
        "korvo_drive.api.files.download_version",
        { entity_name: entity, version_no: String(versionNo) },
        "Tải phiên bản lỗi",
        signal,
      ),
    createAuthToken,

    drive: {
      createFolder: (team: string, name: string, parent?: string | null) =>
        request("drive.api.files.create_folder", { team, file_name: name, parent: parent ?? null }),
      rename: (entity: string, title: string) =>
        request("drive.api.files.rename", { entity_name: entity, new_title: title }),
      move: (entities: readonly string[], newParent?: string, team?: string) =>
        request("drive.api.files.move", {
          entity_names: entities,
          new_parent: newParent ?? null,
          team: team ?? null,
        }),
      // One call of the site does both: it turns the state of each entity over.
      trash: toggleTrash,
      restore: toggleTrash,
      deleteForever: (entities: readonly string[]) =>
        request("drive.api.files.delete_entities", { entity_names: entities }),
      setFavourite: (entities: readonly { name: string; is_favourite: boolean }[]) =>
        request("drive.api.files.set_favourite", { entities }),
      getNewTitle: (title: string, parentName: string, folder = false) =>
        request("drive.api.files.get_new_title", { title, parent_name: parentName, folder }),
      rootFolder: (team: string) => request("drive.api.files.get_root_folder", { team }),
      entityWithPermissions: (entity: string) =>
        request("drive.api.permissions.get_entity_with_permissions", { entity_name: entity }),
    },
  };
}

/** Keeps hold of the reply: when nobody does any more, its unread body ends at once, as if it were empty. */
async function* contentOf(response: Response): AsyncGenerator<Uint8Array> {
  // A reply without content has a null body; the loop then ends without a piece.
  for await (const piece of response.body ?? []) yield piece;
}

/** Errors inside successful replies come for files too: as a short record, which only a small JSON file is like. */
function mayBeRefusal({ headers }: Response): boolean {
  // A prefix is compared because a charset may follow the type.
  const isRecordLike = headers.get("Content-Type")?.startsWith("application/json");
  // Without a stated length the value is Infinity and the file is streamed: reading an unknown
  // amount into memory is avoided.
  return isRecordLike === true && Number(headers.get("Content-Length") ?? Infinity) < 65_536;
}

/**
 * Gives the error to throw and does not throw itself. A cancellation stays an `AbortError`, so
 * that callers can tell it from a lost network.
 */
function offlineUnlessCancelled(error: unknown): unknown {
  if (error instanceof DriveError) return error;
  // A `TimeoutError` from the limit in `request` has another name than `AbortError`, and so turns
  // into an `OfflineError`.
  return error instanceof Error && error.name === "AbortError" ? error : new OfflineError();
}

function parsed(text: string): unknown {
  // An empty body is no value, whereas `JSON.parse` would throw on it.
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    // Text that is not JSON, such as an error page, is put where `unwrapped` looks, so the text
    // itself becomes the value.
    return { message: text };
  }
}

/**
 * Peels one layer only. Presence of the key decides, not its value: `{ message: null, data: 1 }`
 * gives null.
 */
function unwrapped(body: unknown): unknown {
  if (!isRecord(body)) return body;
  if ("message" in body) return body.message;
  return "data" in body ? body.data : body;
}
