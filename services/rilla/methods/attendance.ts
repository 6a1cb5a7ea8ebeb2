/*
 * Works out a person's working day from their punches, and takes their applications for leave. The
 * state of the day is not stored but read from the logs at each call; a punch has to fit that
 * state first and then the organisation's rules on photo, accuracy and place. An application is
 * checked for its type, the order of its dates and overlap with earlier ones.
 */
import { z } from "zod";
import { invalid, named, reads, words, writes } from "../method.ts";
import { newName, type Organisation, type Person, siteTime } from "../records.ts";

const shift = { name: "Hành chính", start_time: "07:30:00", end_time: "17:00:00" };
const leaveTypes = [{ name: "Nghỉ phép năm" }, { name: "Nghỉ ốm" }, { name: "Nghỉ việc riêng" }];

const punchForm = z.object({
  log_type: z.enum(["IN", "OUT"]),
  latitude: z.number().min(-90).max(90),
  longitude: z.number().min(-180).max(180),
  accuracy_m: z.number().min(0),
  device_id: words(140),
  selfie: z.string().startsWith("data:image/").optional(),
});
type Position = Record<"latitude" | "longitude", number>;

/** Check-in and leave. Positions and photos are checked, and not kept. */
export const attendance = {
  "rilla.api.checkin.today": reads({}, ({ me }) => todayOf(me)),
  "rilla.api.checkin.log": writes(punchForm.shape, ({ org, me }, punch) => {
    const { log_type, device_id } = punch;
    // IN needs a day without punches and OUT a day with one, so a day holds one pair and nothing
    // after it.
    if (todayOf(me).status !== (log_type === "IN" ? "not_in" : "working")) {
      throw invalid(log_type === "IN" ? "Hôm nay bạn đã vào ca rồi." : "Bạn không ở trong ca.");
    }
    checkProof(punch, org.settings);
    me.logs.push({ name: newName(), time: siteTime(), log_type, device_id });
  }),

  "rilla.api.leave.types": reads({}, () => leaveTypes),
  "rilla.api.leave.my_applications": reads({ limit: z.int().min(1) }, ({ me }, { limit }) =>
    me.leave.slice(0, limit),
  ),
  "rilla.api.leave.apply": writes(
    { leave_type: z.string(), from_date: z.iso.date(), to_date: z.iso.date(), reason: words(2000) },
    ({ me }, { reason, ...form }) => {
      // Called only for its refusal of an unknown type.
      named(leaveTypes, form.leave_type);
      // ISO dates sort as text in the order of time.
      if (form.from_date > form.to_date)
        throw invalid("Ngày kết thúc phải từ ngày bắt đầu trở đi.");
      // Two spans overlap when each starts no later than the other ends. Leave from the 3rd to the
      // 5th blocks one from the 5th to the 7th, but not one from the 6th.
      if (me.leave.some(old => old.from_date <= form.to_date && form.from_date <= old.to_date)) {
        throw invalid("Bạn đã có đơn nghỉ trùng những ngày này.");
      }
      // In front, so that the list of applications, cut at its limit, keeps the newest.
      me.leave.unshift({ ...form, name: newName(), description: reason, status: "Chờ duyệt" });
    },
  ),
};

function todayOf(person: Person) {
  const date = siteTime().slice(0, 10);
  const logs = person.logs.filter(({ time }) => time.startsWith(date));
  // Logs are appended as they happen, so the first of the day is the arrival and the second the
  // departure.
  const [came, left] = logs;
  // Whole minutes, never below 0: arriving at 07:45:30 is 15 minutes late, arriving at 07:10:00 is
  // 0.
  const minutes = (from: string, to: string) =>
    Math.max(0, Math.floor((Date.parse(to) - Date.parse(from)) / 60_000));
  return {
    date,
    logs,
    shift,
    status: left ? "out" : came ? "working" : "not_in",
    worked_minutes: came ? minutes(came.time, left?.time ?? siteTime()) : 0,
    late_minutes: came ? minutes(`${date} ${shift.start_time}`, came.time) : 0,
  };
}

function checkProof(punch: z.infer<typeof punchForm>, settings: Organisation["settings"]): void {
  const { checkin_mode, max_gps_accuracy_m: limit, geofence_required, locations } = settings;
  // This mode skips the accuracy and the place as well as the photo.
  if (checkin_mode === "Any") return;
  if (checkin_mode === "GPS + Selfie" && !punch.selfie) throw invalid("Cần ảnh khi chấm công.");
  // A limit of 0 means no limit.
  if (limit && punch.accuracy_m > limit) throw invalid(`Vị trí phải chính xác tới ${limit} m.`);
  // One place within reach is enough; with no places listed, every punch is refused.
  if (
    geofence_required &&
    !locations.some(place => metresBetween(place, punch) <= place.radius_m)
  ) {
    throw invalid("Bạn đang ở ngoài các địa điểm được phép chấm công.");
  }
}

/** Over a few kilometres the earth is flat enough. */
function metresBetween(a: Position, b: Position): number {
  const metresPerDegree = 111_195;
  // A degree of longitude shrinks towards the poles: at 60 degrees of latitude it is half as long
  // as one of latitude.
  const east = (a.longitude - b.longitude) * Math.cos((a.latitude * Math.PI) / 180);
  return Math.hypot(a.latitude - b.latitude, east) * metresPerDegree;
}
