/*
 * Words what the Drive modules tell or ask the user, and puts it on screen. Messages are named by
 * key, and their text is looked up in the current language at the moment it is needed. Passing
 * news goes out as a system notification where the platform has them, and otherwise takes the same
 * route as news that must not be missed, a message box nobody waits for. Only the question about
 * overwriting gives an answer back, so its caller has to await it. The one state kept here is the
 * queue that these questions share.
 */
import { platform } from "../../../platform/current.ts";
import { shell } from "../../common/shell/state.ts";
import { currentLanguage, makeTranslator } from "../../common/translator.ts";
import { inTurn } from "../../common/turns.ts";
import type { DriveError, LockedError } from "./client/errors.ts";

/**
 * The names in braces are filled from the values that a caller passes, so each must be spelled
 * alike in every language and at the call. The compiler does not help there, since values are a
 * plain record: the conflict texts, for one, need ten, ban, cuaBan, tu and den exactly as
 * asksToOverwrite passes them.
 */
const translate = makeTranslator({
  vi: {
    unsentTitle: "Chưa gửi được lên Drive",
    unsentLater: "“{name}” đã lưu trên máy này. Tavri sẽ gửi lại khi nối được Drive.",
    unsentSignedOut: "“{name}” đã lưu trên máy này. Đăng nhập KORVO để gửi lên Drive.",
    unsentLocked:
      "{who} đang mở “{name}” nên bạn chưa ghi vào được. Bản của bạn đã lưu trên máy này và sẽ được gửi khi tệp hết khoá.",
    unsentRefused: "“{name}” đã lưu trên máy này, nhưng Drive không nhận: {reason}",
    unsentShutOut:
      "Bạn không còn quyền sửa “{name}” trên Drive. Bản của bạn đã lưu trên máy này; khi bạn đóng tệp, Tavri để bản đó vào thư mục tài liệu của bạn.",
    otherUser: "Tệp này được mở bằng tài khoản khác ({user}).",
    lockedTitle: "Tệp đang được sửa ở nơi khác",
    lockedBody: "{who} đang mở “{name}”. Thay đổi của bạn chỉ lên Drive khi tệp hết khoá.",
    behindTitle: "Drive có bản mới hơn",
    behindBody: "“{name}” đang mở là bản cũ. Đóng rồi mở lại để lấy bản mới.",
    apartTitle: "Có phần bạn viết khi không có mạng",
    apartBody:
      "“{name}” đang được nhiều người cùng soạn. Hãy mở tệp để ghép phần của bạn vào bản chung trên Drive.",
    sentTitle: "Đã gửi lên Drive",
    sentBody: "Bản mới của “{name}” đã có trên Drive.",
    keptTitle: "Đã giữ bản của bạn",
    keptBody: "“{name}” có thay đổi mà Drive không nhận. Bản đó nay nằm ở {path}",
    conflictTitle: "Xung đột khi lưu (409)",
    conflictBody:
      "{ten} đã ghi bản {ban} trong lúc bạn đang sửa. Bản của bạn dựa trên bản {cuaBan}.",
    conflictAfter:
      "Ghi đè thì bản của bạn thành bản {den}. Phần người kia đã viết không còn trong tệp, chỉ còn ở bản {tu} trong lịch sử, và người đó sẽ được báo.",
    writtenOverTitle: "Bản của bạn đã bị ghi đè",
    writtenOverBody:
      "{who} đã ghi một bản khác lên “{name}”. Phần bạn đã lưu không còn trong tệp, nhưng vẫn còn ở bản {own} trong lịch sử phiên bản trên Drive.",
    isFolder: "“{name}” là một thư mục. Hãy mở nó ra và tải các tệp bên trong lên.",
    uploadingTitle: "Còn {n} tệp đang tải lên Drive.",
    uploadingBody: "Nếu rời đi bây giờ, các tệp này sẽ chưa có trên Drive:\n{names}",
    uploadOn: "Tiếp tục tải lên",
    leaveUploads: "Vẫn rời đi",
    leftUploadsTitle: "Có tệp chưa lên Drive",
    leftUploadsBody:
      "Lần trước bạn rời đi khi các tệp này chưa tải xong. Tệp nào chưa có trong Drive thì hãy tải lên lại:\n{names}",
    moreFiles: "… và {n} tệp khác",
    overwrite: "Ghi đè (tạo phiên bản)",
    cancel: "Huỷ",
    understood: "Đã hiểu",
    somebody: "Người khác",
  },
  en: {
    unsentTitle: "Not on Drive yet",
    unsentLater:
      "“{name}” is saved on this computer. Tavri will send it again when Drive can be reached.",
    unsentSignedOut: "“{name}” is saved on this computer. Sign in to KORVO to send it to Drive.",
    unsentLocked:
      "{who} has “{name}” open, so you cannot write to it yet. Your version is saved on this computer and will be sent when the file is unlocked.",
    unsentRefused: "“{name}” is saved on this computer, but Drive did not take it: {reason}",
    unsentShutOut:
      "You may no longer change “{name}” on Drive. Your version is saved on this computer; when you close the file, Tavri puts it into your documents.",
    otherUser: "This file was opened with another account ({user}).",
    lockedTitle: "The file is being edited elsewhere",
    lockedBody: "{who} has “{name}” open. Your changes reach Drive only when it is unlocked.",
    behindTitle: "Drive has a newer version",
    behindBody:
      "The open “{name}” is an old version. Close it and open it again to get the new one.",
    apartTitle: "You wrote something while offline",
    apartBody:
      "Others are working on “{name}” too. Open it to bring your part into the version that all of you share.",
    sentTitle: "Sent to Drive",
    sentBody: "The new version of “{name}” is on Drive.",
    keptTitle: "Your version was kept",
    keptBody: "“{name}” has changes that Drive did not take. That version is now in {path}",
    conflictTitle: "Save conflict (409)",
    conflictBody:
      "{ten} wrote version {ban} while you were editing. Yours is based on version {cuaBan}.",
    conflictAfter:
      "If you overwrite, yours becomes version {den}. What the other one wrote is then no longer in the file, only in version {tu} of its history, and they are told.",
    writtenOverTitle: "Your version was overwritten",
    writtenOverBody:
      "{who} has put another version over “{name}”. What you saved is no longer in the file, but version {own} of its history on Drive still has it.",
    isFolder: "“{name}” is a folder. Open it and upload the files in it.",
    uploadingTitle: "{n} files are still on their way to Drive.",
    uploadingBody: "If you leave now, these files will not be on Drive:\n{names}",
    uploadOn: "Go on uploading",
    leaveUploads: "Leave all the same",
    leftUploadsTitle: "Some files are not on Drive",
    leftUploadsBody:
      "You left last time before these files were uploaded. Please upload again what is not on Drive:\n{names}",
    moreFiles: "… and {n} more",
    overwrite: "Overwrite (new version)",
    cancel: "Cancel",
    understood: "Got it",
    somebody: "Somebody else",
  },
  zh: {},
});

/**
 * Read off the translator's own second parameter, so there is no separate list of keys to keep in
 * step with it.
 */
export type NoticeKey = Parameters<typeof translate>[1];

/**
 * Other modules get their wording here too, for texts that are shown in some other way than by the
 * functions below.
 */
export function text(key: NoticeKey, values?: Record<string, unknown>): string {
  // The language is asked for on each call and not kept, so a change of language shows from the
  // next text on.
  return translate(currentLanguage(), key, values);
}

/** Who has the edit lock, as the user is told. */
export function holderOf({ info }: LockedError): string {
  // An empty name counts as a missing one, because || passes over both: first the display name,
  // then the account, and last the translated word for somebody.
  return info.locked_by_name || info.locked_by || text("somebody");
}

/** Tells the user something that asks for no answer. */
export function tell(title: NoticeKey, body: NoticeKey, values: Record<string, unknown>): void {
  // Asked anew for each notice. Without support the same keys and values go to the message box, so
  // the news is not lost, but it then stays until it is dismissed.
  const { notifications } = platform.system;
  if (notifications.supported()) notifications.show(text(title), text(body, values));
  else tellForSure(title, body, values);
}

/** For what must not be missed: it stays until the user has understood. */
export function tellForSure(
  title: NoticeKey,
  body: NoticeKey,
  values: Record<string, unknown>,
): void {
  // The promise is dropped on purpose: callers such as keepAside can run within a copy's turn, and
  // waiting for the button would hold up whatever else waits for that copy.
  void platform.dialogs.message(shell.mainWindow, {
    kind: "info",
    title: text(title),
    message: text(body, values),
    buttons: [text("understood")],
    unasked: true,
  });
}

/** Asks whether the user's version of a file shall go on top of the one that somebody wrote meanwhile. */
export function asksToOverwrite(
  name: string,
  basedOn: number,
  { payload }: DriveError,
): Promise<boolean> {
  // A missing, unreadable or zero number gives way to the next one after the user's own base.
  // Based on version 4 with 6 reported, the texts name 6 as the newest and 7 as what overwriting
  // makes; with nothing reported they name 5 and 6.
  const newest = Number(payload.latest_version) || basedOn + 1;
  // Settled before the question waits for its turn, unlike the other texts, which are looked up
  // when the box opens.
  const ten = payload.modified_by || text("somebody");
  // One after the other: each stands for a file of its own.
  return inTurn("drive conflict", async () => {
    // Awaited inside the turn, so that the next question opens only after this one is answered.
    // Both indexes point at the second button, which makes cancelling the preset choice; they must
    // move along if the buttons are reordered.
    const pressed = await platform.dialogs.message(shell.mainWindow, {
      kind: "warning",
      title: text("conflictTitle"),
      message: `“${name}”: ${text("conflictBody", { ten, ban: newest, cuaBan: basedOn })}`,
      detail: text("conflictAfter", { tu: newest, den: newest + 1 }),
      buttons: [text("overwrite"), text("cancel")],
      defaultIndex: 1,
      cancelIndex: 1,
      unasked: true,
    });
    // Only the first button means yes. Any other result leaves the colleague's version on top.
    return pressed === 0;
  });
}
