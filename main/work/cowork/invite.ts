/*
 * Checks an invitation, gives the invited person write access on Drive and then posts the
 * invitation to the gateway. Each step that fails ends the whole with a worded message, and the
 * room is asked for before anything is shared, so an absent gateway changes nothing on Drive.
 */
import { basename } from "node:path";
import { accountUrl } from "../../common/brand.ts";
import { worded } from "../../common/failures.ts";
import { httpRequest } from "../../common/http.ts";
import { errorMessage, isRecord, stringOf } from "../../common/loose-values.ts";
import { authHeaders, readSession, sameAccount } from "../../common/session.ts";
import { driveEntityOfPath, shareForCowork } from "../drive/index.ts";
import { gatewayFetch, gatewayRoom } from "./gateway.ts";

const LOOK_UP_MS = 8000;

/** Lets somebody write to a file of Drive and invites them to its room. Fails with what the user should read. */
export async function invite(path: string, typed: string): Promise<void> {
  const email = typed.trim().toLowerCase();
  if (!email || /\s/.test(email)) fail("Tên đăng nhập/email không hợp lệ");
  const entity =
    (path && driveEntityOfPath(path)) ||
    fail(
      path
        ? "Tệp này chưa lưu trên Drive — hãy bấm mũi tên cạnh nút Lưu, chọn “Lưu vào…” và “Drive của tôi” rồi mời lại"
        : "Tệp này chưa lưu trên Drive — hãy nhấn Ctrl+S (hoặc chờ tự lưu) để đưa tệp lên Drive rồi mời lại",
    );
  // Remembers the account before the first wait. It is compared again before the share and before
  // the post, as somebody else may have signed in meanwhile.
  const isHers = sameAccount();
  const { phong } = (await gatewayRoom(entity)) ?? fail("Chưa kết nối máy chủ co-work");
  // Anything with an @ is taken as it is; "minh.tran" has to be looked up first.
  const driveUser = email.includes("@") ? email : await driveUserNamed(email);
  if (!isHers()) fail("Cần đăng nhập lại để mời");
  await shareForCowork(entity, driveUser).catch(error =>
    fail(`Không cấp được quyền Drive: ${errorMessage(error)}`),
  );
  if (!isHers()) fail("Cần đăng nhập lại để mời");
  // Carries what was typed, trimmed and lowered, not the Drive name used for the share.
  const invitation = { entity, phong, email, tenTep: basename(path) };
  const { ok, status } = await gatewayFetch("POST", "/v1/cowork/moi", invitation);
  // The status is 0 when no answer came.
  if (!ok) fail(`Máy chủ từ chối lời mời (HTTP ${status})`);
}

async function driveUserNamed(name: string): Promise<string> {
  const session = readSession();
  if (!session?.accessToken) fail("Cần đăng nhập lại để mời");
  const { ok, json } = await httpRequest(
    `${accountUrl()}/v1/oskel-tra-nguoi?ten=${encodeURIComponent(name)}`,
    { headers: authHeaders(session), timeoutMs: LOOK_UP_MS },
  ).catch(() => fail("Không tra được người mời — kiểm tra mạng"));
  if (!ok || !isRecord(json)) fail("Không tra được người mời — thử lại sau");
  // Without a driveName the typed name itself serves.
  if (json.ok === true) return (stringOf(json.driveName) || name).toLowerCase();
  if (json.error === "mohu") fail("Tên trùng hơn một tài khoản — hãy mời bằng email");
  fail(`Không có ai tên "${name}" trong Tavri`);
}

/**
 * The `never` lets the compiler treat the checked values as present after a call.
 */
function fail(message: string): never {
  throw worded(message);
}
