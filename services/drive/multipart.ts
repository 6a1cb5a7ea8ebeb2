/**
 * Splits a multipart body, already read in full, into text fields and one file by walking from
 * boundary to boundary. The file's bytes are a view into the body, not a copy.
 */
export interface Form {
  readonly fields: Record<string, string>;
  readonly file?: { readonly name: string; readonly bytes: Buffer };
}

/** Reads a multipart form that holds texts and at most one file. */
export function readForm(body: Buffer, contentType: string): Form {
  const boundary = /boundary="?([^";]+)"?/.exec(contentType)?.[1];
  if (!boundary) throw new Error("The form has no boundary.");
  const fields: Record<string, string> = {};
  let file: Form["file"];
  // The line break before a boundary belongs to the boundary, not to the value. The first one may
  // open the body without it, hence the search without those two bytes.
  const mark = Buffer.from(`\r\n--${boundary}`);
  let start = body.indexOf(mark.subarray(2)) + mark.length - 2;
  // A line break after a boundary means another part follows; the last boundary has "--" there and
  // ends the loop.
  while (body.toString("latin1", start, start + 2) === "\r\n") {
    const headEnd = body.indexOf("\r\n\r\n", start);
    const end = body.indexOf(mark, headEnd);
    if (headEnd < 0 || end < 0) throw new Error("The form is cut off.");
    const head = body.toString("utf8", start, headEnd);
    const name = /; name="([^"]*)"/.exec(head)?.[1] ?? "";
    const fileName = /; filename="([^"]*)"/.exec(head)?.[1];
    const value = body.subarray(headEnd + 4, end);
    if (fileName === undefined) fields[name] = value.toString("utf8");
    else file = { name: fileName, bytes: value };
    start = end + mark.length;
  }
  return file ? { fields, file } : { fields };
}
