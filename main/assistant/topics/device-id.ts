import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** The name of this installation in the topics' exchange with the gateway; made at the first use. */
export function readDeviceId(folder: string): string {
  const path = join(folder, "thiet-bi.json");
  try {
    if (existsSync(path)) {
      const { id } = JSON.parse(readFileSync(path, "utf8"));
      if (typeof id === "string" && id) return id;
    }
    const id = `tb_${Date.now().toString(36)}_${Math.random().toString(36).slice(2, 8)}`;
    mkdirSync(folder, { recursive: true });
    writeFileSync(path, JSON.stringify({ id }));
    return id;
  } catch {
    return "tb_khong_ro";
  }
}
