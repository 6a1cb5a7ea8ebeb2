import type { NotesCall } from "../../../bridge/records/work.ts";
import { recordOf, recordsOf } from "../../common/loose-values.ts";
import { localDate, thuTrongTuan } from "../local-time.ts";
import {
  type AssistantTool,
  clipText,
  failed,
  givenText,
  LIST_CAP,
  read,
  type ToolEnvironment,
  type ToolOutcome,
} from "./tool.ts";

/** Calls the notes site and shows what it answered; a refusal becomes the result. */
async function ask(
  { rilla }: ToolEnvironment,
  call: NotesCall,
  show: (data: unknown) => ToolOutcome,
): Promise<ToolOutcome> {
  // `show` runs only on a successful reply. Whatever `rilla` or `show` throws is left to the catch
  // in `runTool`.
  const reply = await rilla(call);
  return reply.ok ? show(reply.data) : failed(reply.error);
}

/** Deadlines and days are to be judged by the user's calendar, not by the model's. */
function today({ bayGio }: ToolEnvironment) {
  // The clock is read once, so date and weekday agree even around midnight. `bayGio` is optional
  // and lets an environment set the time; without it the system clock counts.
  const now = bayGio?.() ?? Date.now();
  return { hom_nay: localDate(now), thu_hom_nay: thuTrongTuan(now) };
}

const profile: AssistantTool = {
  name: "rilla_ho_so_toi",
  label: "Đọc hồ sơ Fennik của bạn",
  description:
    'Hồ sơ Fennik của chính người đang đăng nhập: id đăng nhập, họ tên, mã nhân viên, các nhóm/phòng ban đang tham gia. Gọi khi cần biết "tôi là ai" hoặc cần tên nhóm để truyền cho công cụ đọc tin nhắn.',
  properties: {},
  run: (_args, environment) =>
    ask(environment, { method: "rilla.api.me.me" }, data => {
      const me = recordOf(data);
      // `||` also passes over empty texts, so someone with an empty full name is shown by the user
      // id.
      return read(String(me.full_name || me.user || "đã đọc hồ sơ"), {
        dang_nhap: me.user || "",
        ho_ten: me.full_name || "",
        ma_nhan_vien: recordOf(me.employee).name ?? null,
        nhom: recordsOf(me.groups).map(group => ({
          ten: group.name || "",
          truong_nhom: Boolean(group.is_leader),
        })),
      });
    }),
};

const notes: AssistantTool = {
  name: "rilla_doc_ghi_chu",
  label: "Đọc ghi chú trong Fennik",
  description:
    'Ghi chú Fennik của chính người dùng. Dùng cho mọi câu hỏi kiểu "tôi có ghi chú gì", "tôi đã ghi gì về…", "ghi chú nào đang ghim".',
  properties: {
    luu_tru: {
      type: "boolean",
      description: "true = đọc ghi chú ĐÃ LƯU TRỮ; bỏ trống hoặc false = ghi chú đang dùng.",
    },
  },
  run(args, environment) {
    // Only the boolean true asks for the archive; a missing or other value reads the notes in use.
    // The site is sent 1 or 0 for it.
    const archived = args.luu_tru === true;
    const call = { method: "rilla.api.notes.search", args: { archived: archived ? 1 : 0 } };
    return ask(environment, call, data => {
      const list = recordsOf(data);
      // The count is taken before the cut, so the model can tell that a list was shortened.
      // Contents go through `clipText`, since the whole list lands in one result.
      return read(`${list.length} ghi chú${archived ? " đã lưu trữ" : ""}`, {
        tong: list.length,
        da_luu_tru: archived,
        ghi_chu: list.slice(0, LIST_CAP).map(note => ({
          tieu_de: note.title || "",
          noi_dung: clipText(note.content),
          ghim: Boolean(note.pinned),
          nhac_luc: note.reminder_at ?? null,
          sua_luc: note.modified ?? null,
        })),
      });
    });
  },
};

/**
 * Columns under these names are left out of the task list. The names must match the board's keys
 * exactly, capitals included.
 */
const finished = new Set(["Done", "Cancelled"]);

const tasks: AssistantTool = {
  name: "rilla_doc_viec",
  label: "Đọc bảng việc trong Fennik",
  description:
    'Bảng việc (Kanban) của chính người dùng, kèm trạng thái, mức ưu tiên và hạn. Dùng cho "tôi còn bao nhiêu việc chưa làm", "việc nào sắp tới hạn", "hôm nay làm gì".',
  properties: {},
  run: (_args, environment) =>
    ask(environment, { method: "rilla.api.tasks.board", args: { scope: "mine" } }, data => {
      // The board is a record from status to tasks. With two tasks under "Open" and one under
      // "Done", only the "Open" column is kept and the total is 2.
      const columns = Object.entries(recordOf(data))
        .map(([status, list]) => ({ status, list: recordsOf(list) }))
        .filter(({ status }) => !finished.has(status));
      // The column decides whether a task is listed, but the task's own status is the one shown;
      // the column's name fills in only when the task has none.
      const all = columns.flatMap(({ status, list }) =>
        list.map(task => ({
          tieu_de: task.title || "",
          trang_thai: task.status || status,
          uu_tien: task.priority || "",
          han: task.due_date ?? null,
        })),
      );
      // The counts by status come from the uncut columns, so they add up to `tong_chua_xong` even
      // when `viec` is shortened. An empty column stays in as 0.
      return read(`${all.length} việc chưa xong`, {
        ...today(environment),
        tong_chua_xong: all.length,
        theo_trang_thai: Object.fromEntries(
          columns.map(({ status, list }) => [status, list.length]),
        ),
        ghi_chu:
          "Danh sách này CHỈ có việc chưa xong. Máy chủ không gửi việc đã xong hay đã huỷ về đây, nên công cụ này KHÔNG đếm được chúng — nếu người dùng hỏi đã hoàn thành bao nhiêu việc thì nói thẳng là không đọc được từ đây, đừng trả lời 0. So `han` với `hom_nay` để biết việc nào quá hạn hay sắp tới hạn.",
        viec: all.slice(0, LIST_CAP),
      });
    }),
};

const checkIn: AssistantTool = {
  name: "rilla_diem_danh_hom_nay",
  label: "Đọc điểm danh hôm nay",
  description:
    'Trạng thái điểm danh HÔM NAY của chính người dùng: ca, các lần chấm vào/ra, số phút đã làm, số phút đi muộn. Dùng cho "hôm nay tôi vào lúc mấy giờ", "tôi có đi muộn không", "tôi làm được bao lâu rồi".',
  properties: {},
  run: (_args, environment) =>
    ask(environment, { method: "rilla.api.checkin.today" }, data => {
      const day = recordOf(data);
      const minutes = Number(day.worked_minutes ?? 0);
      // Hours and minutes are both rounded down: 125.5 minutes give 2 hours and 5 minutes, written
      // "2h05". The padding keeps that from reading "2h5".
      const worked = `${Math.floor(minutes / 60)}h${String(Math.floor(minutes % 60)).padStart(2, "0")}`;
      return read(`${day.status || "—"}, đã làm ${worked}`, {
        ...today(environment),
        ngay: day.date ?? null,
        trang_thai: day.status ?? null,
        so_phut_da_lam: minutes,
        so_phut_di_muon: day.late_minutes ?? 0,
        cac_lan_cham: Array.isArray(day.logs) ? day.logs.slice(0, LIST_CAP) : [],
      });
    }),
};

const messages: AssistantTool = {
  name: "rilla_doc_tin_nhan",
  label: "Đọc tin nhắn trong Fennik",
  description:
    'Tin nhắn gần đây trong MỘT kênh Fennik mà người dùng có quyền đọc. Kênh toàn tổ chức thì để kenh="Organization"; kênh của một nhóm thì kenh="Group" kèm tên nhóm lấy từ rilla_ho_so_toi.',
  properties: {
    kenh: { type: "string", enum: ["Organization", "Group"], description: "Loại kênh." },
    nhom: { type: "string", description: 'Tên nhóm — BẮT BUỘC khi kenh="Group".' },
  },
  required: ["kenh"],
  async run(args, environment) {
    // Anything but the exact text "Group" falls back to the channel of the whole organisation.
    const kenh = args.kenh === "Group" ? "Group" : "Organization";
    // A group name sent along with the organisation's channel is dropped, so the request never
    // mixes the two. For a group channel an empty name becomes null and is refused below.
    const nhom = (kenh === "Group" && givenText(args.nhom)) || null;
    // Refused before any request is made. The reason names the tool that lists the groups, so the
    // model can fetch a name and call again.
    if (kenh === "Group" && !nhom) {
      return failed(
        "Thiếu tên nhóm",
        'Kênh "Group" bắt buộc phải có tên nhóm. Gọi rilla_ho_so_toi để lấy danh sách nhóm.',
      );
    }
    const call = {
      method: "rilla.api.messages.list_messages",
      args: { channel_type: kenh, group: nhom },
    };
    return ask(environment, call, data => {
      // `tong` is the number of messages in this reply, not in the channel.
      const list = recordsOf(data);
      return read(`${list.length} tin trong ${nhom ?? "toàn tổ chức"}`, {
        kenh,
        nhom,
        tong: list.length,
        tin: list.slice(0, LIST_CAP).map(message => ({
          nguoi_gui: message.owner || "",
          luc: message.creation || "",
          noi_dung: clipText(message.content),
        })),
      });
    });
  },
};

/** The user's own things on the notes site. All of them only read. */
export const notesTools = [profile, notes, tasks, checkIn, messages];
