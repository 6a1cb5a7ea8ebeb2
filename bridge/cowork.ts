import { packed, request, send } from "./define.ts";
import type {} from "./records/index.ts";

/** The area `cowork` of a document page: invitations, and the way into its file's room. */
export const coworkMembers = {
  invite: packed("cowork:moi", "duongDan", "email"),
  isAwaited: request("cowork:co-moi"),
  ticket: request("cowork:vao-phong"),
  savedFile: request("cowork:ban-luu"),
  hasReplaced: request("cowork:thay-ban-luu"),
  isNewest: request("cowork:ban-moi-nhat"),
  isOnDrive: request("cowork:co-tren-drive"),
  earlierFiles: request("cowork:ban-truoc"),
  noteCommon: send("cowork:ban-chung"),
  history: request("cowork:lich-su"),
  fork: request("cowork:fork-nhanh"),
  setInRoom: send("cowork:trang-thai"),
};

/** The area `editHistory` of a document page: the user's own edits of its file. */
export const editHistoryMembers = {
  open: request("lich-su-tep:mo"),
  append: request("lich-su-tep:ghi"),
  read: request("lich-su-tep:doc"),
};
