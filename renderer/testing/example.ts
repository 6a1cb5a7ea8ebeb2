/*
 * Answers the bridge calls of the renderer from memory, so that its pages can run without the
 * application. Each call of exampleBridge makes its own session, appearance and tabs, which the
 * handlers read and replace in one closure. Opening, activating, closing and reloading tabs all
 * end in show, which stores the new list and announces it. Files and library come from one table
 * of example documents, and a chat message is answered as a stream of events that ends with
 * "done".
 */
import type {
  AppearanceState,
  DocTabInfo,
  DocumentKind,
  LibraryEntry,
  PublicSession,
  RecentFile,
} from "../../bridge/records/index.ts";
import { signedOut } from "../../bridge/signed-out.ts";
import { type TestBridge, testBridge } from "./bridge.ts";

/**
 * The session that signIn and the demo account are spread from, so a field changed here shows up
 * after each kind of sign-in.
 */
export const teacher: PublicSession = {
  loggedIn: true,
  siteUrl: "https://account.example",
  user: "nhung.nth",
  fullName: "Nguyễn Thị Hồng Nhung",
  email: "nhung.nth@hoasen.example",
  school: "THCS Hoa Sen",
  mode: "org",
  roleLabel: "Giáo viên · THCS Hoa Sen",
  loai: "to_chuc",
  kind: "korvo-session",
};

/**
 * Has no slash at its end; whoever builds a path adds it.
 */
const folder = "/home/nhung/Documents/Dunmo";
/**
 * In milliseconds, to match Date.now(). An age of 0.3 becomes 1,080,000 ms, which is 18 minutes
 * ago.
 */
const hour = 3_600_000;

/** Name, kind, hours since it was opened, size, folder below the library's top. */
const files: [string, DocumentKind, number, number, string][] = [
  ["Kế hoạch bài dạy tuần 18.docx", "docs", 0.3, 48_200, "Giáo án"],
  ["Sổ điểm lớp 8A2 học kỳ I.xlsx", "sheets", 2, 1_258_000, ""],
  ["Hệ thức Vi-ét.pptx", "slides", 5, 3_480_000, "Trình chiếu"],
  ["Đề cương ôn tập chương III.pdf", "pdf", 26, 912_000, "Giáo án"],
  ["Biên bản họp tổ Toán.md", "markdown", 30, 860, "Tổ chuyên môn"],
  ["Mô hình tim người.tv3d", "threed", 75, 22_100_000, ""],
  [
    "Danh sách học sinh tham gia hội thi giải toán trên máy tính cầm tay cấp quận năm học 2026–2027.xlsx",
    "sheets",
    100,
    88_000,
    "",
  ],
  ["Thư mời phụ huynh.docx", "docs", 190, 31_000, ""],
];

/**
 * Used only for a tab opened without a path. The Record type makes the compiler ask for a title
 * when a kind is added.
 */
const titles: Record<DocumentKind, string> = {
  docs: "Văn bản mới",
  sheets: "Bảng tính mới",
  slides: "Trình chiếu mới",
  pdf: "PDF mới",
  markdown: "Ghi chú mới",
  threed: "Zunda mới",
};

/** What an answer can hold beside its text. */
const answerParts: [string, unknown][] = [
  ["citation", { n: 1, entity: "e1", title: "Kế hoạch năm học", scope: "org", page: 3 }],
  ["table", { title: "Điểm trung bình", columns: ["Lớp", "Toán"], rows: [["8A1", "8,2"]] }],
  [
    "chart",
    {
      type: "bar",
      title: "Sĩ số có mặt",
      labels: ["Thứ Hai", "Thứ Ba"],
      datasets: [
        { label: "8A1", data: [38, 40] },
        { label: "8A2", data: [41, 39] },
      ],
    },
  ],
];

/** A main process with a teacher signed in, her documents and a tab for each one she opens. */
export function exampleBridge(session: PublicSession = teacher): TestBridge {
  // Read once, so that the recent entry and the library entry of one file bear the same time.
  const now = Date.now();
  let auth = session;
  let appearance: AppearanceState = { cheDo: "light", hien: "light", avatar: null };
  let tabs: DocTabInfo[] = [
    { id: "home", kind: "home", title: "Tavri", active: true, closable: false },
  ];
  // Only counts up. Closing a tab does not give its number back, so an id such as "t2" never comes
  // to mean another tab.
  let lastTab = 0;

  const recent: RecentFile[] = files.map(([name, kind, age]) => ({
    path: `${folder}/${name}`,
    kind,
    at: now - age * hour,
    name,
  }));
  // For a file at the top of the library, below is "" and the inner template is left out, which
  // gives folder/name. With "Giáo án" it gives folder/Giáo án/name, without a doubled slash in
  // either case.
  const library: LibraryEntry[] = files.map(([name, kind, age, size, below]) => ({
    path: `${folder}/${below && `${below}/`}${name}`,
    name,
    kind,
    size,
    at: now - age * hour,
    folder: below,
  }));

  // Signs in the same teacher whatever name was typed; only the mode is taken from the form. The
  // const assertion keeps status a literal, which the union of answers needs.
  const signIn = (mode: PublicSession["mode"]) => {
    auth = { ...teacher, mode };
    return { status: "ok", auth } as const;
  };
  // The list is stored before the event goes out, so a listener that asks for doctabs:list at once
  // gets the new one. bridge is declared further down, which works because show first runs after
  // testBridge has returned.
  const show = (next: DocTabInfo[]) => {
    tabs = next;
    bridge.emit("doctabs:changed", tabs);
  };
  // Exactly the tab with this id becomes active. An id that no tab has leaves them all inactive.
  const activate = (id: string) => show(tabs.map(tab => ({ ...tab, active: tab.id === id })));
  // A path that is already open brings its tab to the front. Without a path each call makes a new
  // tab. The id of the tab is returned in both cases.
  const open = (kind: DocumentKind = "docs", filePath?: string) => {
    // The check of filePath matters: the home tab has none, so comparing undefined with undefined
    // would take it for the wanted document.
    const known = tabs.find(tab => filePath && tab.filePath === filePath);
    const id = known?.id ?? `t${++lastTab}`;
    if (!known) {
      const title = filePath?.split("/").at(-1) ?? titles[kind];
      const tab = { id, kind, title, filePath, active: false, closable: true } as const;
      // Assigned without show, because activate follows at once and announces the new tab and its
      // active state in a single event.
      tabs = [...tabs, kind === "markdown" ? tab : { ...tab, hasAgent: true }];
    }
    activate(id);
    return id;
  };

  const bridge = testBridge({
    "auth:status": () => auth,
    "auth:me": () => (auth.loggedIn ? auth : null),
    "auth:login": ({ username, password, mode }) => {
      // The words typed choose the outcome: the password "sai" is refused, the name "mfa" asks for
      // a second step, and anything else signs in. The password is looked at first, so "mfa" with
      // "sai" is still refused.
      if (password === "sai") {
        const message = "Tên đăng nhập hoặc mật khẩu không đúng.";
        return { status: "error", code: "bad_credentials", message };
      }
      return username === "mfa" ? { status: "mfa", challenge: "c1" } : signIn(mode);
    },
    "auth:loginMfa": ({ mode }) => signIn(mode),
    "auth:register": ({ email }) => ({ status: "sent", email, hanGiay: 300 }),
    "auth:registerVerify": ({ mode }) => signIn(mode),
    "auth:forgot": () => ({ status: "ok" }),
    "auth:resetPassword": () => ({ status: "ok", message: "Đã đặt lại mật khẩu." }),
    "auth:changePassword": () => ({ status: "ok" }),
    "auth:emailStart": () => ({ status: "ok" }),
    "auth:emailVerify": () => ({ status: "ok" }),
    "auth:mintKey": () => ({ status: "ok", prefix: "0a1b2c3d", soDuVnd: 0 }),
    "auth:demo": () => {
      // loggedIn stays true from teacher, so auth:me answers with the demo account too.
      auth = { ...teacher, kind: "demo", email: null, school: null, mode: "personal" };
      return auth;
    },
    "auth:logout": () => {
      auth = signedOut;
      return auth;
    },

    "giao-dien:doc": () => appearance,
    "giao-dien:dat": cheDo => {
      // "system" is shown as light, so a test looks the same whatever theme the machine has.
      appearance = { ...appearance, cheDo, hien: cheDo === "dark" ? "dark" : "light" };
      return appearance;
    },
    "giao-dien:avatar": () => null,
    "giao-dien:chon-avatar": () => null,
    "giao-dien:cap-nhat": () => ({ trangThai: "moi-nhat", phienBan: "2.3.16" }),
    "giao-dien:trang-cap-nhat": () => ({ trang: "an" }),

    "cache:read": () => null,
    "cache:write": () => {},
    "open:external": () => ({ ok: true }),
    "site:partition": () => null,
    "notify:toast": () => {},
    "window:minimize": () => {},
    "window:maximize": () => {},
    "window:close": () => {},
    "deeplink:pending": () => null,
    "files:pending-telvo": () => false,
    "files:pending-zunda": () => false,
    "parlo:mo": () => ({ ok: true }),

    "doctabs:list": () => tabs,
    "doctabs:open": open,
    "doctabs:moi": (kind, name) => open(kind, name && `${folder}/${name}`),
    "doctabs:activate": activate,
    "doctabs:close": id => {
      // The place is looked up before the tab is taken out, since its neighbour is found by it
      // afterwards. An unknown id gives -1, and then no other tab is activated.
      const at = tabs.findIndex(tab => tab.id === id);
      const wasActive = tabs[at]?.active;
      show(tabs.filter(tab => tab.id !== id));
      // tabs is already the shortened list, so tabs[at] is the former right neighbour. Closing t2
      // in [home, t1, t2, t3] activates t3; closing t3 at the end finds nothing at 3 and takes t2
      // at 2.
      if (wasActive) activate((tabs[at] ?? tabs[at - 1])?.id ?? "home");
      return true;
    },
    "doctabs:reload": id => {
      show(tabs.map(tab => (tab.id === id ? { ...tab, dead: undefined } : tab)));
      return true;
    },
    "doctabs:ask": () => null,
    "doctabs:cancel": () => false,
    "recent:list": () => recent,
    "library:personal": () => library,
    "sheets:sidecar-missing": () => false,
    "templates:list": kind =>
      kind === "docs"
        ? [
            { path: "/templates/docs/a.docx", name: "Kế hoạch bài dạy", kind, builtin: true },
            { path: `${folder}/Mẫu/b.docx`, name: "Biên bản họp", kind, builtin: false },
          ]
        : [],
    "templates:new": (kind, path) => open(kind, `${folder}/${path.split("/").at(-1)}`),

    "drive:chon-tep": () => [
      { ten: "Đề kiểm tra 15 phút.docx", soByte: 20_480, duongDan: `${folder}/a.docx` },
    ],
    "drive:tai-len": () => ({ ok: true, giaTri: null }),

    "chu-de:dang-mo": () => null,
    "chu-de:danh-sach": () => [],
    "chu-de:tin-cu": () => [],
    "chu-de:tin-chu-de": () => [],
    "pirro:cancel": () => {},
    "pirro:feedback": () => ({ ok: true }),
    "pirro:chat": async ({ requestId, body }) => {
      // The mark [1] belongs to the citation in answerParts whose n is 1; change both together.
      const text = `Cô hỏi: “${body.message}”. Đây là câu trả lời mẫu, không có mô hình nào phía sau [1]. `;
      bridge.emit("pirro:event", { requestId, event: "status", data: { text: "Đang đọc…" } });
      // Splitting behind each space leaves the space on the word before it: "a b " gives "a " and
      // "b ". The deltas joined together are therefore the exact text.
      for (const word of text.split(/(?<= )/)) {
        // The pause lets the page draw between words, so the answer is seen to grow; 50 words take
        // at least a second.
        await new Promise(next => setTimeout(next, 20));
        bridge.emit("pirro:event", { requestId, event: "delta", data: { text: word } });
      }
      for (const [event, data] of answerParts)
        bridge.emit("pirro:event", { requestId, event, data });
      // Sent last, after the text and its parts. The message id is derived from the request, so
      // different requests get different ids.
      const done = { message_id: `m_${requestId}`, conversation_id: "luong_chinh", title: "Ví dụ" };
      bridge.emit("pirro:event", { requestId, event: "done", data: done });
      return { broken: false };
    },
  });
  return bridge;
}
