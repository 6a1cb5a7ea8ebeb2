import { errorMessage } from "../../../../main/common/loose-values.ts";
import type { LearnCatalogPage } from "../records.ts";

const catalogPageCap = 20;

/** How far a reading has come. `page` is the first page, with the lessons of all pages so far. */
export interface Catalogue {
  page?: LearnCatalogPage;
  isLoading: boolean;
  /** The catalogue changed on the server between two pages. */
  isStale?: boolean;
  error?: string;
}

/** Reads page after page, and tells after each. Whoever stops listening stops the reading. */
export async function* readCatalogue(
  ask: (offset: number) => Promise<LearnCatalogPage>,
): AsyncGenerator<Catalogue> {
  let page: LearnCatalogPage | undefined;
  try {
    for (let count = 0; count < catalogPageCap; count++) {
      const offset = page?.khoaBai.length ?? 0;
      const next = await ask(offset);
      // A server that ignores the offset would send the same lessons again.
      if (next.offset !== offset) break;
      if (page && next.docLuc !== page.docLuc)
        return yield { page, isLoading: false, isStale: true };
      page = page ? { ...page, khoaBai: page.khoaBai.concat(next.khoaBai) } : next;
      if (!next.conNua || next.khoaBai.length === 0) break;
      yield { page, isLoading: true };
    }
    yield { page, isLoading: false };
  } catch (error) {
    yield { page, isLoading: false, error: errorMessage(error) };
  }
}
