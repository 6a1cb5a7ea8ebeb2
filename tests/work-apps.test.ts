/*
 * Uses Drive, Fennik and KORVO Learn in the running application as a teacher, a head teacher and a
 * visitor would. Each of the three groups starts its own application and puts it into `app`, which
 * the short helpers read whenever they are called. Within a group, a test goes on from the screen
 * and the data that the one before it left, so the order matters. On the way, `look` takes
 * pictures of the screens and checks their accessibility.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import axe from "axe-core";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { bytesSource } from "../main/common/byte-source.ts";
import { readSession } from "../main/common/session.ts";
import { startServices } from "../main/work/drive/testing.ts";
import { Refusal } from "../services/drive/index.ts";
import { startGateway } from "../services/gateway/index.ts";
import { type RunningApplication, startApplication, until } from "./application.ts";

let app: RunningApplication;

/**
 * Takes the first match on the page, so `within` is needed where a dialog repeats the name of a
 * button behind it. Its default is worked out at each call and follows `app` from group to group.
 * `exact` has no effect on a pattern.
 */
const button = (name: string | RegExp, within: Pick<Locator, "getByRole"> = app.page) =>
  within.getByRole("button", { name, exact: true }).first();
const press = (...what: Parameters<typeof button>) => button(...what).click();
const tab = (name: string) => app.page.getByRole("tab", { name, exact: true }).click();
const field = (label: string) => app.page.getByLabel(label, { exact: true });
/**
 * Matches a part of the row's name, so the file name is enough though the row holds other cells.
 */
const row = (name: string) => app.page.getByRole("row", { name });
const dialog = (name: string) => app.page.getByRole("dialog", { name });
const see = (text: string | RegExp) => app.page.getByText(text).first().waitFor();
const keys = async (...names: string[]) => {
  for (const name of names) await app.window.keyboard.press(name);
};
/**
 * Waits until the application has printed six digits followed by a space, a bracket and `about`,
 * as in "123456 (sign-in code", and gives the digits. The earliest match in the output counts.
 */
const printedCode = (about: string) =>
  until(() => new RegExp(`(\\d{6}) \\(${about}`).exec(app.output())?.[1], app.output);

/** Leaves pictures of the screen, small and dark and large and light, and finds nothing serious in either. */
async function look(name: string): Promise<void> {
  // Brings axe into the page once; later calls find it there. The closing 0 keeps the library
  // itself from being the result that is sent back.
  await app.page.evaluate(`window.axe ? 0 : eval(${JSON.stringify(axe.source)}), 0`);
  for (const [theme, width, height] of [
    ["dark", 960, 640],
    ["light", 1360, 880],
  ] as const) {
    // A menu closes when the window changes.
    if (!(await app.page.getByRole("menu").count()))
      await app.window.setViewportSize({ width, height });
    // Waits for running animations first, since colours halfway through a change would be judged
    // as they are at that moment. Endless ones are left out because they never finish, and a
    // cancelled one rejects, which `allSettled` accepts. The result has one line for each element
    // at fault, with the rule and its HTML.
    const faults = await app.page.evaluate(`(async () => {
      document.documentElement.dataset.theme = "${theme}";
      const moves = document.getAnimations().filter(move => move.effect.getTiming().iterations !== Infinity);
      await Promise.allSettled(moves.map(move => move.finished));
      const { violations } = await axe.run(".pane-column", { iframes: false, resultTypes: ["violations"] });
      return violations
        .filter(({ impact }) => impact === "serious" || impact === "critical")
        .flatMap(({ id, nodes }) => nodes.map(node => id + ": " + node.html));
    })()`);
    await app.screenshot(`${name}-${theme}`);
    // A soft check fails the test but lets it go on, so one run shows the faults of both themes
    // and of the later screens.
    expect.soft(faults, `${name}, ${theme}`).toEqual([]);
  }
}

describe("Drive", () => {
  let services: Awaited<ReturnType<typeof startServices>>;
  let gateway: Awaited<ReturnType<typeof startGateway>>;
  beforeAll(async () => {
    // The order is fixed by what each needs: the gateway takes the folder and the accounts of the
    // services, and the application takes the address of the gateway.
    services = await startServices();
    const { folder, accountOf } = services;
    gateway = await startGateway({
      folder: join(folder, "gateway"),
      accountOf,
      mayWrite: () => true,
    });
    app = await startApplication({
      folder: join(folder, "home"),
      env: { TAVRI_GATEWAY_URL: gateway.url, HOME: join(folder, "home") },
    });
    await app.signIn("lan.nguyen", services.passwordOf("lan.nguyen"));
    await press("KORVO Drive");
  });
  afterAll(async () => {
    // The application goes first, while what it talks to still answers.
    await app.end();
    await Promise.all([services.close(), gateway.close()]);
    // The next groups run in the same process and must not find the addresses of services that are
    // closed by now.
    delete process.env.TAVRI_ACCOUNT_URL;
    delete process.env.TAVRI_DRIVE_URL;
  });

  function localFile(name: string): string {
    // Each file holds its own name as a heading, whatever its extension. The download below
    // compares with exactly this text.
    writeFileSync(join(app.folder, name), `# ${name}\n`);
    return join(app.folder, name);
  }
  async function drop(...names: string[]) {
    // Sends the drag through the browser's debugging protocol, which takes paths of real files; a
    // script in the page cannot make such a drop. The events come in the order of a real drag, and
    // the point has to lie over the list of files.
    const mouse = await app.window.context().newCDPSession(app.window);
    const data = { items: [], files: names.map(localFile), dragOperationsMask: 1 };
    for (const type of ["dragEnter", "dragOver", "dragOver", "drop"] as const) {
      await mouse.send("Input.dispatchDragEvent", { type, x: 500, y: 400, data });
    }
  }
  async function choose(name: string, entry: string) {
    await row(name).click({ button: "right", position: { x: 60, y: 20 } });
    await app.page.getByRole("menuitem", { name: entry }).click();
  }

  test("files go into a folder by dropping and by the dialog, and are renamed, shared and found", async () => {
    await see("Chưa có tài liệu trong kho của bạn.");
    await look("drive-empty");
    await press("Mới");
    await field("Tên thư mục mới").fill("Giáo án");
    await keys("Enter");
    await row("Giáo án").dblclick();
    await see("Thư mục này trống");
    await drop("Bài 1.md", "Ảnh lớp.png", "Sổ điểm.xlsx");
    await see("Đã tải lên 3 tệp");
    localFile("Đề thi.docx");
    await press("Tải lên");
    // The dialog for choosing files is part of the window and not of the page.
    await app.window.getByRole("option", { name: "Đề thi.docx" }).dblclick();
    await row("Đề thi.docx").click();
    await look("drive-list");

    await keys("F2");
    // Typing replaces the name but leaves the extension: "Đề thi.docx" becomes "Đề cương.docx", as
    // the field shows below. So the field has to open with just the part before the dot selected.
    await app.window.keyboard.type("Đề cương");
    // Refuses one call. The second Enter sends the same name again and goes through, which shows
    // that what was typed outlives the refusal.
    services.site.disturb("drive.api.files.rename", new Refusal(417, "Tên này đã có."));
    await keys("Enter");
    await see("Tên này đã có.");
    await press("Đã hiểu");
    expect(await field("Đổi tên").inputValue()).toBe("Đề cương.docx");
    await keys("Enter");
    await app.page.getByRole("heading", { name: "Đề cương.docx" }).waitFor();
    await keys("ContextMenu");
    await look("drive-menu");
    await app.page.getByRole("menuitem", { name: "Chia sẻ…" }).click();
    await field("Thêm người hoặc nhóm").fill("minh.tran@saomai.example");
    await keys("Enter");
    await see("Được sửa");
    await look("drive-share");
    await press("Xong");
    // A client outside the application, so this asks the site itself whether the sharing arrived.
    const colleague = await services.elsewhere();
    expect(await colleague.request("korvo_drive.api.browse.shared")).toMatchObject({
      rows: [{ title: "Đề cương.docx" }],
    });

    await choose("Bài 1.md", "Tải xuống");
    await app.window.getByLabel("Tên tệp").fill("về.md");
    await keys("Enter");
    // The file is written after the dialog closes, so it is polled; until it exists, reading
    // throws and the poll tries again.
    await expect.poll(() => readFileSync(join(app.folder, "về.md"), "utf8")).toBe("# Bài 1.md\n");
    await choose("Bài 1.md", "Thêm vào Yêu thích");
    await press("Lưới");
    await look("drive-tiles");
    await press("Danh sách");
    await press("Kho của tôi");
    // Typed without its accent, "bai" still has to find "Bài 1.md", and nothing else.
    await field("Tìm trong Drive…").fill("bai");
    await row("Bài 1.md").waitFor();
    await see("1 mục");
  });

  test("a locked file says who has it, then opens in a tab; a picture is not locked", async () => {
    const me = await services.elsewhere("lan.nguyen");
    const colleague = await services.elsewhere();
    const team = (await me.home()).teams[0]?.name;
    // Searches by title and gives the `name` of the first hit, which the calls below take as the
    // entity.
    const idOf = async (name: string) =>
      ((await me.search(name, { team }))[0] as { name: string }).name;
    const [lesson, picture] = [await idOf("Bài 1"), await idOf("Ảnh")];
    // The colleague needs the right to write before she can hold the file for writing below.
    await me.request("korvo_drive.api.share.set", {
      entity: lesson,
      user: "minh.tran@saomai.example",
      write: 1,
    });

    await press("Gần đây");
    await row("Ảnh lớp.png").dblclick();
    // The picture counts as opened once its content was the last thing asked for. Asking about the
    // lock earlier would prove nothing.
    await until(() => services.site.calls.at(-1)?.endsWith("get_file_content"), app.output);
    expect((await me.openEntity(picture, "other")).lock).toBeFalsy();

    await colleague.openEntity(lesson, "other", "write");
    await row("Bài 1.md").dblclick();
    await see("Trần Văn Minh đang mở tệp này nên");
    await look("drive-locked");
    await press("Đã hiểu");
    // Restoring adds a version and does not go back: version 1 restored becomes version 2. The
    // application's own restore is refused once as out of date, and the second attempt makes
    // version 3.
    await colleague.restoreVersion(lesson, 1, "other");
    // Without this the file would stay locked, and it could not open for editing at the end.
    await colleague.release(lesson, "other");
    await choose("Bài 1.md", "Lịch sử phiên bản");
    await see("bản 2");
    const newer = { modified_by: "Minh", latest_version: 2 };
    services.site.disturb("korvo_drive.api.files.restore_version", new Refusal(409, "Cũ.", newer));
    await press("Khôi phục bản này");
    await see("Minh đã ghi bản 2");
    await press("Huỷ", dialog("Xung đột"));
    await press("Khôi phục bản này");
    await dialog("Lịch sử").getByText("bản 3").waitFor();
    await look("drive-versions");
    // Escape has to give the keyboard back to the row of the file, so that Enter opens it.
    await keys("Escape", "Enter");
    await (await app.frame("markdown")).getByText("Bài 1.md").first().waitFor();

    // Changes the session that `readSession` finds in this process, so the invitation below is
    // sent in the colleague's name. The application keeps its own sign-in.
    await services.signIn("minh.tran");
    await fetch(`${gateway.url}/v1/cowork/moi`, {
      method: "POST",
      headers: { Authorization: `Bearer ${readSession()?.accessToken}` },
      body: JSON.stringify({ entity: lesson, tenTep: "Bài 1.md", email: "lan.nguyen" }),
    });
    await press("KORVO Drive");
    await press("Oskel");
    await row("Trần Văn Minh").waitFor();
    await look("drive-invitations");
    await press("Bỏ");
    await see("Chưa ai mời bạn");
  });

  test("a colleague's folder can be entered, and a file that she may only read opens", async () => {
    const colleague = await services.elsewhere();
    const team = (await colleague.home()).teams[0]?.name ?? "";
    const { name: parent } = (await colleague.drive.createFolder(team, "Quy chế", null)) as {
      name: string;
    };
    const file = bytesSource(Buffer.from("# Nội quy"));
    await colleague.uploadNew({
      team,
      parent,
      file,
      fileName: "Nội quy.md",
      uuid: crypto.randomUUID(),
    });
    // The folder is shared and not the file, which has to open through the right to its parent.
    await colleague.request("korvo_drive.api.share.set", {
      entity: parent,
      user: "lan.nguyen@saomai.example",
      write: 0,
    });

    await press("Được chia sẻ");
    await row("Quy chế").dblclick();
    await app.inNewTab("markdown", () => row("Nội quy.md").dblclick());
    await press("KORVO Drive");
  });

  test("the trash gives back and deletes; no space and no network are told as such", async () => {
    await press("Gần đây");
    for (const name of ["Ảnh lớp.png", "Sổ điểm.xlsx"]) {
      await choose(name, "Chuyển vào thùng rác");
      // The next row is handled once this one is gone, so the menu is not opened on a list that is
      // about to shift.
      await row(name).waitFor({ state: "detached" });
    }
    await press("Thùng rác");
    await row("Sổ điểm.xlsx").click();
    await look("drive-trash");
    // The second click must do no harm: of the two files in the trash one is restored, and one has
    // to be left.
    await button("Khôi phục").dblclick();
    await see("· 1 mục");
    await row("Ảnh lớp.png").click();
    await press("Xoá hẳn");
    // The dialog's button has the same name as the one that opened it, so it is looked for inside
    // the dialog.
    await press("Xoá hẳn", dialog("Xoá hẳn"));
    await see("Thùng rác trống");

    await press("Kho của tôi");
    // Waits for the list of the storage, so that the files are not dropped while the trash is
    // still shown.
    await row("Giáo án").waitFor();
    // Only the first upload is refused. Of two files one arrives, which shows that a full storage
    // does not hold up the rest of the drop.
    services.site.disturb("drive.api.files.upload_file", new Refusal(507, "Đầy."));
    await drop("Lớn.pdf", "Nhỏ.pdf");
    await see("Đã tải lên 1 tệp");
    await press("Đã hiểu", dialog("Hết dung lượng"));

    await services.cutNetwork();
    await press("Mới");
    await field("Tên thư mục mới").fill("Đề thi");
    await keys("Enter");
    await press("Đã hiểu", dialog("Không vào được Drive"));
    // The dialog for the name is still there behind the message, with the text that could not be
    // sent.
    expect(await field("Tên thư mục mới").inputValue()).toBe("Đề thi");
    await press("Huỷ");
    await press("Tải lại danh sách");
    await see("Chưa đọc được danh sách");
    await look("drive-offline");
    await services.mendNetwork();
    await press("Thử lại");
    await row("Nhỏ.pdf").waitFor();
  });
});

describe("a teacher's day", () => {
  beforeAll(async () => {
    // Without a gateway the assistant runs its tools on this computer.
    app = await startApplication({ env: { TAVRI_GATEWAY_URL: "http://127.0.0.1:0" } });
    await app.signIn();
  });
  afterAll(() => app.end());

  test("notes and tasks are kept on the site, where the assistant reads them", async () => {
    await press("Fennik");
    await see("1 trên 5 việc đã xong");
    await see("Thứ Hai chào cờ");
    await look("rilla-overview");
    await app.page.locator("time[aria-current]").scrollIntoViewIfNeeded();
    await look("rilla-calendar");

    await tab("Ghi chú");
    await press("Ghi chú mới");
    // A pinned note stands first in the list.
    expect(await field("Tiêu đề").inputValue()).toBe("Ghi chú mới");
    // One letter replaces the whole title, so a new note has to open with its title selected.
    await keys("A");
    expect(await field("Tiêu đề").inputValue()).toBe("A");
    // With 141 characters the title is too long. Escape saves when it closes a note, so the alert
    // appears and the note stays open to be corrected.
    await field("Tiêu đề").fill("x".repeat(141));
    await field("Nội dung").fill("Mua phấn màu");
    await field("Thêm việc trong ghi chú").fill("Hỏi giá");
    await keys("Enter", "Escape");
    await dialog("Ghi chú").getByRole("alert").waitFor();
    await field("Tiêu đề").fill("Văn phòng phẩm");
    await look("rilla-note");
    await press("Lưu");
    // "0/1" says that none of its one task is done. The second click falls on the note that the
    // first has opened and must change nothing.
    await button(/Văn phòng phẩm Mua phấn màu 0\/1/).dblclick();
    // Escape alone has to save the added mark, as the list shows next.
    await keys("End", "!", "Escape");
    await button(/Văn phòng phẩm! Mua phấn màu 0\/1/).waitFor();
    await look("rilla-notes");

    await tab("Việc");
    const column = (name: string) => app.page.getByRole("region", { name });
    await app.page.getByText("Ra đề kiểm tra 15 phút", { exact: true }).dragTo(column("Đang làm"));
    // The same card is moved again, now by keyboard: Enter opens its menu and the arrow goes to
    // the next entry. The focus has to follow the card into its new column.
    await button(/Ra đề kiểm tra/, column("Đang làm")).focus();
    await keys("Enter", "ArrowDown", "Enter");
    await column("Chờ soát").locator("button:focus").waitFor();
    await look("rilla-tasks");

    await app.page.getByPlaceholder("Hỏi Pirro").fill("tôi có ghi chú gì");
    await keys("Enter");
    // The text comes from the note saved above, so the assistant has read it from the site.
    await see("Mua phấn màu");
  });

  test("messages, forum, leave and groups; what the site refuses stays typed", async () => {
    await tab("Nhắn tin");
    await field("Nhập tin nhắn…").fill("Em đã gửi rồi ạ.");
    await keys("Enter");
    await app.page.getByRole("article").last().getByText("Em đã gửi rồi ạ.").waitFor();
    await look("rilla-messages");

    await tab("Diễn đàn");
    await press("Tạo đề tài");
    await field("Tiêu đề đề tài").fill("Hội giảng");
    await field("Nội dung mở đầu").fill("Ai đăng ký?");
    await look("rilla-forum");
    await press("Đăng đề tài");
    await press(/^Hội giảng/);
    await field("Viết trả lời…").fill("Tôi.");
    await keys("Enter");
    await app.page.getByRole("article").getByText("Tôi.").waitFor();
    await look("rilla-topic");

    await tab("Điểm danh");
    // The leave would end 29 days before it begins. After the refusal only the end is corrected;
    // the start and the reason have to be still in the form.
    await field("Từ ngày").fill("2030-01-31");
    await field("Đến ngày").fill("2030-01-02");
    await app.page.getByLabel("Lý do").fill("Việc gia đình");
    await press("Gửi đơn");
    await see("Ngày kết thúc phải từ");
    await look("rilla-leave");
    await field("Đến ngày").fill("2030-02-02");
    await press("Gửi đơn");
    await see("31/01/2030 → 02/02/2030");

    await tab("Nhóm");
    await press("Bỏ", app.page.getByRole("listitem").filter({ hasText: "Trần Văn Minh" }));
    // This button stands beside the other member, so its going and coming back tells that he was
    // removed and added.
    await button("Đặt trưởng").waitFor({ state: "detached" });
    await field("Thêm thành viên (email)").fill("minh.tran@saomai.example");
    await keys("Enter");
    await button("Đặt trưởng").waitFor();
    await look("rilla-groups");

    await tab("Cài đặt");
    await see("Chỉ quản trị viên Fennik");
    await press("Ngắt kết nối");
    await tab("Tổng quan");
    await look("rilla-disconnected");
    await press("Vào Fennik");
    // The note is back after disconnecting, so it was kept on the site and not in the connection.
    await see("Văn phòng phẩm");
  });

  test("a class gets a pupil and a lesson, and a submission its score", async () => {
    await press("KORVO Learn");
    await field("Tên lớp").fill("Toán 6");
    await look("learn-classes");
    await press("Tạo lớp");
    await press(/^Toán 6/);
    // The spaces go and the leading 0 gives way to the country code: "0912 345 678" becomes
    // "+84912345678" in the list of pupils.
    await field("Số điện thoại phụ huynh").fill("0912 345 678");
    await keys("Enter");
    // The code that a parent would read out is taken from what the application prints.
    await field("Mã phụ huynh đọc cho bạn").fill(await printedCode("a parent's code"));
    await press(/^Bước 2/);
    await row("+84912345678").scrollIntoViewIfNeeded();
    await look("learn-pupils");

    await tab("Bài tập");
    await see("2400 khoá bài khớp");
    // End goes to the last of the 2400 keys, far outside what is in sight, and selects it. The row
    // of the assignment below shows that key.
    await app.page.getByRole("grid").press("End");
    await field("Tiêu đề bài").fill("Ôn cuối năm");
    await look("learn-assign");
    await press("Giao bài cho lớp này");
    await row("Ôn cuối năm 12/toan/xac-suat-40").waitFor();

    await tab("Lớp học");
    await press(/^Tạo lớp mới/);
    await press(/^Toán 10A1/);
    await see("ĐTB thấp nhất lớp: 6");
    await look("learn-overview");
    await tab("Bài tập");
    await press("Sang tab Chấm bài");
    await button("Mở và chấm").waitFor();
    await look("learn-submissions");
    await press("Mở và chấm");
    await app.page.getByLabel("Nhận xét gửi cho em").fill("Nhớ nghiệm âm.");
    // Lies outside 0–100, so the score cannot be saved. The next one, "8,5", has a decimal comma
    // and has to be accepted and shown the same way.
    await app.page.getByLabel("Điểm 0–100").fill("150");
    expect(await button("Lưu điểm và nhận xét").isDisabled()).toBe(true);
    await app.page.getByLabel("Điểm 0–100").fill("8,5");
    await keys("Enter");
    await row("Phạm Minh An").getByText("8,5").waitFor();
    await button("Lưu điểm và nhận xét").scrollIntoViewIfNeeded();
    await look("learn-grading");
    await tab("Kết quả");
    await row("Đặng Tiến Dũng 10 Không xem được").waitFor();
    await look("learn-results");
  });
});

describe("the head teacher", () => {
  beforeAll(async () => {
    app = await startApplication();
    // This account is asked for a code after its password, so the two steps are taken one by one.
    await app.submitPassword("minh.tran");
    await field("Mã 6 số").fill(await printedCode("sign-in code"));
    await keys("Enter");
  });
  afterAll(() => app.end());

  test("demands a photo and the school's ground, and checks in with both", async () => {
    await press("Fennik");
    await tab("Cài đặt");
    await field("Bắt buộc trong vùng địa lý cho phép").check();
    await app.page.getByRole("radio", { name: "GPS + Selfie" }).check();
    await look("rilla-settings");
    await press("Lưu cài đặt");
    await tab("Điểm danh");
    // A picture of the window serves as the photo; the check-in needs an image and does not care
    // here what it shows.
    const photo = { name: "tôi.png", mimeType: "image/png", buffer: await app.window.screenshot() };
    await app.page.locator("input[type=file]").setInputFiles(photo);

    const page = await app.window.context().newCDPSession(app.page);
    const moveTo = (latitude: number) =>
      page.send("Emulation.setGeolocationOverride", {
        latitude,
        longitude: 105.8542,
        accuracy: 20,
      });
    // An override without coordinates makes the browser report that the position is unavailable.
    await page.send("Emulation.setGeolocationOverride", {});
    await press("Vào ca");
    await see("Không lấy được vị trí GPS");
    // About 1.2 km north of the point used next, at the same longitude. The first is refused as
    // outside the ground, the second is accepted.
    await moveTo(21.04);
    await press("Vào ca");
    await see("ngoài các địa điểm");
    await moveTo(21.029);
    await press("Vào ca");
    await row("Vào ca tavri-desktop").waitFor();
    await look("rilla-check-in");
  });

  test("the three apps speak English, and tell a visitor without an account what is missing", async () => {
    await press("Cài đặt");
    await field("Ngôn ngữ").selectOption("en");
    // The button already has its English name, so the language changes at once, without a restart.
    await press("Close");
    await tab("Overview");
    await look("rilla-english");
    await press("KORVO Drive");
    await see("No documents in your storage yet.");
    await look("drive-english");

    await press("Settings");
    await press("Sign out");
    await press(/demo/i);
    await press("Fennik");
    await button("Open Fennik").waitFor();
    await look("rilla-demo");
    await press("KORVO Drive");
    await see("Not signed in");
    await look("drive-demo");
    await press("KORVO Learn");
    await press(/^Toán 5A/);
    await tab("Assignments");
    // A visitor without an account can look into the class, but the list of keys cannot be fetched
    // and the page has to say so.
    await see("Could not list the lesson keys");
    await look("learn-demo");
  });
});
