/** A PDF of PNG pictures, each filling a page. Their packed pixels stand in it as they are. */

const pointsPerInch = 72;
/**
 * The signature's eight bytes, after which the first chunk begins.
 */
const pngHead = 8;

/**
 * The dictionary goes without its brackets and `/Length`, which `written` adds.
 */
type PdfObject = readonly [dictionary: string, stream?: Buffer];

/** `paper` is in inches. Nothing when a picture has another form than those that the page makes of slides. */
export function picturePdf(
  pngs: readonly Buffer[],
  paper: { readonly width: number; readonly height: number },
): Buffer | undefined {
  // Unfit pictures drop out here, so a shorter list means that at least one was refused.
  const pictures = pngs.flatMap(png => pixelsOf(png) ?? []);
  if (pictures.length < pngs.length) return undefined;
  const [width, height] = [paper.width, paper.height].map(side => Math.round(side * pointsPerInch));
  // PDF draws an image into a unit square; this matrix stretches it over the page.
  const drawing = Buffer.from(`q ${width} 0 0 ${height} 0 0 cm /P Do Q`);
  const pages = pictures.flatMap(({ columns, rows, packed }, i): PdfObject[] => {
    // Objects 1 and 2 are the catalog and the page tree, then each page takes three: the second
    // has page 6, drawing 7 and picture 8. `written` numbers by position, so the order returned
    // here must stay the same.
    const number = 3 + 3 * i;
    const size = `/Width ${columns} /Height ${rows} /ColorSpace /DeviceRGB /BitsPerComponent 8`;
    // Predictor 15 tells the reader that each row starts with a PNG filter byte, which is why the
    // packed data needs no repacking.
    const packing = `/Predictor 15 /Colors 3 /BitsPerComponent 8 /Columns ${columns}`;
    return [
      [
        `/Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${number + 1} 0 R /Resources << /XObject << /P ${number + 2} 0 R >> >>`,
      ],
      ["", drawing],
      [
        `/Type /XObject /Subtype /Image ${size} /Filter /FlateDecode /DecodeParms << ${packing} >>`,
        packed,
      ],
    ];
  });
  const kids = pictures.map((_, i) => `${3 + 3 * i} 0 R`).join(" ");
  return written([
    ["/Type /Catalog /Pages 2 0 R"],
    [`/Type /Pages /Count ${pngs.length} /Kids [${kids}]`],
    ...pages,
  ]);
}

/** Of an RGB picture with 8 bits a channel, whose rows stand in their order. */
function pixelsOf(png: Buffer) {
  const packed: Buffer[] = [];
  // A chunk is its length, type, data and checksum: 12 bytes besides the data. The data may be
  // split over several IDAT chunks, which form one stream only when joined.
  for (let at = pngHead; at + 12 <= png.length; at += 12 + png.readUInt32BE(at))
    if (png.toString("latin1", at + 4, at + 8) === "IDAT")
      packed.push(png.subarray(at + 8, at + 8 + png.readUInt32BE(at)));
  // Bytes 24 to 28 of the header: depth 8, colour type RGB, the standard packing and filtering, no
  // interlacing.
  if (!packed.length || !png.subarray(24, 29).equals(Buffer.from([8, 2, 0, 0, 0])))
    return undefined;
  return {
    columns: png.readUInt32BE(16),
    rows: png.readUInt32BE(20),
    packed: Buffer.concat(packed),
  };
}

function written(objects: readonly PdfObject[]): Buffer {
  const pieces: Buffer[] = [];
  let size = 0;
  const add = (...added: (Buffer | string)[]) => {
    for (const piece of added) {
      // Offsets in the file count bytes, not characters.
      const bytes = typeof piece === "string" ? Buffer.from(piece) : piece;
      pieces.push(bytes);
      size += bytes.length;
    }
  };
  const places: string[] = [];
  add("%PDF-1.5\n");
  for (const [i, [dictionary, stream]] of objects.entries()) {
    // Noted before the object is added, so it points at its first byte. The format wants entries
    // of exactly 20 bytes, hence the padding and the space before the line break.
    places.push(`${String(size).padStart(10, "0")} 00000 n \n`);
    add(`${i + 1} 0 obj\n<< ${dictionary}${stream ? ` /Length ${stream.length}` : ""} >>\n`);
    if (stream) add("stream\n", stream, "\nendstream\n");
    add("endobj\n");
  }
  const start = size;
  // One more than the objects, for the free entry 0: two pictures make 8 objects and a count of 9.
  const count = objects.length + 1;
  add(`xref\n0 ${count}\n0000000000 65535 f \n`, ...places);
  add(`trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`);
  return Buffer.concat(pieces);
}
