/*
 * Pins down by example how questions are sorted before a model sees them: which get a canned
 * reply, which go straight to the web, which tools the others are offered, and which speak of the
 * user. Several rows are near misses of a pattern, so a changed pattern shows up as a question
 * that moved to another group.
 */
import { expect, test } from "vitest";
import { cannedReply } from "./canned-replies.ts";
import { mentionsSelf, planTools } from "./planner.ts";

test.each([
  ["Chào Pirro!", "Xin chào!"],
  ["xin chào các bạn nhé", "Xin chào!"],
  ["pirro  hello", "Xin chào!"],
  ["cảm ơn bạn nhiều nhé", "Rất vui"],
  ["Thank you so  much", "Rất vui"],
  ["ok nhé", "Được rồi."],
  ["Đã rõ.", "Được rồi."],
  ["bye bye pirro", "Tạm biệt!"],
  ["Chào Pirro?", undefined],
  ["ok bạn ơi", undefined],
  ["pirro ok", undefined],
  ["…", undefined],
])("%s is answered with %s", (question, reply) => {
  // The table holds only the start of a reply. For undefined the slice has no end and keeps the
  // whole text, so an unexpected reply still fails.
  expect(cannedReply("pirro", question)?.slice(0, reply?.length)).toBe(reply);
  expect(cannedReply("pirro-pro", question)).toBeUndefined();
});

const driveTools = "list_library drive_search read_document";
const everything =
  "rilla_ho_so_toi rilla_doc_ghi_chu rilla_doc_viec rilla_diem_danh_hom_nay rilla_doc_tin_nhan " +
  "list_library search_knowledge drive_search read_document thu_vien_ca_nhan web_search tao_tep_office";

// The second column is the mode for direct web questions and otherwise the names of the offered
// tools in their exact order.
test.each<[question: string, plan: string, before?: string]>([
  ["thời tiết hôm nay thế nào", "web-truc-tiep"],
  ["tìm trên web giá vàng", "web-truc-tiep"],
  ["Ai đang là thủ tướng hiện tại?", "web-truc-tiep"],
  ["đừng tìm, chỉ giải thích", "web_search"],
  ["hôm nay là thứ mấy?", "web_search"],
  ["Tóm tắt tin tức hôm nay?", "web_search"],
  ["thời tiết hôm nay thế nào, không cần tra cứu", "web_search"],
  ["giá vàng của tôi hôm nay?", everything],
  ["việc của tôi hôm nay", "rilla_doc_viec"],
  ["việc nào của lớp sắp tới hạn", "rilla_doc_viec"],
  ["tin nhắn nhóm", "rilla_ho_so_toi rilla_doc_tin_nhan"],
  ["tạo bảng tính điểm", "tao_tep_office"],
  ["tài liệu trên drive", driveTools],
  ["tệp của tôi", `${driveTools} thu_vien_ca_nhan`],
  ["tài liệu trên máy", "thu_vien_ca_nhan"],
  ["còn tuần trước?", "rilla_doc_ghi_chu search_knowledge", "ghi chú tuần này"],
  ["xe của tôi", everything],
  ["nêu ba ý chính khi soạn giáo án", "web_search"],
])("%s: %s", (question, expected, before) => {
  // The assistant's line would bring in rilla_doc_viec if it counted; the expected tools show that
  // only the user's earlier message gives context.
  const history = before
    ? [
        { role: "user", content: before },
        { role: "assistant", content: "việc của tôi" },
      ]
    : [];
  // The added spaces show that the query comes out trimmed.
  const plan = planTools(` ${question} `, history);
  const names = plan.congCu.map(tool => tool.function.name).join(" ");
  if (plan.cheDo === "web-truc-tiep") {
    expect([plan.cheDo, plan.query, names]).toEqual([expected, question, "web_search"]);
  } else {
    expect(names).toBe(expected);
  }
});

test.each([
  ["Thủ tướng nước Anh đang làm gì", false],
  ["anh đang bận gì", true],
  ["bảng điểm của anh", true],
  ["Chúng  ta nên làm gì", true],
  ["tình hình chúng tăng", false],
  ["show MY notes", true],
])("%s speaks of the user: %s", (question, expected) => {
  expect(mentionsSelf(question)).toBe(expected);
});
