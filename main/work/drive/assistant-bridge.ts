/*
 * Answers the assistant's questions about Drive by two paths. Listing and version lookup run
 * through withDrive and its client, while the text of a file is requested from the gateway
 * directly with the access token of the session. A text that cannot be had comes back as null with
 * a code in lyDo, so callers check that field instead of catching.
 */
import type { DriveItem } from "../../../bridge/records/work.ts";
import { driveSiteUrl, gatewayBaseUrl } from "../../common/brand.ts";
import { httpRequest } from "../../common/http.ts";
import { isRecord } from "../../common/loose-values.ts";
import { readSession } from "../../common/session.ts";
import { browseDrive } from "./browse.ts";
import { ensureDriveSession, withDrive } from "./session.ts";

/** The gateway reads the whole file first, and the user's answer waits for it. */
const textLimitMs = 60_000;

/** Drive as the assistant reads it: it searches and reads, and changes nothing. */
export interface AssistantDriveBridge {
  san(): Promise<{ san: true } | { san: false; thongDiep?: string }>;
  duyet(query: { tab: "kho"; thuMucId: null; tim: string }): Promise<{
    hang: Pick<DriveItem, "id" | "ten" | "loai" | "kichThuoc">[];
  }>;
  chiTiet(id: string): Promise<{ id: string; phienBan: unknown[] }>;
  docChu(id: string): Promise<{ text: string | null; lyDo: string | null }>;
}

export function createAssistantDriveBridge(): AssistantDriveBridge {
  return {
    san: async () => {
      const session = await ensureDriveSession();
      return session.san ? { san: true } : { san: false, thongDiep: session.thongDiep };
    },
    duyet: query => withDrive(client => browseDrive(client, query)),
    chiTiet: id =>
      withDrive(async client => {
        // A failed lookup ends as an empty list, so an empty phienBan does not prove that the file
        // has no versions.
        const found = await client.versions(id).catch(() => undefined);
        return {
          id,
          phienBan: (found?.versions ?? []).map(({ version_no }) => ({ so: version_no })),
        };
      }),
    docChu: readDriveText,
  };
}

/** The text of a Drive file as the gateway extracts it, or the reason why there is none. */
async function readDriveText(
  entity: string,
): Promise<{ text: string | null; lyDo: string | null }> {
  // Without a token no request is sent.
  const token = readSession()?.accessToken;
  if (!token) return { text: null, lyDo: "chua_dang_nhap" };
  const reply = await httpRequest(`${gatewayBaseUrl()}/v1/drive/text`, {
    headers: { Authorization: `Bearer ${token}`, "X-Korvo-Site": driveSiteUrl() },
    json: { entity },
    timeoutMs: textLimitMs,
  }).catch(() => undefined);
  // A request that threw has left reply undefined and passes on to the next check; only an answer
  // with an error status stops here, 403 as het_quyen and, say, 500 as loi_gateway.
  if (reply && !reply.ok) {
    return { text: null, lyDo: reply.status === 403 ? "het_quyen" : "loi_gateway" };
  }
  // Catches both the request that threw and a successful answer whose body is not a record.
  if (!isRecord(reply?.json)) return { text: null, lyDo: "loi_mang" };
  const { text, ly_do } = reply.json;
  return {
    text: typeof text === "string" ? text : null,
    lyDo: typeof ly_do === "string" ? ly_do : null,
  };
}
