import { KhoJson } from "./json-store.ts";
import { moKhoSqlite } from "./sqlite-store.ts";
import type { TopicStore } from "./store.ts";

/** Opens the database, or the file that stands in for it where the database does not open. */
export function openTopicStore(path: string): TopicStore {
  try {
    return moKhoSqlite(path);
  } catch (error) {
    console.warn("[chu-de] SQLite không mở được, rơi kho JSON:", error);
    return new KhoJson(path.replace(/\.(sqlite|db)$/, ".json"));
  }
}
