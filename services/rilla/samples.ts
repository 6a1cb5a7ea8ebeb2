/*
 * Builds one school filled with notes, groups, tasks, messages and a topic for two people. The
 * records refer to each other by value: a person by e-mail address, a group by its name, so the
 * constants at the top must be used wherever either is meant. Times are counted from the moment of
 * the call, which keeps overdue, coming and recent items in the same relation whenever the school
 * is made.
 */
import {
  type Note,
  newName,
  newOrganisation,
  newPerson,
  newPost,
  type Organisation,
  siteTime,
  type Task,
} from "./records.ts";

const lan = "lan.nguyen@saomai.example";
const minh = "minh.tran@saomai.example";
const maths = "Tổ Toán";

/**
 * Takes fractions and negative numbers too: -0.1 is 2.4 hours ago.
 */
const inDays = (days: number) => new Date(Date.now() + days * 86_400_000);

/**
 * `more` is spread last, so whatever it holds wins over the defaults, the time of change included.
 */
function note(title: string, content: string, more: Partial<Note> = {}): Note {
  return {
    name: newName(),
    title,
    content,
    color: "Default",
    pinned: 0,
    archived: 0,
    reminder_at: null,
    tags: [],
    checklist: [],
    modified: siteTime(inDays(-1)),
    ...more,
  };
}

function task(
  title: string,
  status: Task["status"],
  priority: Task["priority"],
  dueIn: number | null,
  more: Partial<Task> = {},
): Task {
  // The first ten characters of a site time are its date. A task without a due day keeps null,
  // while -1 gives yesterday.
  const due_date = dueIn === null ? null : siteTime(inDays(dueIn)).slice(0, 10);
  return {
    name: newName(),
    title,
    status,
    priority,
    sort_order: 0,
    due_date,
    modified: siteTime(),
    assignees: [lan],
    labels: [],
    checklist: [],
    ...more,
  };
}

/** The school of the two accounts that can be signed in to at once. */
export function sampleSchool(): Organisation {
  const school = newOrganisation("THPT Sao Mai");
  // One array for both a note and a task: a change made to it in place would show in both.
  const steps: Note["checklist"] = [
    { text: "In bảng điểm", done: 1 },
    { text: "Gửi giấy mời", done: 0 },
  ];
  const notes = [
    note("Họp phụ huynh cuối kỳ", "Phòng 204. Nói về kết quả học kỳ I và kế hoạch ôn tập.", {
      color: "Yellow",
      pinned: 1,
      checklist: steps,
      tags: ["10A1"],
    }),
    note("Mượn máy chiếu", "Cho tiết hình học không gian.", {
      color: "Blue",
      reminder_at: `${siteTime(inDays(1)).slice(0, 10)} 07:30:00`,
    }),
    note("Ý tưởng câu lạc bộ Toán", "Mỗi tuần một bài toán thực tế, học sinh tự trình bày."),
  ];
  school.people = [
    { ...newPerson(lan, "Nguyễn Thị Lan", "Rilla User"), notes },
    {
      ...newPerson(minh, "Trần Văn Minh", "Rilla Admin"),
      notes: [
        note("Dự giờ tuần này", "10A1 tiết 2 thứ Ba, 11B2 tiết 4 thứ Năm.", { color: "Green" }),
      ],
    },
  ];
  // Messages and topics find this group by its name, so both take it from the same constant.
  school.groups = [{ name: maths, leader: lan, members: [lan, minh] }];
  school.settings.locations = [
    { location_name: "Cổng chính", latitude: 21.0285, longitude: 105.8542, radius_m: 200 },
  ];
  school.tasks = [
    task("Ra đề kiểm tra 15 phút", "Todo", "High", 2, { labels: ["10A1"] }),
    task("Cập nhật sổ chủ nhiệm", "Todo", "Low", null, { sort_order: 1 }),
    task("Chấm bài thi học kỳ", "Doing", "Urgent", -1),
    task("Chuẩn bị họp phụ huynh", "Review", "Medium", 4, {
      assignees: [lan, minh],
      checklist: steps,
    }),
    task("Nộp kế hoạch giảng dạy", "Done", "Medium", -5),
    task("Duyệt thời khoá biểu", "Doing", "High", 3, { assignees: [minh] }),
  ];
  // Oldest first: 4.8, 2.4 and about 1.9 hours ago. The first belongs to no group.
  school.messages = [
    {
      ...newPost(minh, "Thứ Hai chào cờ lúc 7 giờ, mời thầy cô có mặt sớm.", inDays(-0.2)),
      group: null,
    },
    {
      ...newPost(minh, "Cô Lan gửi giúp tôi ma trận đề trước thứ Sáu nhé.", inDays(-0.1)),
      group: maths,
    },
    { ...newPost(lan, "Vâng, chiều nay em gửi ạ.", inDays(-0.08)), group: maths },
  ];
  const posts = [
    newPost(minh, "Mời thầy cô góp ý cách ôn tập cho các em còn yếu.", inDays(-2)),
    newPost(lan, "Em đề nghị chia nhóm bốn em, mỗi nhóm một bạn khá kèm.", inDays(-1)),
  ];
  school.topics = [{ name: newName(), title: "Ôn tập học kỳ II", group: maths, posts }];
  return school;
}
