// @vitest-environment jsdom
import { act, type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import type { NotesStatus, ServiceReply } from "../../../bridge/records/work.ts";
import { useAppStore } from "../../store/index.ts";
import type { Answers } from "../../testing/bridge.ts";
import { showPane } from "../testing.tsx";
import RillaPane from "./index.tsx";

/**
 * The user has to be the owner in the rows below, since a post counts as arrived only when its
 * owner is the current user.
 */
const joined: NotesStatus = {
  connected: true,
  siteUrl: "",
  siteName: "",
  user: "lan",
  nguon: "phien-korvo",
};
/**
 * Its one title is how the tests see that the tasks were read. It is also the answer once a queue
 * of replies has run out.
 */
const board: ServiceReply = {
  ok: true,
  data: { Todo: [{ name: "t", title: "Ra đề", status: "Todo" }] },
};
/**
 * The status matters as much as the text: 401 leads to joining again, and 404 on a note means that
 * it is gone, while the default 500 means neither. `as const` keeps `ok` the literal false.
 */
const refusal = (error: string, status = 500) => ({ ok: false, error, status }) as const;

/** A site whose methods answer an empty list, unless `methods` says otherwise. */
function showRilla(
  methods: Record<string, () => ServiceReply | Promise<ServiceReply>>,
  more: Answers = {},
) {
  // Names are looked up without "rilla.api.", so "tasks.board" is enough, while those outside it,
  // such as "frappe.client.insert", are given whole. `more` comes last and can replace either
  // answer above it.
  return showPane(<RillaPane />, {
    "rilla:status": () => joined,
    "rilla:call": ({ method }) =>
      methods[method.replace("rilla.api.", "")]?.() ?? { ok: true, data: [] },
    ...more,
  });
}

test("a site without leave still loads, over a password's connection when joining fails", async () => {
  const { text } = await showRilla(
    { "tasks.board": () => board, "leave.types": () => refusal("Không có") },
    {
      "rilla:status": () => ({ ...joined, nguon: "mat-khau" }),
      "rilla:vao-bang-phien": () => refusal("Không vào"),
    },
  );
  // The tasks are there although both the types of leave and the joining were refused.
  expect(text()).toContain("Ra đề");
  // The lookahead spares "Không có việc", which the pane may say for itself, and still catches the
  // refusal.
  expect(text()).not.toMatch(/Không có(?! việc)|Không vào/);
});

test("a key that the site no longer takes is replaced, and a failed load is not shown as empty", async () => {
  // One reply for each reading of the board: the 401 leads to joining and a second reading, that
  // one fails for good, and the third comes with the press on "Thử lại".
  const replies = [refusal("Hết hạn", 401), refusal("Máy chủ bận"), board];
  const { text, press, bridge } = await showRilla(
    { "tasks.board": () => replies.shift() ?? board },
    { "rilla:vao-bang-phien": () => joined },
  );
  // The second refusal has status 500 and must not lead to joining once more.
  expect(bridge.calls("rilla:vao-bang-phien")).toHaveLength(1);
  // The `$` wants the button to be the last text, so no word about an empty list may follow the
  // failure.
  expect(text()).toMatch(/Máy chủ bậnThử lại$/);
  await press("Thử lại");
  expect(text()).toContain("Ra đề");
});

test("a refusal goes with its tab; a load that failed after a write stays until it is tried again", async () => {
  // The first quick note is refused and the second is taken, which gives one failure of a write
  // and one of a load.
  const inserts: ServiceReply[] = [refusal("Không được"), { ok: true, data: {} }];
  // The pane opens with a good board; the next reading fails, and those after it get `board`
  // again.
  const boards = [board, refusal("Máy chủ bận")];
  const { text, press } = await showRilla({
    "frappe.client.insert": () => inserts.shift() ?? board,
    "tasks.board": () => boards.shift() ?? board,
  });
  await press("Ghi chú nhanh");
  expect(text()).toContain("Không được");
  await press("Việc");
  expect(text()).not.toContain("Không được");
  // The second write is made from the overview, yet its failed load has to be seen on the tasks'
  // tab.
  await press("Tổng quan");
  await press("Ghi chú nhanh");
  await press("Việc");
  expect(text()).toContain("Máy chủ bận");
  await press("Thử lại");
  expect(text()).not.toContain("Máy chủ bận");
});

test("messages stay while they are read again, and one that fails to go stays typed", async ({
  onTestFinished,
}) => {
  // Has to come before the pane is shown, or its timers would be real ones that the test cannot
  // move forward. The real clock is put back also when an expectation fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Newest first, as the site lists them; the pane is expected to show them the other way round.
  const rows = ["hai", "một"].map(content => ({ name: content, content }));
  const list = vi.fn(async (): Promise<ServiceReply> => ({ ok: true, data: rows }));
  const { text, press, type } = await showRilla({
    "messages.list_messages": list,
    "messages.send": () => refusal("Mất mạng"),
  });
  await press("Nhắn tin");
  // Forgets the readings made so far, then lets the next one hang. Whatever is on the screen from
  // here on comes from the earlier answer.
  list.mockClear().mockReturnValue(new Promise(() => {}));
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  // Twenty seconds bring exactly one new reading.
  expect(list).toHaveBeenCalledOnce();
  expect(text()).toMatch(/một.*hai/);
  await type("input", "ba");
  await press("Gửi");
  // The reason is shown and the field still holds the message, ready to be sent again.
  expect([text().includes("Mất mạng"), document.querySelector("input")?.value]).toEqual([
    true,
    "ba",
  ]);
  // Leaving the tab takes the field off the screen, so its text must be kept outside of it.
  await press("Việc");
  await press("Nhắn tin");
  expect(document.querySelector("input")?.value).toBe("ba");
});

test("a message is not sent again with the key of somebody else", async () => {
  // Refuses each time, so a second attempt after joining would show up as a second call.
  const send = vi.fn(() => refusal("Hết hạn", 401));
  const { press, type } = await showRilla(
    { "messages.send": send },
    { "rilla:vao-bang-phien": () => ({ ...joined, user: "minh" }) },
  );
  await press("Nhắn tin");
  await type("input", "ba");
  await press("Gửi");
  // Joining gave a key of another user. Sending again with it would post the message under the
  // wrong name.
  expect(send).toHaveBeenCalledOnce();
});

test("a message whose answer was lost is not sent twice", async () => {
  // What the site holds. The list is answered with a copy, so that a later push does not change an
  // answer already given.
  const rows: object[] = [];
  const { text, press, type } = await showRilla({
    "me.me": () => ({ ok: true, data: { user: "lan" } }),
    "messages.list_messages": () => ({ ok: true, data: [...rows] }),
    "messages.send": () => {
      // Stored first and refused afterwards: the message is on the site, and only the answer is
      // lost. Owner and content must both match for the pane to recognise it.
      rows.push({ name: "m", owner: "lan", content: "ba" });
      return refusal("Mất mạng");
    },
  });
  await press("Nhắn tin");
  await type("input", "ba");
  await press("Gửi");
  // Found in the list, the message counts as sent: no failure is shown and the field is empty.
  expect([text().includes("Mất mạng"), document.querySelector("input")?.value]).toEqual([
    false,
    "",
  ]);
});

// Each row has the buttons that lead to the form, then two rounds of typing with a submit after
// each. Emptying the field in the first row makes the second "ba" a new message and not another
// try; the second row leaves the title as it was and changes only the text.
test.each<[string, string[], writes: [selector: string, text: string][][]]>([
  [
    "the same message after its field was emptied",
    ["Nhắn tin"],
    [
      [["input", "ba"]],
      [
        ["input", ""],
        ["input", "ba"],
      ],
    ],
  ],
  [
    "another topic under the same title",
    ["Diễn đàn", "Tạo đề tài"],
    [
      [
        ["input", "Họp"],
        ["textarea", "ba"],
      ],
      [["textarea", "bốn"]],
    ],
  ],
])("%s is sent, though the first has arrived without an answer", async (_, way, writes) => {
  // While `isCut` holds, the list is refused as well, so the pane cannot find out that the first
  // one has arrived.
  let [sent, isCut] = [0, false];
  const send = () => {
    sent++;
    // Only the first sending is cut; a second one is answered.
    isCut = sent === 1;
    return isCut ? refusal("Mất mạng") : { ok: true as const, data: {} };
  };
  const list = () => {
    // Has the fields of a message and of a topic, so that one list serves both rows.
    const row = { owner: "lan", content: "ba", title: "Họp" };
    // One row for each sending: after the first, the list has a single entry that looks like what
    // was sent then.
    const data = Array.from({ length: sent }, (_, at) => ({ name: `${at}`, ...row }));
    return isCut ? refusal("Mất mạng") : { ok: true as const, data };
  };
  const { press, type } = await showRilla({
    "me.me": () => ({ ok: true, data: { user: "lan" } }),
    ...{ "messages.list_messages": list, "messages.send": send },
    ...{ "forum.list_topics": list, "forum.create_topic": send },
  });
  for (const name of way) await press(name);
  for (const fields of writes) {
    for (const [selector, text] of fields) await type(selector, text);
    // The forms have different words on their buttons, so the button is found by its type.
    await act(async () => document.querySelector<HTMLButtonElement>("[type=submit]")?.click());
    // From the second round on the list can be read and shows the first one, which must not be
    // taken for the second.
    isCut = false;
  }
  // One would mean that the second was mistaken for the first.
  expect(sent).toBe(2);
});

test.each([
  ["has arrived without an answer does not wait to be sent again", true, ""],
  ["has not arrived waits, also when an older one is like it", false, "Sốt"],
])("a request for leave that %s", async (_, arrives, left) => {
  const asked = { leave_type: "Nghỉ ốm", from_date: "2030-01-02", to_date: "2030-01-02" };
  // In the second case an equal request is there from the start. It was known before the sending,
  // so it proves nothing about the new one.
  const listed: object[] = arrives ? [] : [{ name: "old", ...asked, description: "Sốt" }];
  const { press, type, text } = await showRilla({
    "leave.types": () => ({ ok: true, data: [{ name: "Nghỉ ốm" }] }),
    "leave.my_applications": () => ({ ok: true, data: [...listed] }),
    "leave.apply": () => {
      // Listed before the refusal is returned, as when only the answer is lost.
      if (arrives) listed.push({ name: "l", ...asked, description: "Sốt" });
      return refusal("Mất mạng");
    },
  });
  const reason = () => document.querySelector("textarea")?.value;
  await press("Điểm danh");
  // The first and the last field of the form hold the two dates.
  for (const place of ["first", "last"])
    await type(`.field:${place}-child [type=date]`, "2030-01-02");
  await type("textarea", "Sốt");
  expect(reason()).toBe("Sốt");
  await press("Gửi đơn");
  // The day is listed in both cases, from the new request or the old one. Only the reason tells
  // them apart: emptied when the request has arrived, kept when it still waits.
  expect([text().includes("02/01/2030"), reason()]).toEqual([true, left]);
});

test("whoever presses too often to begin a shift does not end it", async () => {
  const coords = { latitude: 21, longitude: 105.8, accuracy: 9 };
  // Answers at once with a fixed place; without `geolocation`, `readPosition` fails and no shift
  // could begin.
  vi.stubGlobal("navigator", {
    geolocation: { getCurrentPosition: (found: (at: object) => void) => found({ coords }) },
  });
  // Changes only through `punch`, so the pane offers to end the shift because the site says that
  // it runs.
  let status = "not_in";
  const punch = vi.fn((): ServiceReply => {
    status = "working";
    return { ok: true, data: {} };
  });
  const { press, text } = await showRilla({
    "checkin.today": () => ({ ok: true, data: { status } }),
    "checkin.log": punch,
  });
  await press("Vào ca");
  await press("Ra ca");
  // The second press asks first and sends nothing: still one call, and the question is on the
  // screen.
  expect([punch.mock.calls.length, text()?.includes("vừa vào ca")]).toEqual([1, true]);
  await press("Huỷ");
  // The other tab has its own button for the shift, which must ask just the same.
  await press("Điểm danh");
  await press("Ra ca");
  expect([punch.mock.calls.length, text()?.includes("vừa vào ca")]).toEqual([1, true]);
});

test("a pane that stays open counts the shift's minutes, and shows the next day's", async ({
  onTestFinished,
}) => {
  // Months count from 0, so this is 27 December at 17:00 local time. The answer below depends on
  // this clock: working on the 27th, not begun on any other day.
  vi.useFakeTimers({ now: new Date(2026, 11, 27, 17) });
  onTestFinished(() => void vi.useRealTimers());
  const { text } = await showRilla({
    "checkin.today": () => ({
      ok: true,
      data: { status: new Date().getDate() === 27 ? "working" : "not_in" },
    }),
  });
  expect(text()).toContain("0h 0m");
  // Ninety minutes after the opening, with no action by the user: 0h 0m becomes 1h 30m.
  await act(() => vi.advanceTimersByTimeAsync(90 * 60_000));
  expect(text()).toContain("1h 30m");
  // Moves the clock from 18:30 to 7:00 the next day without running a timer. The minute that
  // follows lets the pane notice the new day and read it.
  vi.setSystemTime(new Date(2026, 11, 28, 7));
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect(text()).toContain("Chưa vào ca");
});

test("a task may be let go as soon as it is over a column", async () => {
  const { press } = await showRilla({});
  await press("Việc");
  // A browser lets a thing be dropped only where the drag event was cancelled. The event must be
  // `cancelable` for `defaultPrevented` to turn true, and must bubble to reach React's listener at
  // the root.
  const event = new Event("dragenter", { bubbles: true, cancelable: true });
  act(() => void document.querySelector(".rilla-column")?.dispatchEvent(event));
  expect(event.defaultPrevented).toBe(true);
});

test("a note keeps what was typed: during a save, after a failed reload, and when its editor is left", async () => {
  // Held back until the test resolves it, which leaves time to type while the save is under way.
  const saving = Promise.withResolvers<ServiceReply>();
  const note = { ok: true, data: [{ name: "n", title: "Họp", content: "cũ" }] } as const;
  const none = { ok: true, data: [] } as const;
  // A load searches twice, for current and for archived notes, so the first two answers are one
  // full load. The third makes the reload after the save fail.
  const searches: ServiceReply[] = [note, none, refusal("Máy chủ bận")];
  const { text, press, type, bridge, leave } = await showRilla({
    "notes.search": () => searches.shift() ?? note,
    "frappe.client.get": () => ({ ok: true, data: note.data[0] }),
    "notes.save": () => saving.promise,
  });
  // Titles of the saves in the order in which they were sent; other calls add nothing.
  const sent = () =>
    bridge.calls("rilla:call").flatMap(([call]) => {
      const { method, args } = call as { method: string; args?: { title?: string } };
      return method === "rilla.api.notes.save" ? args?.title : [];
    });
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("[type=datetime-local]", "2027-01-05T08:30");
  expect(text()).toContain("Thứ Ba, 5 tháng 1, 2027");
  await type("dialog input", "Họp tổ");
  await press("Lưu");
  // Typed while the first save is still unanswered.
  await type("dialog input", "Họp tổ Toán");
  await act(async () => saving.resolve({ ok: true, data: {} }));
  // The answer to the save must not put the older title back in the field.
  expect(document.querySelector("dialog input")).toHaveProperty("value", "Họp tổ Toán");
  // The list shows the saved title beside the old content, although reading it again has failed.
  expect(text()).toContain("Họp tổcũ");
  // Nobody pressed "Lưu" for the last title, so leaving has to send it. That goes on after the
  // pane is gone, hence the polling.
  leave();
  await expect.poll(sent).toEqual(["Họp tổ", "Họp tổ Toán"]);
});

test("a note that was changed elsewhere meanwhile keeps both changes, in two notes when they are to one text", async () => {
  // Changed by the test to play somebody else's edit. Answers are copies, so the pane keeps the
  // state that it once read.
  const site = { name: "n", title: "Họp", content: "cũ", pinned: 0 };
  // Turned at each search, so the first of a pair answers with the note and the second, for the
  // archive, with nothing.
  let isArchived = true;
  const { text, press, type, bridge } = await showRilla({
    "notes.search": () => {
      isArchived = !isArchived;
      return { ok: true, data: isArchived ? [] : [{ ...site }] };
    },
    "frappe.client.get": () => ({ ok: true, data: { ...site } }),
  });
  const sent = () =>
    bridge.calls("rilla:call").flatMap(([call]) => {
      const { method, args } = call as { method: string; args: { doc?: object } };
      return /save|insert/.test(method) ? (args.doc ?? args) : [];
    });
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("dialog input", "Họp tổ");
  // The text is changed elsewhere and the title here. Different fields can be joined, so one save
  // carries both.
  site.content = "phòng 204";
  await press("Lưu");
  expect(sent()).toMatchObject([{ title: "Họp tổ", content: "phòng 204" }]);
  // This site does not take over what is saved, so the note is still listed under its first title.
  await press("Họp");
  await type("dialog input", "Họp tổ Toán");
  // Now both sides have changed the title. One write keeps the title from elsewhere, and a second
  // one carries the title typed here.
  site.title = "Họp trường";
  await press("Lưu");
  expect(sent().slice(1)).toMatchObject([{ title: "Họp trường" }, { title: "Họp tổ Toán" }]);
  expect(text()).toContain("cũng vừa được sửa ở nơi khác");
});

test.each([
  ["is written on", "Họp tổ Toán", false],
  ["is written on at the next start", "Họp tổ Toán", true],
  ["goes back to what it was", "Họp", false],
])(
  "a note that %s after its answer was lost is saved so, and is no other's",
  async (_, title, restarts) => {
    const site = { name: "n", title: "Họp" };
    // Must stay uncalled: an insert would mean that the pane took its own lost save for another's
    // change and made a second note.
    const insert = vi.fn(() => board);
    let isCut = true;
    // Outlives the pane, so that a second one finds what the first has left. It is copied in and
    // out, as a real file would be.
    let file: unknown = null;
    const show = () =>
      showPane(
        <SignedIn>
          <RillaPane />
        </SignedIn>,
        {
          "rilla:status": () => joined,
          "unsent:read": () => structuredClone(file),
          "unsent:write": work => {
            file = structuredClone(work);
          },
          "rilla:call": ({ method, args }) => {
            if (method.endsWith("insert")) return insert();
            if (method.endsWith("get")) return { ok: true, data: { ...site } };
            if (method.endsWith("notes.search"))
              return { ok: true, data: args?.archived ? [] : [{ ...site }] };
            if (!method.endsWith("notes.save")) return { ok: true, data: [] };
            // Taken over even when the answer is cut, so the site has the new title while the pane
            // has seen a failure.
            site.title = String(args?.title);
            return isCut ? refusal("Mất mạng") : { ok: true, data: {} };
          },
        },
      );
    let shown = await show();
    await openNote(shown);
    await shown.type("dialog input", "Họp tổ");
    await shown.press("Lưu");
    if (restarts) {
      // The work must have reached the file before the next pane starts, and that pane must have
      // read it before the note is opened.
      await shown.leave();
      await act(() => expect.poll(() => JSON.stringify(file)).toContain("Họp tổ"));
      shown = await show();
      await expect.poll(shown.text).toContain("Họp tổ");
      await openNote(shown);
    }
    isCut = false;
    await shown.type("dialog input", title);
    await shown.press("Lưu");
    // In the last case the title equals the one first read, yet it has to be sent, because the
    // site holds "Họp tổ" by then.
    expect([site.title, insert.mock.calls]).toEqual([title, []]);
  },
);

test("a note that was deleted elsewhere becomes a new one when words were added here, with its list", async () => {
  const note = { name: "n", title: "Họp", checklist: [{ text: "In bảng điểm", done: 0 }] };
  let site = [note];
  const insert = vi.fn((): ServiceReply => {
    // The new note starts without its list, so the list can only get there by a save to "m"
    // afterwards.
    site = [{ name: "m", title: "Họp tổ", checklist: [] }];
    return { ok: true, data: { name: "m" } };
  });
  // Only the first save fails, which is the one that follows the insert.
  const saves = [refusal("Mất mạng")];
  const { press, type, bridge } = await showRilla({
    "notes.search": () => ({ ok: true, data: [...site] }),
    "frappe.client.get": () =>
      site[0] ? { ok: true, data: site[0] } : refusal("Không tìm thấy", 404),
    "notes.save": () => saves.pop() ?? { ok: true, data: {} },
    "frappe.client.insert": insert,
  });
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("dialog input", "Họp tổ");
  // Deleted elsewhere while the editor is open; asking for the note now gives 404.
  site = [];
  await press("Lưu");
  // The first press made the note and failed on its save. This one must go on with "m" and not
  // insert another.
  await press("Lưu");
  expect(insert).toHaveBeenCalledOnce();
  expect(bridge.calls("rilla:call").flat()).toContainEqual(
    expect.objectContaining({
      method: "rilla.api.notes.save",
      args: expect.objectContaining({ name: "m", checklist: note.checklist }),
    }),
  );
  expect(document.querySelector("dialog")).toBeNull();
});

test.each([
  ["is not listed", { ok: true, data: { name: "n", title: "Họp" } } as const, ["Họp tổ"]],
  ["cannot be asked for", refusal("Máy chủ bận"), []],
])("a note that %s is not taken for deleted", async (_, found, saved) => {
  // Listed once and never again, so only the answer of "frappe.client.get" can tell whether the
  // note still exists.
  const searches: ServiceReply[] = [{ ok: true, data: [{ name: "n", title: "Họp" }] }];
  const { press, type, bridge } = await showRilla({
    "notes.search": () => searches.shift() ?? { ok: true, data: [] },
    "frappe.client.get": () => found,
  });
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("dialog input", "Họp tổ");
  await press("Lưu");
  const sent = bridge.calls("rilla:call").flat() as { method: string; args: { title?: string } }[];
  const written = sent.filter(({ method }) => /save|insert/.test(method));
  // A note that is found gets an ordinary save. When it is unknown whether it exists, nothing is
  // written, neither a save nor a new note.
  expect(written.map(({ args }) => args.title)).toEqual(saved);
});

/**
 * What the list tells of the note beyond its title; a save that left these out or emptied them
 * would lose them.
 */
const listed = {
  checklist: [{ text: "In bảng điểm", done: 0 }],
  reminder_at: "2027-01-04 07:00:00",
  tags: ["tổ"],
};
// The reply for the whole record, then the fields in which the save should differ from `listed`.
// Missing fields, or a string where a list belongs, change nothing, while an empty list is a real
// change and is kept.
test.each<[string, ServiceReply, Partial<typeof listed>]>([
  ["leaves fields out", { ok: true, data: { name: "n", title: "Họp" } }, {}],
  [
    "writes fields otherwise",
    { ok: true, data: { checklist: '["…"]', reminder_at: 1798700400, tags: "tổ" } },
    {},
  ],
  ["has lost its list meanwhile", { ok: true, data: { checklist: [] } }, { checklist: [] }],
  ["is not told", refusal("Không được phép", 403), {}],
  ["is not told by this method", refusal("Not whitelisted", 417), {}],
])("a save keeps what a note has whose whole record %s", async (_, found, changed) => {
  const searches: ServiceReply[] = [{ ok: true, data: [{ name: "n", title: "Họp", ...listed }] }];
  const { press, type, bridge } = await showRilla(
    {
      "notes.search": () => searches.shift() ?? { ok: true, data: [] },
      "frappe.client.get": () => found,
    },
    { "rilla:vao-bang-phien": () => joined },
  );
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("dialog input", "Họp tổ");
  await press("Lưu");
  // The reminder goes out with a "T" between day and time, unlike in the list. `changed` is spread
  // last so that it wins over `listed`.
  expect(bridge.calls("rilla:call").flat()).toContainEqual({
    method: "rilla.api.notes.save",
    args: expect.objectContaining({
      title: "Họp tổ",
      ...listed,
      reminder_at: "2027-01-04T07:00:00",
      ...changed,
    }),
    http: "POST",
  });
});

test("whoever signs out while her place is looked for does not check the next user in", async () => {
  // The place is found only when the test says so, which is after the user has changed.
  const { promise, resolve } = Promise.withResolvers<object>();
  vi.stubGlobal("navigator", {
    geolocation: { getCurrentPosition: (found: (at: object) => void) => void promise.then(found) },
  });
  const { press, bridge } = await showPane(
    <SignedIn>
      <RillaPane />
    </SignedIn>,
    {
      "rilla:status": () => joined,
      "rilla:call": () => ({ ok: true, data: [] }),
      "unsent:read": () => null,
    },
  );
  await press("Vào ca");
  // The press belongs to the first user, but from here on a call would go out for the second.
  await act(async () => signIn("minh"));
  await act(async () => resolve({ coords: { latitude: 21, longitude: 105.8, accuracy: 9 } }));
  expect(JSON.stringify(bridge.calls("rilla:call"))).not.toContain("checkin.log");
});

/** Signs somebody in to the window that was shown last. */
let signIn: (user: string) => void;

function SignedIn({ children }: { children: ReactNode }) {
  const { dispatch } = useAppStore();
  // Set again at each render, so it reaches the store of the pane rendered last.
  signIn = user =>
    dispatch({ type: "ready", auth: { loggedIn: true, user, siteUrl: "" } as never });
  // The initialiser runs once, before the children render, so the pane finds a user from the
  // start. An effect would come after the effects of the children.
  useState(() => signIn("lan"));
  return children;
}

/** The pane of somebody whose notes are kept on this computer, and what is kept. */
async function showKept(save: () => ServiceReply | Promise<ServiceReply>, kept: unknown = null) {
  // Starts as what an earlier window left and is replaced by each write.
  let file = kept;
  const shown = await showPane(
    <SignedIn>
      <RillaPane />
    </SignedIn>,
    {
      "rilla:status": () => joined,
      "rilla:call": ({ method, args }) =>
        method.endsWith("notes.save")
          ? save()
          : method.endsWith("get")
            ? { ok: true, data: { name: "n", title: "Họp", content: "cũ" } }
            : {
                ok: true,
                data: args?.archived === 0 ? [{ name: "n", title: "Họp", content: "cũ" }] : [],
              },
      "unsent:read": () => structuredClone(file),
      "unsent:write": work => {
        file = structuredClone(work);
      },
    },
  );
  // `file` is a function because the variable is replaced; a plain value would stay what it was at
  // the start.
  return { ...shown, file: () => file };
}

/**
 * Finds the note by its title, so the list has to show "Họp" when this is called.
 */
async function openNote({ press }: Awaited<ReturnType<typeof showPane>>) {
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
}

test("a note that was being written when the window closed is there again", async () => {
  const first = await showKept(() => ({ ok: true, data: {} }));
  await openNote(first);
  await first.type("dialog input", "Họp tổ");
  // The file is written some time after the typing. Polling inside `act` lets React apply the
  // updates that come meanwhile.
  await act(() => expect.poll(() => JSON.stringify(first.file())).toContain("Họp tổ"));
  // A note still being written is kept but not yet reported as unsaved.
  expect(first.text()).not.toContain("chưa lưu được");
  // Copied before leaving, because leaving saves the note and may clear the file. This is the
  // state that a closed window leaves.
  const left = structuredClone(first.file());
  first.leave();
  const { text } = await showKept(() => refusal("Mất mạng"), left);
  await expect.poll(text).toContain("Ghi chú “Họp tổ” chưa lưu được");
});

test("an answer that comes when somebody else has signed in gives them no note", async () => {
  const answer = Promise.withResolvers<ServiceReply>();
  const note = { ok: true, data: [{ name: "n", title: "Họp" }] } as const;
  // Swapped during the test: the note opens normally, and the question asked on leaving hangs.
  let found: ServiceReply | Promise<ServiceReply> = note;
  const { press, type, bridge, leave } = await showPane(
    <SignedIn>
      <RillaPane />
    </SignedIn>,
    {
      "rilla:status": () => joined,
      "rilla:call": ({ method }) => (method.endsWith("client.get") ? found : note),
      "unsent:read": () => null,
      "unsent:write": () => {},
    },
  );
  await press("Việc");
  await press("Ghi chú");
  await press("Họp");
  await type("dialog input", "Riêng của Lan");
  found = answer.promise;
  leave();
  signIn("minh");
  // A 404 would normally turn the typed words into a new note. By now that note would belong to
  // the wrong user.
  answer.resolve(refusal("Không tìm thấy", 404));
  await act(() => answer.promise);
  expect(JSON.stringify(bridge.calls("rilla:call"))).not.toContain("Riêng của Lan");
});

test("of a note that is saved, only what was typed during the save is kept", async () => {
  const saving = Promise.withResolvers<ServiceReply>();
  const pane = await showKept(() => saving.promise);
  // As JSON, a title stands in quotes, so a whole one can be told from the beginning of a longer
  // one.
  const kept = () => JSON.stringify(pane.file());
  await openNote(pane);
  await pane.type("dialog input", "Họp tổ");
  await act(() => expect.poll(kept).toContain("Họp tổ"));
  await pane.type("dialog input", "Họp tổ Toán");
  await pane.press("Lưu");
  // Typed after the save went out with "Họp tổ Toán", so only the added "8" is still unsaved.
  await pane.type("dialog input", "Họp tổ Toán 8");
  await act(() => expect.poll(kept).toContain("Toán 8"));
  await act(async () => saving.resolve({ ok: true, data: {} }));
  // The next save is compared with what the site has taken.
  await act(() => expect.poll(kept).toContain('"Họp tổ Toán"'));
  expect(kept()).toContain("Toán 8");
  await pane.type("dialog input", "Họp tổ Toán 8A");
  await pane.press("Lưu");
  // "Họp tổ" begins every title typed here, so its absence shows that nothing of them is left in
  // the file.
  await act(() => expect.poll(kept).not.toContain("Họp tổ"));
});

test("with its server away the day's overview claims nothing, and nobody is told to sign in again", async () => {
  const { text } = await showPane(
    <SignedIn>
      <RillaPane />
    </SignedIn>,
    {
      "rilla:status": () => ({ connected: false }),
      "rilla:vao-bang-phien": () => refusal("Máy chủ không trả lời"),
      "unsent:read": () => null,
    },
  );
  expect(text()).toContain("Máy chủ không trả lời");
  // None of these is known without the server: no count of zero tasks, no "Chưa" as for a shift
  // not begun, and no call to sign in, which would not help.
  expect(text()).not.toMatch(/Còn 0 việc|Chưa|Đăng nhập/);
});
