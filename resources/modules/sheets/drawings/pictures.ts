/** The pictures of a workbook, each read when it is first drawn. */
import { announceChange } from "../changes.ts";
import { tavri } from "../tavri.ts";
import type { Book } from "../workbook/model.ts";

interface Picture {
  address?: string;
  loading: Promise<void>;
}

const pictures = new WeakMap<Book["file"], Map<string, Picture>>();

/** Nothing until it has been read; the page is then drawn again. */
export const pictureOf = (book: Book, visualId: string): string | undefined =>
  askFor(book, visualId).address;

/** Nothing for a picture that the file lacks. */
export async function pictureRead(book: Book, visualId: string): Promise<string | undefined> {
  const picture = askFor(book, visualId);
  await picture.loading;
  return picture.address;
}

function askFor({ file }: Book, visualId: string): Picture {
  const known = pictures.get(file) ?? new Map<string, Picture>();
  pictures.set(file, known);
  const asked = known.get(visualId);
  if (asked) return asked;
  const picture: Picture = {
    loading: tavri.workbook
      .readMedia({ sessionId: file.sessionId, visualId })
      .then(({ mediaType, base64 }) => {
        picture.address = `data:${mediaType};base64,${base64}`;
        announceChange();
      })
      // An empty frame stands for a picture that the file lacks.
      .catch(() => {}),
  };
  known.set(visualId, picture);
  return picture;
}

/** Ends when all pictures that were asked for have been read. */
export async function picturesRead({ file }: Book): Promise<void> {
  await Promise.all([...(pictures.get(file)?.values() ?? [])].map(picture => picture.loading));
}
