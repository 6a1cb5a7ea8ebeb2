/*
 * Runs the real Drive client against fake fetch functions and checks what it makes of the site's
 * replies. Covered are the unwrapping of values, the choice of error class, chunked uploads with
 * their retries and time limit, and downloads with their token. Most tests use clientWith, which
 * records each request before it answers; two bring a fetch of their own for behaviour that a
 * fixed list of replies cannot show. Time is faked throughout, so waits pass only when a test
 * advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readForm } from "../../../../services/drive/multipart.ts";
import { bytesSource } from "../../../common/byte-source.ts";
import { ConflictError, DriveError, LockedError, OfflineError } from "./errors.ts";
import { createDriveClient } from "./index.ts";

const conflict = { _error: "Đã có bản mới", status: 409, latest_version: 4, modified_by: "Lan" };

/** A client whose site gives these replies in turn; a missing one is no reply at all. */
function clientWith(...replies: (readonly [status: number, body: string] | undefined)[]) {
  const asked: { address: string; init: RequestInit; body: Buffer }[] = [];
  const client = createDriveClient({
    site: "http://drive/",
    chunkSize: 5,
    fetch: async (address, init) => {
      // A site answers when it has the whole request.
      const body = Buffer.from(await new Response(init.body).arrayBuffer());
      // Recorded before the reply is chosen, so attempts that fail count too. The prefix is cut
      // only if the client joined the address without doubling the slash that ends the site.
      asked.push({ address: address.replace("http://drive/api/method/", ""), init, body });
      // The last reply serves all further requests: with one reply, the third request takes index
      // min(3, 1) - 1 = 0.
      const reply = replies[Math.min(asked.length, replies.length) - 1];
      // A TypeError is what fetch rejects with when the network fails.
      if (!reply) throw new TypeError("fetch failed");
      return new Response(reply[1], { status: reply[0] });
    },
  });
  return { client, asked };
}

// A message that is present wins even when it is null, then data, then the whole body. Text that
// is not JSON comes back as it is, and an empty body as null.
test.each([
  [200, { message: null, data: 1 }, null],
  [200, { data: [1] }, [1]],
  [200, { a: 1 }, { a: 1 }],
  [200, "plain", "plain"],
  [200, "", null],
])("a %i reply %j holds %j", async (status, body, value) => {
  const { client } = clientWith([status, typeof body === "string" ? body : JSON.stringify(body)]);
  expect(await client.request("m")).toEqual(value);
});

// The status inside the reply outranks the one of the response: a 200 that holds 409 is a
// conflict. An _error without a status counts as 400, and a 409 without the conflict details stays
// a plain DriveError with the fallback text.
test.each([
  [200, { message: conflict }, ConflictError, 409, "Đã có bản mới"],
  [409, { message: conflict }, ConflictError, 409, "Đã có bản mới"],
  [409, { message: { status: 409 } }, DriveError, 409, "Máy chủ trả lỗi 409"],
  [423, { message: { _error: "Khoá", status: 423 } }, LockedError, 423, "Khoá"],
  [200, { message: { _error: "Sai" } }, DriveError, 400, "Sai"],
  [403, { exception: "Invalid Request" }, DriveError, 403, "Invalid Request"],
  [500, "<html>", DriveError, 500, "Máy chủ trả lỗi 500"],
])("a %i reply %j is an error", async (status, body, kind, code, message) => {
  const reply = [status, typeof body === "string" ? body : JSON.stringify(body)] as const;
  const error = await clientWith(reply)
    .client.request("m")
    .catch(reason => reason as DriveError);
  // Comparing the constructor demands the exact class; an instanceof check would let a
  // ConflictError pass as a DriveError.
  expect(error).toMatchObject({ constructor: kind, status: code, message });
});

test("an answer that makes no sense is told in words", async () => {
  const { client } = clientWith([200, JSON.stringify({ message: [] })]);
  await expect(client.home()).rejects.toMatchObject({
    code: "WORDED",
    message: "Drive trả về dữ liệu không đúng dạng.",
  });
});

test("a refusal inside a successful upload reply fails the upload", async () => {
  const { client } = clientWith([
    200,
    JSON.stringify({ message: { _error: "Hết chỗ", status: 507 } }),
  ]);
  const file = { team: "t", file: bytesSource(new Uint8Array(2)), fileName: "a.md", uuid: "u" };
  await expect(client.uploadNew(file)).rejects.toMatchObject({ status: 507 });
});

// With a chunk size of 5, seven bytes go up as two forms, at offsets 0 and 5. The empty file still
// needs one form, or the site would never hear of it.
test("a file goes up in chunks, the file first in each form", async () => {
  const { client, asked } = clientWith([200, "{}"]);
  const progress: number[] = [];
  const bytes = new Uint8Array([1, 2, 3, 4, 5, 6, 7]);
  await client.uploadStaged("u1", bytesSource(bytes), 'Đề "1".md', {
    onProgress: ({ sent }) => progress.push(sent),
  });
  await client.uploadStaged("u2", bytesSource(new Uint8Array()), "empty");
  const forms = asked.map(({ init, body }) => {
    const headers = new Headers(init.headers);
    // The length must count bytes, not characters, since the Vietnamese file name takes more bytes
    // than letters.
    expect(Number(headers.get("Content-Length"))).toBe(body.length);
    return readForm(body, headers.get("Content-Type") ?? "");
  });
  expect(forms.map(({ file }) => [...(file?.bytes ?? [])])).toEqual([[1, 2, 3, 4, 5], [6, 7], []]);
  // Quotes would end the name in the part's header, so they are escaped there, while the file_name
  // field keeps them.
  expect(forms[1]?.file?.name).toBe("Đề %221%22.md");
  expect(Object.entries(forms[1]?.fields ?? {})).toEqual([
    ["upload_uuid", "u1"],
    ["total_file_size", "7"],
    ["chunk_byte_offset", "5"],
    ["chunk_index", "1"],
    ["total_chunk_count", "2"],
    ["file_name", 'Đề "1".md'],
  ]);
  expect(forms[2]?.fields.total_chunk_count).toBe("1");
  // Progress is the running total, not the size of each chunk.
  expect(progress).toEqual([5, 7]);
});

// The token holds an ampersand to show that it is encoded; left bare, it would split the query.
test("a download without a token asks for one", async () => {
  const { client, asked } = clientWith([200, '{"message":"t&1"}'], [200, "bytes"]);
  expect(await new Response(await client.download("e")).text()).toBe("bytes");
  expect(asked.map(({ address }) => address)).toEqual([
    "drive.api.files.create_auth_token",
    "drive.api.files.get_file_content?entity_name=e&token=t%261",
  ]);
});

// A JSON reply may be a refusal or simply a JSON file. Only the body with an _error fails; the
// other must arrive unchanged.
test.each([
  ['{"message":{"_error":"Mất quyền","status":403}}', "Mất quyền"],
  ['{"a":1}', '{"a":1}'],
])("a download whose reply is %s", async (body, outcome) => {
  const headers = { "Content-Type": "application/json", "Content-Length": String(body.length) };
  const fetch = async () => new Response(body, { headers });
  const client = createDriveClient({ site: "http://drive", fetch });
  const found = await client.download("e", "t").then(
    content => new Response(content).text(),
    (error: Error) => error.message,
  );
  expect(found).toBe(outcome);
});

// These hooks stand at the top level, so they also cover the tests above them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  ["no reply at all", undefined, 4, OfflineError],
  ["a refusal", [413, ""] as const, 1, DriveError],
])("%s to a chunk", async (_what, reply, attempts, kind) => {
  const { client, asked } = clientWith(reply);
  // The catch is attached before the clock moves, so a rejection during the advance is never
  // unhandled.
  const upload = client
    .uploadStaged("u", bytesSource(new Uint8Array(1)), "a")
    .catch(error => error);
  // These 7500 ms must be enough for all four attempts and the pauses between them. A refusal is
  // an answer, so it is not tried again.
  await vi.advanceTimersByTimeAsync(500 + 1000 + 2000 + 4000);
  expect((await upload).constructor).toBe(kind);
  expect(asked).toHaveLength(attempts);
});

test("an upload that the site takes and never answers is given up, and not repeated", async () => {
  // Settles only when the client aborts its signal, so the test would hang if the client set no
  // limit of its own.
  const fetch = vi.fn(
    (_: string, { signal }: RequestInit) =>
      new Promise<Response>((_, reject) =>
        signal?.addEventListener("abort", () => reject(signal.reason)),
      ),
  );
  const upload = createDriveClient({ site: "http://drive", fetch })
    .uploadStaged("u", bytesSource(new Uint8Array(1)), "a")
    .catch(error => error);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await upload).toBeInstanceOf(OfflineError);
  // The site may have taken the chunk although no answer came, so this case must not be retried
  // like a failed connection.
  expect(fetch).toHaveBeenCalledOnce();
});

test("a cancelled upload stops before its next attempt", async () => {
  const { client, asked } = clientWith(undefined);
  const cancel = new AbortController();
  const upload = client
    .uploadStaged("u", bytesSource(new Uint8Array(1)), "a", { signal: cancel.signal })
    .catch(error => error);
  // At 100 ms the first attempt has failed and the client is waiting to try again; the cancel must
  // end that wait without a second request.
  await vi.advanceTimersByTimeAsync(100);
  cancel.abort();
  await vi.advanceTimersByTimeAsync(500);
  expect([(await upload).name, (await upload).message]).toEqual(["AbortError", "Đã huỷ"]);
  expect(asked).toHaveLength(1);
});
